/*
 * Shows what a lord gains when he rises or a task opens something for him, and lets him read books
 * for experience. The two windows for gains share OpenedIcon, a picture whose lock bursts, and the
 * free function flyHome, which hides the content, sends off the icons in turn and then calls back.
 * Closing the level-up window over new icons takes two passes: the first starts the flight and
 * refuses, and the callback closes it for good. Flags set by timers hold taps back until the
 * animations have run, so the durations must agree.
 */
#include "lord/rules/power.h"
#include "lord/view/parts.h"
#include "overlay/model/ui_mgr.h"
#include "scene/particles.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/notices/gain_item.h"
#include "ui/notices/show_msg.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

using FeatureKeys = std::vector<std::string>; // of the unlock table

// The icon of a part of the game that has just opened. After a while its lock shakes and bursts.
class OpenedIcon final : public Sprite
{
public:
    // The lock waits, swings three times within half a second, then grows and fades for 0.2 s.
    // With lockedFor at 0.8 it bursts at 1.3 s and is gone at 1.5 s.
    OpenedIcon(Game& its, std::string which, double lockedFor) : game_(its), feature_(std::move(which))
    {
        constexpr double shakes = 0.5;
        picture(pictureName());
        auto& lock = add<Sprite>("icon_lock");
        lock.setScale(1.3f).pos(size().width / 2, size().height / 2);
        lock.run(sequence(wait(lockedFor), repeat(3, sequence(rotateTo(shakes / 6, -14), rotateTo(shakes / 6, 14))),
                          call([this] { flash(*this, "lord_skill_unlock"); }),
                          together(scaleTo(0.2, 2.4f), fadeOut(0.2)), removal()));
    }

    // From where it stands to where it is found from now on.
    void flyHome(double duration) const
    {
        // The callback holds the game and not this, so it needs nothing of the icon when it runs.
        // The event goes out once for each icon that flies.
        flyUnlockedIcon(game_, pictureName(), worldPos(), home(), duration, [&game = game_] {
            game.get<CommunicateUIMgr>().addNewIcon();
            game.events.dispatchEvent({UserLordMgr::FINISH_LVUP_NEW_FUNCTION});
        });
    }

private:
    std::string pictureName() const
    {
        const std::string& icon = game_.unlocks.getConfigById(feature_).click_icon;
        return icon.empty() ? "go_heroes" : icon;
    }

    // Its own icon, that of the feature which it is a part of, or the lower edge.
    Vec2 home() const
    {
        // Works on copies, as the keys are looked up in lower case. The letter is taken as
        // unsigned char because std::tolower is undefined for negative values other than EOF.
        for (std::string key : {feature_, game_.unlocks.getConfigById(feature_).farther_entrance}) {
            std::ranges::transform(key, key.begin(), [](unsigned char letter) { return std::tolower(letter); });
            if (const Node* icon = game_.get<CommunicateUIMgr>().getIcon(key))
                return icon->worldPos();
        }
        return {game_.stage.size().width / 2, 0};
    }

    Game& game_;
    std::string feature_;
};

// Sends a window's icons to their places, one after the other, while it is hidden itself.
void flyHome(Node& window, Node& content, const std::vector<OpenedIcon*>& icons, std::function<void()> then)
{
    constexpr double apart = 0.5, travel = 1, beforeTravel = 0.6;
    // Hidden and not removed: the delayed calls below hold bare pointers to icons that must still
    // exist when their turn comes.
    content.run(sequence(fadeOut(0.25), vq::hide()));
    double start = 0;
    for (const OpenedIcon* icon : icons) {
        window.performWithDelay([icon] { icon->flyHome(travel); }, start);
        start += apart;
    }
    // By now start is one step past the last icon, so a step is taken back. Three icons leave at
    // 0, 0.5 and 1 s, and then runs at 1 + 0.6 + 1 + 0.1 = 2.7 s.
    window.performWithDelay(std::move(then), start - apart + beforeTravel + travel + 0.1);
}

// The lord has risen: his new level, his power and attributes before and after, and what is open to him from now on and
// what that is good for. A tap sends the icons of all that to their places on the screen.
class LordLvUpView final : public LordView
{
public:
    explicit LordLvUpView(Game& its) : LordView(its, "lord_level_up") {}

