/*
 * Places the overlay's icons in six bars and slides the bottom ones in and out. refresh asks the
 * manager which keys stand in each bar, keeps the icons that remain, makes the new ones and
 * removes the rest; arrange then sets their places and the room for messages. The second row
 * follows the manager's moreOpen, so whoever writes that flag starts the slide. The folded state
 * of the bottom bar is kept here. Slides share one tag, by which others wait for them or stop
 * them.
 */
#include "overlay/view/icon_bars.h"

#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "scene/animation.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

namespace
{

constexpr float iconHeight = 82;
constexpr int refreshTag = 1, slideTag = 2;
constexpr Vec2 dotOffset{-13, -13}; // on the rim of a medal
constexpr double moreSlide = CommunicateUIMgr::moreSlide, rowSlide = 0.7;

// How a bar grows from the corner that its group in the layout stands at.
struct BarShape {
    IconBar bar;
    const char* group;
    // The signs also tell the corner: a bar that grows to the left and down, such as the top one,
    // begins at the upper right of its group.
    Vec2 along, across;  // from one icon to the next, and from one line to the next, in cells
    float pitch;         // the width of a cell; most names need the wide one
    std::size_t perLine; // 0: as many as the group is long
    // The last key of the bar gets the corner, and the others follow in reverse.
    bool lastAtCorner = false;
};
// rowWidth, the back of the second row and the room for messages use these widths directly, so a
// new pitch in the shapes has to be followed there.
constexpr float wide = 90, narrow = 78;
constexpr BarShape shapes[] = {
    {IconBar::top, "top", {-1, 0}, {0, -1}, narrow, 0},
    {IconBar::topMore, "topMore", {1, 0}, {0, -1}, narrow, 3},
    {IconBar::bottom, "bottom", {-1, 0}, {0, 1}, wide, 8, true},
    {IconBar::bottomMore, "more", {-1, 0}, {0, 1}, wide, 8, true},
    {IconBar::left, "left", {0, -1}, {1, 0}, wide, 3},
    {IconBar::right, "right", {0, -1}, {-1, 0}, wide, 4},
};

std::string inSmallLetters(std::string text)
{
    // tolower is undefined for negative values, which a plain char may hold, hence the way through
    // unsigned char.
    for (char& letter : text)
        letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
    return text;
}

// One way from the overlay to a feature: a medal with its name below.
class ItemUIView final : public Node
{
public:
    ItemUIView(Game& game, const std::string& key, float width)
    {
        auto& ui = game.get<CommunicateUIMgr>();
        const FunctionUnlock& feature = game.unlocks.getConfigById(key);
        const MainIcon& row = game.device.tables.get<MainIcon>().at(key);
        const IconOffer offer = ui.offers.get(key);
        name(inSmallLetters(key)).size(width, iconHeight);
        // Lets getIcon find it: the icon "GIFT" is entered as "gift".
        ui.icons[name()] = this;

        auto& button = add<QEButton>(
            QEButton::Options{.image = offer.picture.empty() ? feature.click_icon : offer.picture, .margin = 3});
        button.pos(width / 2, iconHeight - 36);
        // What was tapped is remembered in the manager, so an icon made anew doesn't begin to
        // shine again.
        if (feature.need_flash && !ui.tapped.contains(key))
            shine_ = &addChild(getPlayingAnimation("RewardCircle")).pos(button.pos() + Vec2{0, 1});
        TextOptions words{.size = "qe_16",
                          .face = "bold",
                          .outline = "darkbrown",
                          .outlineWidth = 2,
                          .shrink = width - 8,
                          .height = 30};
        add<QELabel>(words)
            .setString(offer.text.empty() ? "word_" + key + "_MB" : offer.text)
            .anchor(0.5f, 1)
            .pos(width / 2, 21);
        if (offer.until) {
            words.color = "grassgreen";
            add<QECountdown>(words).until(game.serverTime, *offer.until).pos(width / 2, 31);
        }
        for (const MainIcon::Dot& dot : row.red_dots)
            bindRedDot(button, {{{dot.id, dot.extId}}, dotOffset});
        if (!row.controlId.empty())
            game.controls.registerControlID(row.controlId, {.ctrl = &button});

        button.onClicked([this, &game, &ui, &row, key] {
            ui.tapped.insert(key);
            // Empty if the icon never shone or its shine is already gone.
            if (shine_)
                shine_->removeSelf();
            if (key == "TASK")
                ui.showTaskQuickGuide(true);
            game.routes.goTo(row.route, row.params);
        });
    }

private:
    Weak<Node> shine_;
};

}

IconBars::IconBars(Game& its, std::string sceneId)
    : View(its, "overlay_bars"), sceneId_(std::move(sceneId)), ui_(its.get<CommunicateUIMgr>())
{
}

