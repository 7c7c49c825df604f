/*
 * Draws one point or the castle and answers whether a place on the map touches it. Its picture,
 * head and shield hang under body_, its name and remaining time under plates_, which lies in a
 * layer of the map, so both must be placed and hidden together. setData decides whether the holder
 * has changed and only then lets refresh build everything anew. The time of a shield is watched by
 * its countdown, which takes the shield off by calling addShield again.
 */
#include "island/view/map/point_node.h"

#include "island/model/island_mgr.h"
#include "island/view/windows.h"
#include "lord/model/lord_mgr.h"
#include "scene/animation.h"
#include "ui/icons/player_head.h"
#include "ui/widgets/countdown.h"

namespace vq
{

namespace
{

enum PointTag { choiceTag = 1, bubbleTag };
constexpr double bubbleRests = 60;
constexpr Vec2 pointFeet{0.5f, 0.28f};
constexpr Rect ground{-46, -26, 92, 76}, headRoom{-26, 44, 52, 56}; // at the nearest look, from the middle of the plot

Rect onMap(Rect rect, Vec2 middle)
{
    // Turns a rectangle at the nearest look into map units: the ground of 92 by 76 covers 46 by 38
    // around the plot.
    return {middle.x + rect.x * pieceScale, middle.y + rect.y * pieceScale, rect.width * pieceScale,
            rect.height * pieceScale};
}

}

ResBuildBase::ResBuildBase(Game& game, Node& plates, std::string its, IslandTile tile)
    : id(std::move(its)), tile(tile), game_(game), body_(add<Node>().setScale(pieceScale)),
      plates_(plates.add<Node>().setScale(pieceScale))
{
    const Vec2 at = getMapPosByTile(tile);
    // plates_ isn't a child of this node and doesn't follow it, so it gets the same place here.
    plates_.pos(at);
    name(isCastle() ? "IS_C" : id).pos(at).z(depthAt(at));
}

void ResBuildBase::setData(const IslandPoint& point)
{
    const auto safeUntil = [](const IslandPoint& it) { return it.lord() ? it.lord()->end_safe_time : 0; };
    // shown_ makes the first call draw even if the data equals the empty point. The comparison has
    // to come before point_ is overwritten.
    const bool same = shown_ && point.sameHolder(point_) && safeUntil(point) == safeUntil(point_);
    point_ = point;
    // Without a new holder or safe time the nodes stay, and with them a blink or a resting bubble;
    // the data is taken over all the same.
    if (!same)
        refresh();
}

void ResBuildBase::refresh()
{
    shown_ = true;
    // Ends the rest of an emptied bubble: the head is built anew, and showHead would keep it
    // hidden as long as this tag runs.
    stop(bubbleTag);
    body_.removeAllChildren();
    plates_.removeAllChildren();
    picture_ = body_.add<Sprite>(isCastle() ? "IS_C_1" : pictureOfPoint(game_, id, point_));
    picture_->anchor(pointFeet);
    addHead();
    addPlates();
    // The castle's time is bound to the picture and can change later; that of another holder is
    // read once, and a change of it comes through setData.
    if (isCastle())
        game_.get<ResIslandMgr>().island.end_safe_time.bind(*picture_,
                                                            [this](std::int64_t until) { addShield(until, 190); });
    else if (point_.lord())
        addShield(point_.lord()->end_safe_time, 120);
}

// Who holds it; a point of the player's own shows what waits there.
void ResBuildBase::addHead()
{
    constexpr float high = 70;
    // Depth 2 keeps the head before the shield, which has 1.
    head_ = body_.add<Node>().pos(0, isCastle() ? 128 : high).z(2).name("head");
    if (isCastle()) {
        head_->addChild(getPlayingAnimation("island_flag_red")).pos(0, -6);
        auto& level = *head_;
        game_.get<UserLordMgr>().lord.lv.bind(level, [this, &level](int lv) { addLevel(level, lv); });
    } else if (point_.isMine()) {
        Sprite& bubble = head_->add<Sprite>("100x100");
        const std::string letter(letterOf(game_.device.tables.get<IslandProduce>().at(id).is_type));
        bubble.anchor(0.5f, 0.05f).pos(0, -24).setScale(0.55f);
        bubble.add<Sprite>(letter + "_80_80").size(64, 64).pos(50, 58);
        bubble.run(
            forever(sequence(ease(Ease::sineInOut, moveBy(0.8, {0, 4})), ease(Ease::sineInOut, moveBy(0.8, {0, -4})))));
    } else {
        if (const IslandHolder* lord = point_.lord())
            head_->add<QEPlayerHead>(QEPlayerHead::Options{.round = true}).show(game_, *lord).size(46, 46);
        else
            head_->addChild(getPlayingAnimation("island_flag_yellow")).pos(0, -10);
        // A level of 0 counts as not told.
        if (point_.occupy && point_.occupy->lv > 0) // not every server tells it
            addLevel(*head_, point_.occupy->lv);
    }
}

void ResBuildBase::addLevel(Node& head, int level)
{
    // The castle's level can rise while the head stands, so the old badge is replaced.
    if (Node* before = head.child("level"))
        before->removeNow();
    Node& badge = head.add<Sprite>("badge_blue").name("level").setScale(0.7f).pos(isCastle() ? 34 : -22, -16);
    badge.add<QELabel>(QELabel::Options{.color = "white", .face = "bold", .outline = "darkbrown", .shrink = 30})
        .plain(std::to_string(level))
        .pos(badge.size().vec() * 0.5f + Vec2{0, 2});
}

void ResBuildBase::addPlates()
{
    // Past this line a point that isn't the castle has a lord, whose name is read below.
    if (!isCastle() && !point_.lord())
        return;
    Node& plate = plates_.add<Sprite>("island_plate").pos(0, isCastle() ? -52 : -36);
    auto& label =
        plate.add<QELabel>(QELabel::Options{.size = "qe_18", .color = "white", .face = "bold", .shrink = 150});
    isCastle() ? label.tr("word_myCastle") : label.plain(point_.lord()->name);
    // The plate takes its width from the text, so the label must be filled first: a text of 80
    // gives a plate of 104.
    plate.size(label.textSize().width + 24, 24);
    label.pos(plate.size().vec() * 0.5f);
}

// As long as nobody may attack, it shines and the time runs below it.
void ResBuildBase::addShield(std::int64_t until, float width)
{
    // The shield and its time hang under different parents, so each is looked up in its own.
    for (Node* before : {body_.child("shield"), plates_.child("safe_time")})
        if (before)
            before->removeNow();
    // This is also how a shield ends: the countdown calls with 0, which removes both nodes above
    // and stops here.
    if (until <= game_.books.now())
        return;
    Sprite& shield = body_.add<Sprite>("island_shield");
    shield.size(width, width * 0.9f).pos(0, width * 0.22f).z(1).name("shield");
    shield.run(forever(sequence(fadeTo(1.2, 150), fadeTo(1.2, 255))));
    Node& plate = plates_.add<Sprite>("island_plate").size(120, 22).pos(0, isCastle() ? -78 : -61).name("safe_time");
    plate.add<Sprite>("icon_clock").size(18, 18).pos(14, 11);
    plate.add<QECountdown>(QELabel::Options{.size = "qe_16", .color = "white", .shrink = 92})
        .until(game_.serverTime, double(until), [this, width] { addShield(0, width); })
        .pos(68, 11);
}

bool ResBuildBase::covers(Vec2 point) const
{
    // The castle's ground is 1.5 times as large, stretched from the middle of the plot: 69 by 57
    // map units.
    const float larger = isCastle() ? 1.5f : 1;
    return onMap({ground.x * larger, ground.y * larger, ground.width * larger, ground.height * larger}, pos())
               .contains(point) ||
           headCovers(point);
}

bool ResBuildBase::headCovers(Vec2 point) const
{
    // A hidden head takes no touch, so while the bubble rests a tap there doesn't harvest. The
    // castle's flag never counts.
    return head_ && head_->visible() && !isCastle() && onMap(headRoom, pos()).contains(point);
}

void ResBuildBase::rest(bool resting)
{
    // The plates hang elsewhere and would stay on the screen by themselves.
    visible(!resting);
    plates_.visible(!resting);
}

void ResBuildBase::showHead(bool shown)
{
    // closeMenu asks for the head too; a bubble that was just emptied must stay away until its
    // time is over.
    if (head_)
        head_->visible(shown && !running(bubbleTag));
}

void ResBuildBase::emptied()
{
    // The bubble is back after 60 seconds.
    performWithDelay([this] { showHead(true); }, bubbleRests, bubbleTag);
    showHead(false);
}

void ResBuildBase::showBlink(bool chosen)
{
    if (!picture_)
        return;
    picture_->stop(choiceTag);
    // A blink may be stopped halfway through its tint, so the colour is set back by hand.
    picture_->color(Color());
    if (chosen)
        picture_->run(forever(sequence(tintTo(0.5, rgb(0x999999)), tintTo(0.5, Color()))), choiceTag);
}

void ResBuildBase::showLvUp()
{
    game_.device.music.playEffect("building_UP_public");
    // Behind the picture, and gone by itself after 0.3 + 0.9 + 0.5 = 1.7 seconds.
    Node& glory = body_.add<Node>().pos(0, 24).setScale(0).z(-1);
    glory.add<Sprite>("rays_gold").glowing(true).size(230, 230).run(forever(rotateBy(8, 360)));
    glory.run(sequence(ease(Ease::backOut, scaleTo(0.3, 1)), wait(0.9), fadeOut(0.5), removal()));
    // Squashed and stretched, the picture has to end at 1, its usual scale.
    if (picture_)
        picture_->run(sequence(scaleTo(0.1, 1.06f, 0.9f), scaleTo(0.14, 0.96f, 1.1f), scaleTo(0.16, 1)));
}

}