    void build() override
    {
        picture("dark").color(rgb(0x120803));
        comeIn();
        picture("rays").run(forever(rotateBy(24, 360)));
        part<Node>("glass").onClick([this](const Touch&) { closeView(); });
        game.controls.registerControlID("btn_popup_ok", {.ctrl = &part<Node>("go_on")});
    }

    void show(const ViewArgs& args) override
    {
        constexpr double sparkFlight = 0.8, lockShakes = 0.7;
        // The lord already carries his new values here; the old ones come only with the arguments.
        before_ = args.as<LevelUp>();
        FeatureKeys unlocked = game.unlocks.getUnlockItem(lord.lv, before_.oldLv);
        // A feature that this server doesn't offer isn't announced.
        std::erase_if(unlocked, [this](const std::string& feature) {
            // A feature without a MainIcon row, or whose row isn't marked as offered, stays in the
            // list.
            const MainIcon* icon = tables.get<MainIcon>().find(feature);
            return icon && icon->offered && !game.get<CommunicateUIMgr>().offers.contains(feature);
        });
        showLord(part<Node>("figure"), lookOf(lord));
        part<Node>("confetti").add<Particles>("reward");
        part<QEAtlasNum>("level").number(lord.lv);
        part<Node>("level_mark").setScale(3).run(ease(Ease::powerIn, scaleTo(0.3, 1)));
        part<QEAtlasNum>("old_sword").number(before_.oldSword);
        part<QEAtlasNum>("sword").number(before_.oldSword).roll(lord.sword);
        Node& power = part<Node>("power");
        // Set 300 aside and moved back by as much, so it ends where it stood.
        power.pos(power.pos() + Vec2{300, 0}).run(moveBy(0.1, {-300, 0}));
        showAttributes(sparkFlight);
        showFeatures(unlocked, sparkFlight);
        for (const char* name : {"unlocked", "go_on"})
            part<Node>(name).opacity(0).run(sequence(wait(sparkFlight), fadeIn(0.2)));
        part<Node>("unlocked").visible(!unlocked.empty());
        // The 0.7 covers the half second of shaking and the 0.2 of bursting in OpenedIcon. A tap
        // counts from 0.8 s on without icons, from 1.5 s on with them.
        performWithDelay([this] { mayClose_ = true; }, sparkFlight + (unlocked.empty() ? 0 : lockShakes));
    }

protected:
    // True keeps the window open, false lets it go. With icons, the first permitted call starts
    // the flight and clears mayClose_, so taps meanwhile do nothing. The flight's end sets it and
    // calls closeView again, and this time hasFlown_ leads past that branch.
    bool onCloseView() override
    {
        if (!mayClose_)
            return true;
        if (opened_.empty()) {
            // Without icons there is no flight to send this event.
            game.events.dispatchEvent({UserLordMgr::FINISH_LVUP_NEW_FUNCTION});
        } else if (!std::exchange(hasFlown_, true)) {
            mayClose_ = false;
            flyHome(*this, part<Node>("all"), opened_, [this] { mayClose_ = true, closeView(); });
            return true;
        }
        // Reached only by a call that lets the window close, not by the one that starts the
        // flight.
        if (lord.sword > before_.oldSword)
            game.events.dispatchEvent({UserLordMgr::HISTORY_SWORD_UP, {{"sword", lord.sword.get()}}});
        return false;
    }

private:
    void comeIn()
    {
        Sprite& dark = picture("dark");
        // Read before it is set to 0, so that the fade ends at this opacity and not at full.
        const float dense = dark.opacity();
        dark.opacity(0).run(fadeTo(0.2, dense));
        picture("rays").opacity(0).run(fadeIn(0.3));
        part<Node>("figure").setScale(0.7f).run(ease(Ease::backOut, scaleTo(0.3, 1)));
        picture("title").setScale(0, 1).run(ease(Ease::backOut, scaleTo(0.3, 1)));
        label("words").opacity(0).run(sequence(wait(0.15), fadeIn(0.15)));
    }