void IconBars::build()
{
    ui_.moreOpen = false; // the scene before may have left its second row up
    button("reduceBottom").onClicked([this] { fold(!folded_); });
    // Bound after the reset above, so that reset starts no slide. From here on the buttons, the
    // back key and other features only write the flag.
    ui_.moreOpen.bindWrites(*this, [this](bool open) { slideMore(open); });
    button("reduceMore").onClicked([this] {
        if (!isSliding())
            ui_.moreOpen = !ui_.moreOpen;
    });
    onKey([this](const std::string& key) {
        // The back key counts as used while the second row is up, even during a slide, when it
        // changes nothing.
        const bool closes = key == "back" && ui_.moreOpen;
        if (closes && !isSliding())
            ui_.moreOpen = false;
        return closes;
    });
    game.controls.registerControlID("messages", {.ctrl = &part<Node>("messages")});
    refresh();

    // The lord's level and these events can unlock icons.
    game.get<UserLordMgr>().lord.lv.bindWrites(*this, [this](int) { refreshSoon(); });
    for (const char* event : {PlotEvent::TaskOver, PlotEvent::BuildComplete, PlotEvent::EnterCity})
        game.events.addTaskListener(*this, event, [this](const TaskEvent&) { refreshSoon(); });
    ui_.offers.bindUpdate(*this, [this](const std::string& key, const IconOffer&) {
        // An offer that has changed gets its icon anew.
        if (const auto icon = icons_.extract(key))
            icon.mapped()->removeNow();
        refresh();
    });
    ui_.announced.bind(*this, [this] {
        refresh();
        unfoldAtOnce();
    });
}

// A manager that answers for a fact may hear of a change only after this view, so it is asked in the next frame.
void IconBars::refreshSoon()
{
    performWithDelay([this] { refresh(); }, 0, refreshTag);
}

void IconBars::refresh()
{
    // The old icons wait in `before`. Those still wanted are moved back without being rebuilt, and
    // what is left over at the end no longer stands and is removed.
    std::map<std::string, Node*> before = std::exchange(icons_, {});
    for (const BarShape& shape : shapes) {
        standing_[shape.bar] = ui_.getCfgByDir(shape.bar, sceneId_);
        for (const std::string& key : standing_[shape.bar]) {
            if (auto known = before.extract(key)) {
                icons_.insert(std::move(known));
                continue;
            }
            Node& icon = *(icons_[key] = &part<Node>(shape.group).add<ItemUIView>(game, key, shape.pitch));
            // Icons pop up only in a view that is already on the stage; before that they are
            // simply there.
            if (stage())
                icon.setScale(0).run(ease(Ease::backOut, scaleTo(0.35, 1)));
        }
    }
    for (const auto& [key, icon] : before)
        icon->removeNow();
    // Needs icons_ and standing_ complete, since it looks up an icon for each standing key.
    arrange();
    callForHidden();
    changed.raise();
}

void IconBars::onResize()
{
    View::onResize();
    // A resize may come before the first refresh, when there is nothing to arrange yet.
    if (!standing_.empty()) {
        arrange();
        unfoldAtOnce();
    }
}

void IconBars::arrange()
{
    for (const BarShape& shape : shapes) {
        const Size room = part<Node>(shape.group).size(), cell{shape.pitch, iconHeight};
        const std::vector<std::string>& keys = standing_[shape.bar];
        // A group 400 wide with cells of 78 takes 5 in a line. At least 1 is kept, because the
        // place is divided by this number below.
        const std::size_t perLine = shape.perLine ? shape.perLine : std::max(1, int(room.width / cell.width));
        // The signs of both directions together pick the corner, and half a cell inwards is the
        // middle of the first icon.
        const Vec2 grows = shape.along + shape.across;
        const Vec2 corner{grows.x > 0 ? cell.width / 2 : room.width - cell.width / 2,
                          grows.y > 0 ? cell.height / 2 : room.height - cell.height / 2};
        for (std::size_t i = 0; i < keys.size(); ++i) {
            const std::size_t place = shape.lastAtCorner ? keys.size() - 1 - i : i;
            // With 8 in a line, place 9 is one cell along and one line across. The division is
            // meant to drop the remainder.
            const Vec2 cells = shape.along * float(place % perLine) + shape.across * float(place / perLine);
            icons_[keys[i]]->pos(corner + Vec2{cells.x * cell.width, cells.y * cell.height});
        }
    }
    picture("moreBack").size(float(standing_[IconBar::bottomMore].size()) * wide + 16, iconHeight + 8);
    QEButton& folder = button("reduceBottom");
    // While the bar is folded or the button is sliding, its place belongs to fold and must not be
    // overwritten.
    if (!folded_ && !folder.running(slideTag))
        folder.pos(part<Node>("row").size().width - rowWidth() - 22, folder.pos().y);
    keepRoomForMessages();
}

