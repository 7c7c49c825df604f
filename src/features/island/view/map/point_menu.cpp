/*
 * Offers three buttons around a point and spies on it by itself. The signal of spy reports leads
 * to showReport, which sets the buttons and the line of power anew each time. A click only raises
 * `chosen`; the map decides what comes of it.
 */
#include "island/view/map/point_menu.h"

#include "island/model/island_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/widgets/button.h"

namespace vq
{

namespace
{

constexpr float seenScale = 0.86f;

}

ResBuildMenu::ResBuildMenu(Game& game, std::string point)
    : game_(game), point_(std::move(point)), power_(add<Node>().pos(0, -84))
{
    // Nothing can be seen until appear has been called.
    name("point_menu").setScale(0);
    addButton(Choice::refresh, "island_seek", "island_new_rival", {0, 128});
    addButton(Choice::scan, "island_spy", "word_investigation", {-104, 34});
    addButton(Choice::crusade, "island_attack", "word_crusade", {104, 34});

    ResIslandMgr& islands = game.get<ResIslandMgr>();
    // With no report yet it sends the spies and still goes on to showReport, so that the buttons
    // wait while they are away.
    islands.spied.bind(*this, point_, [this, &islands](const SpyReport* report) {
        if (!report)
            islands.spy(point_, *this, [this] { showReport(); });
        showReport();
    });
}

// Must grow with the places of the buttons, since the map uses it to make room.
constexpr Rect ResBuildMenu::place{-162 * seenScale, -106 * seenScale, 324 * seenScale, 292 * seenScale};

void ResBuildMenu::appear(float mapScale)
{
    // Undoes the scale of the map: at 2 the menu rests at 0.43, which looks like 0.86 on the
    // screen.
    const float resting = seenScale / mapScale;
    setScale(resting / 2).opacity(0);
    run(sequence(together(scaleTo(0.2, resting * 1.05f), fadeIn(0.15)), scaleTo(0.1, resting)));
}

void ResBuildMenu::addButton(Choice choice, const char* picture, const char* text, Vec2 at)
{
    auto& button = add<QEButton>(QEButton::Options{.image = "icon_frame_bg", .margin = 4});
    button.name(picture).pos(at);
    button.onClicked([this, choice] { chosen.raise(choice); });
    const Vec2 middle{50, 52};
    if (choice == Choice::crusade) {
        Node& fire = button.add<Sprite>("rays_gold").size(150, 150).pos(middle).z(-1).name("fire");
        fire.run(forever(rotateBy(12, 360)));
    }
    button.add<Sprite>(picture).size(62, 62).pos(middle + Vec2{0, 3});
    button
        .add<QELabel>(QELabel::Options{
            .text = text, .size = "qe_22", .face = "bold", .outline = "darkbrown", .outlineWidth = 2.5f, .shrink = 114})
        .pos(middle.x, 10);
    // The order counts: showReport takes the first button for the one that seeks a rival, so that
    // must be added first.
    buttons_.push_back(&button);
}

// The buttons work as soon as the spies are back, whatever they have seen.
void ResBuildMenu::showReport()
{
    ResIslandMgr& islands = game_.get<ResIslandMgr>();
    const SpyReport* report = islands.spied.find(point_);
    const bool back = report || !islands.isSpying();
    for (QEButton* button : buttons_) {
        // The seeking button also needs changeLeft to be 0.
        button->setIsEnabled(back && (button != buttons_.front() || islands.changeLeft(point_) == 0));
        // Only the attack button has such a child.
        if (Node* fire = button->child("fire"))
            fire->visible(back);
    }
    // Cleared first, as this may run several times for one menu.
    power_.removeAllChildren();
    if (report) {
        power_.add<Sprite>("toast").size(170, 40);
        power_.add<QEPower>().show(report->sword);
    } else if (!back) {
        power_.add<QELabel>(QELabel::Options{.text = "word_spying", .face = "bold", .outline = "darkbrown"});
    }
}

}