    // A spark brings each gain.
    void showAttributes(double flight)
    {
        // A difference of totals, so a rise over several levels counts as one: from 10 to 12 it is
        // the attributes of 12 less those of 10.
        const LordAttributes now = baseAttributes(tables, lord.lv), gain = now - baseAttributes(tables, before_.oldLv);
        list("attributes").show(attributeRows(now, gain), [flight](ListRow& row, const SheetRow& line) {
            row.picture("sign").picture(line.sign).size(30, 30);
            row.label("text").setString(line.text);
            row.label("value").plain(line.value);
            // The number appears just as its spark arrives, since both take flight seconds.
            Node& added = row.label("added").plain(line.added).opacity(0);
            added.run(sequence(wait(flight), fadeIn(0.1)));
            row.add<Sprite>("icon_exp")
                .pos(0, added.pos().y)
                .run(sequence(together(ease(Ease::powerIn, moveTo(flight, added.pos())), rotateBy(flight, 360)),
                              removal()));
        });
    }

    // Each with its name and a sentence beside it: up to three side by side, more in two rows.
    void showFeatures(const FeatureKeys& features, double lockedFor)
    {
        constexpr Size room{930, 152};
        constexpr float widest = 400, tallest = 92, gap = 10, nameHeight = 24;
        // The columns are rounded up, so the upper row is the fuller one: five features make 2
        // rows and (5 + 1) / 2 = 3 columns, each card 310 wide and 76 high.
        const int count = int(features.size()), rows = count > 3 ? 2 : 1, columns = (count + rows - 1) / rows;
        // The lower bound of 1 avoids dividing by 0 for an empty list, for which the loop doesn't
        // run.
        const float width = std::min(widest, room.width / float(std::max(columns, 1)));
        const float height = room.height / float(rows), text = std::min(tallest, height - 4);
        const float raised = rows == 1 ? 24 : 0; // the guide's arrow stands below
        for (int i = 0; i < count; ++i) {
            const int row = i / columns, inRow = std::min(columns, count - row * columns);
            auto& card = part<Node>("features").add<Node>();
            // Each row is centred by its own count. Of five cards the upper three start at -465,
            // -155 and 155, the lower two at -310 and 0.
            card.pos(width * (float(i % columns) - float(inRow) / 2),
                     height * (float(rows - 1) / 2 - float(row)) + raised);
            auto& icon = card.add<OpenedIcon>(game, features[std::size_t(i)], lockedFor);
            // Only ever scales down: in a single row an icon 184 high gets 92 / 184 = 0.5, while
            // one of 60 keeps its size.
            icon.setScale(std::min(1.0f, text / icon.size().height));
            const float drawn = icon.size().width * icon.scale().x, left = drawn + 2 * gap;
            icon.pos(gap + drawn / 2, 0);
            card
                .add<QELabel>(TextOptions{
                    .size = "qe_18", .face = "bold", .outline = "darkbrown", .shrink = width - left, .align = "left"})
                .setString(game.unlocks.getConfigById(features[std::size_t(i)]).name)
                .anchor(0, 1)
                .pos(left, text / 2);
            auto& use = card.add<QELabel>(TextOptions{.size = "qe_18", .outline = "darkbrown", .align = "top-left"});
            use.setString("feature_use_" + features[std::size_t(i)]).anchor(0, 1).pos(left, text / 2 - nameHeight);
            // The sentence gets the height left under the name: 92 - 24 = 68 in one row, 72 - 24 =
            // 48 in two.
            fitInto(use, {width - left, text - nameHeight});
            opened_.push_back(&icon);
        }
    }

    LevelUp before_;
    std::vector<OpenedIcon*> opened_;
    // mayClose_ is false during the opening animations and the flight; hasFlown_, once set, stays
    // set.
    bool mayClose_ = false, hasFlown_ = false;
};

// Announces what a task has opened and what that is good for. It closes by itself or at a tap, and the icon flies to
// its place on the screen.
class UnlockNewFunction final : public LordView
{
public:
    explicit UnlockNewFunction(Game& its) : LordView(its, "lord_unlocked") {}