// Messages stand between the player's corner and the icons at the top, or below these icons where they leave too little
// room. They also stand below the icons in that corner.
void IconBars::keepRoomForMessages()
{
    constexpr float leastWidth = 330;
    const Node &icons = part<Node>("top"), &beside = part<Node>("topMore");
    const float perLine = std::floor(icons.size().width / narrow), count = float(standing_[IconBar::top].size());
    // Three is the number per line of "topMore" in the shapes: 4 icons there make 2 lines.
    float lines = std::ceil(float(standing_[IconBar::topMore].size()) / 3);
    float left = beside.bounds().x;
    float right = icons.bounds().right() - std::min(count, perLine) * narrow;
    // Too narrow a gap: the messages use the whole width up to the right edge and go below the
    // longer of the two groups. With 5 in a line, 7 icons at the top make 2 lines.
    if (right - left < leastWidth) {
        right = icons.bounds().right();
        lines = std::max(lines, std::ceil(count / perLine));
    }
    if (lines > 1)
        left = std::min(left, messagesBegin_), right = std::min(right, messagesEnd_);
    part<Node>("messages").size(right - left, iconHeight).pos(left, game.stage.safeArea().top() - lines * iconHeight);
}

void IconBars::keepMessagesBetween(float left, float right)
{
    messagesBegin_ = left, messagesEnd_ = right;
    keepRoomForMessages();
}

// The width of the bottom row, with the button for more icons.
float IconBars::rowWidth()
{
    // With 6 icons this is 7 * 90 = 630.
    return float(standing_[IconBar::bottom].size() + 1) * wide;
}

// A button that hides icons has a red dot while one of them has.
void IconBars::callForHidden()
{
    const auto follow = [this](const char* name, Vec2 offset, bool hides, std::initializer_list<IconBar> bars) {
        QERedDot& dot = bindRedDot(button(name), {.offset = offset});
        // The dot is set up afresh each time, since the icons behind the button and whether they
        // are hidden may both have changed.
        dot.reSet();
        if (!hides)
            return;
        for (const IconBar bar : bars)
            for (const std::string& key : standing_[bar])
                for (const MainIcon::Dot& it : game.device.tables.get<MainIcon>().at(key).red_dots)
                    dot.bindRdId({it.id, it.extId});
    };
    follow("reduceMore", dotOffset, !ui_.moreOpen, {IconBar::bottomMore});
    // Folding puts away the second row too, so this button answers for both bars.
    follow("reduceBottom", {}, folded_, {IconBar::bottom, IconBar::bottomMore}); // beside its arrow
}

bool IconBars::isSliding()
{
    return part<Node>("more").running(slideTag) || part<Node>("sliding").running(slideTag);
}

void IconBars::slideMore(bool open)
{
    Node& panel = part<Node>("more");
    // The panel stays visible until its closing slide has ended, so a write that changes nothing
    // ends here.
    if (panel.visible() == open)
        return;
    callForHidden();
    // It has to be visible before it slides in; on the way out the hiding comes last. Open it
    // stands at 82 + 8 = 90, shut at 0.
    panel.visible(true);
    panel.run(sequence(together(ease(Ease::sineOut, moveTo(moreSlide, {panel.pos().x, open ? iconHeight + 8 : 0})),
                                fadeTo(moreSlide, open ? 255 : 0)),
                       open ? vq::show() : hide()),
              slideTag);
}

void IconBars::fold(bool folded)
{
    if (isSliding())
        return;
    Node& row = part<Node>("sliding");
    QEButton& folder = button("reduceBottom");
    // Read before the flag is cleared. Clearing it starts the second row's slide, and the bar
    // waits for that to end before it moves.
    const double first = ui_.moreOpen ? moreSlide : 0;
    ui_.moreOpen = false;
    folded_ = folded;
    callForHidden();
    const float width = rowWidth();
    const auto slide = [&](Node& node, float x, ActionPtr then) {
        node.run(sequence(wait(first), ease(Ease::sineInOut, moveTo(rowSlide, {x, node.pos().y})), std::move(then)),
                 slideTag);
    };
    // To unfold, the row must be visible before it moves; to fold, it is hidden only after it has
    // moved out by its own width.
    slide(row.visible(true), folded ? width : 0, folded ? hide() : vq::show());
    // In a row 1000 wide with icons taking 630, the button goes from 348 to 978 and is then
    // mirrored. The unfolded place is the same as in arrange.
    slide(folder, part<Node>("row").size().width - (folded ? 0 : width) - 22, scaleTo(0, folded ? -1 : 1, 1));
}

void IconBars::unfoldAtOnce()
{
    folded_ = false;
    // This write may itself start a slide of the second row, so the places are set and the slides
    // stopped after it.
    ui_.moreOpen = false;
    Node& row = part<Node>("sliding").visible(true).pos(0, 0);
    Node& panel = part<Node>("more").visible(false).opacity(0);
    panel.pos(panel.pos().x, 0);
    for (Node* node : {&row, &panel, &button("reduceBottom").setScale(1)})
        node->stop(slideTag);
    // Comes after the stops, because arrange leaves a sliding button where it is.
    arrange();
    callForHidden();
}

}