    void build() override
    {
        picture("dark").color(rgb(0x120803));
        part<Node>("glass").onClick([this](const Touch&) { leave(); });
    }

    void show(const ViewArgs& args) override
    {
        // A tap counts after 1.6 s, when the lock has long burst; without one the window leaves at
        // 3.1 s.
        constexpr double admired = 1.6, read = 1.5;
        feature_ = args.as<std::string>();
        icon_ = &part<Node>("icon").add<OpenedIcon>(game, feature_, 0);
        label("name").setString(game.unlocks.getConfigById(feature_).name);
        label("use").setString("feature_use_" + feature_);
        performWithDelay([this] { mayLeave_ = true; }, admired);
        performWithDelay([this] { leave(); }, admired + read);
    }

private:
    void leave()
    {
        // Taking the flag lets only the first of tap and timer through. After a tap at 2 s the
        // flight ends at 3.7 s, and the timer at 3.1 s finds false and does nothing.
        if (!std::exchange(mayLeave_, false))
            return;
        flyHome(*this, part<Node>("all"), {icon_}, [this] {
            if (feature_ == "MOUNT")
                game.routes.goTo("mount");
            closeView();
        });
    }

    std::string feature_;
    OpenedIcon* icon_ = nullptr;
    bool mayLeave_ = false;
};

// Four kinds of books. Each press reads one, and a finger that stays goes on reading.
class LordUseExpView final : public LordView
{
public:
    explicit LordUseExpView(Game& its) : LordView(its, "lord_books") {}

    void build() override
    {
        part<QEPlayerHead>("head").show(game, {.img = lord.img, .head = lord.head});
        label("name").plain(lord.name.get());
        lord.lv.bind(*this, [this](int level) { label("level").tr("lord_level", level); });
        followExperience(game, part<QEProgressBar>("exp"));
        for (const char* id : {"EXPL1", "EXPL2", "EXPL3", "EXPL4"})
            connectBook(id);
    }

private:
    void connectBook(const std::string& id)
    {
        QEButton& book = button(id);
        book.onClicked([this, id] { read(id); }).onLongPressed([this, id] { read(id); });
        book.add<QELabel>(TextOptions{.size = "qe_16", .color = "darkgreen", .face = "bold"})
            .plain(fmt::format("+{}", tables.get<ItemKind>().at(id).gives("Lord_exp")))
            .pos(book.size().width / 2, -10);
        book.add<Sprite>(id + "_80_80").pos(book.size().width / 2, book.size().height / 2);
        auto& count = book.add<QELabel>(TextOptions{.size = "qe_18", .face = "bold", .outline = "darkbrown"});
        count.anchor(1, 0).pos(book.size().width - 8, 5);
        // The number turns red at 0, which is when read refuses.
        bindHeld(game, count, id, [&count](std::int64_t held) {
            count.plain(std::to_string(held)).color(colorOf(held > 0 ? "ricewhite" : "lightred"));
        });
    }

    void read(const std::string& id)
    {
        if (game.books.count(id) == 0)
            return game.prompts->showMsg("buy_this");
        // The level is kept from the moment of asking, to be compared once the answer is there.
        mgr.lvUp({id, 1}, *this, [this, before = lord.lv.get()](const NewSword&) {
            label("times").plain(fmt::format("×{}", ++times_));
            if (lord.lv == before)
                return;
            const Vec2 from = label("times").pos() + Vec2{-16, 26};
            // Added beside the label and not inside it, since from is in the coordinates of the
            // label's parent. A rise from 9 to 11 shows +2.
            auto& rise = label("times").parent()->add<QEShowMsg>(TextOptions{.color = "grassgreen", .face = "bold"});
            rise.plain(fmt::format("{} +{}", tr("word_grade"), lord.lv - before)).pos(from);
            rise.motion(from + Vec2{0, 40});
        });
        game.stage.keepDoubleTap();
    }

    int times_ = 0;
};

}

void registerLevelUp(Features& features)
{
    features.view<LordLvUpView>("app.lord.view.LordLvUpView");
    features.view<UnlockNewFunction>("app.lord.view.UnlockNewFunction");
    features.view<LordUseExpView>(lordUseExpView);
}

}
