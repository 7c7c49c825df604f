/*
 * Draws the stable and ties it to the game. The window holds two tabbed pages with a common base,
 * which keeps the chosen mount, draws the strip and the figure, and asks the page itself about
 * reach, price and whatever stands beside. Taps become requests to MountMgr, and writes to its
 * stable redraw the page through the bindings made in build, so the replies have little more to
 * add than effects. Apart from the window there are a profile page, which works on data sent for
 * another lord, and a module that watches the fragments in the bag.
 */
#include "mount/view/mount.h"

#include "bag/model/item_mgr.h"
#include "bag/rules/trades.h"
#include "core/season.h"
#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "lord/model/outfit.h"
#include "lord/model/way_back.h"
#include "lord/view/parts.h"
#include "mount/model/mount_mgr.h"
#include "scene/figure.h"
#include "scene/gpu/filters.h"
#include "scene/particles.h"
#include "task/model/task_mgr.h"
#include "ui/notices/float_msg.h"
#include "ui/notices/show_msg.h"
#include "ui/tips/tips_lord.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/upgrade_panel.h"
#include "ui/windows/offer_view.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// Each name is used both where its view is registered and where it is opened, so the two places
// share these constants.
constexpr const char *normalPage = "app.View.Mount.NormalMountView", *specialPage = "app.View.Mount.SpecialMountView",
                     *exchangeView = "app.View.Mount.MountExchangeView";

Value wayBack()
{
    return {{"way", static_cast<int>(LordAccessWay::lordMountStreng)}};
}

// Stands a mount on the middle of a node's lower edge, looking right; with a rider both are smaller.
Figure& showMount(Node& place, const std::string& id, const std::optional<LordLook>& rider)
{
    // Each refresh comes here again with the same node, so the earlier figure has to go first.
    // That is why the page holds its figure only weakly.
    place.removeAllChildren();
    // Without a rider a default look serves just to get at the outfit, of which only the mount is
    // then drawn.
    const Outfit outfit = largeOutfitOf(rider.value_or(LordLook()), numberOfMount(id));
    auto& figure = place.add<Figure>(outfit.mount);
    if (rider)
        putOn(figure, outfit);
    figure.face(Facing::front, true).setScale(rider ? 0.58f : 0.74f).pos(place.size().width / 2, 0);
    return figure;
}

// The meadow with the chosen mount, above the strip of all mounts of a kind. What stands beside them is the business of
// the two pages.
class MountPage : public LordView
{
public:
    MountPage(Game& its, std::string layout, MountType type)
        : LordView(its, std::move(layout)), mounts(its.get<MountMgr>()), stable(mounts.mountInfo), type_(type)
    {
    }

    void build() override
    {
        Layout(game.device.packs.read("layouts/mount_meadow.json").value(), "mount_meadow").addTo(content());
        button("help").onClicked([this] {
            showTips(button("help"),
                     fmt::format("{}\n{}\n{}", tr("mount_tips_1"), tr("mount_tips_2"), tr("mount_tips_3")));
        });
        button("ride").onClicked([this] { mounts.rideMount(orderToRide(*chosen)); });
        // The same request as for riding, but with an empty order, takes him off the mount.
        button("rest").onClicked([this] { mounts.rideMount({}); });
        connectArrows(list("strip"), button("earlier"), button("later"), 120);
        // Whatever he gains or betters he also rides.
        stable.on.bindWrites(*this, [this](const std::string&) { refresh(); });
        stable.gr_d.bindWrites(*this, [this](int) { refresh(); });
        stable.sp_.bindUpdate(*this, [this](const std::string&, int) { refresh(); });
    }

    void show(const ViewArgs&) override
    {
        listed_ = type_ == MountType::normal ? getAllNormalMount(tables) : getAllSpecialMount(game.books);
        // The first of the list is used below, and again in refresh, without a further check.
        require(!listed_.empty(), "a page of the stable has mounts");
        // Opens on the mount he rides if it is of this kind, else on the first of the strip. A
        // lord on a special mount thus finds the first normal mount chosen on the other page.
        const auto ridden = std::ranges::find(listed_, stable.on.get(), &MountKind::mount_id);
        chosen = ridden == listed_.end() ? listed_.front() : *ridden;
        // The chosen mount must be set by now, because showCell compares each mount with it.
        list("strip").show(listed_, [this](ListRow& row, const MountKind* mount) { showCell(row, *mount); });
        choose(*chosen);
        // Items go by their place counted from 0, so the third mount of the list is item "2".
        list("strip").scrollToItem(std::to_string(std::ranges::find(listed_, chosen) - listed_.begin()));
    }

protected:
    // Whether he may look at a mount that isn't his.
    virtual bool isInReach(const MountKind& mount) const = 0;
    // What he has to do for it.
    virtual std::string wayTo(const MountKind& mount) const = 0;
    // Runs at the end of each refresh. The pages also call it alone when a change leaves the
    // figure as it is.
    virtual void showBeside() = 0;

    bool owns(const MountKind& mount) const { return bolHaveMount(game.books, mount.mount_id); }

    void choose(const MountKind& mount)
    {
        chosen = &mount;
        refresh();
    }

    // The mount rears up in a flash of light.
    void createAction()
    {
        Node& meadow = part<Node>("meadow");
        flash(meadow, "MountLvUp", 2);
        meadow.add<Particles>("hero_sparkle").pos(meadow.size().width / 2, meadow.size().height / 2);
        // The weak pointer gives null once the figure has been removed. The callback of the cheer
        // brings the mount back to its standing loop.
        if (Figure* figure = figure_.get())
            figure->play("cheer", [figure] { figure->loop("stand"); });
    }

    MountMgr& mounts;
    // This refers to the manager's own state, so the page reads what holds now and needs no copy
    // to keep in step.
    const Stable& stable;
    // Null until show has picked a mount. The code behind the buttons and refresh use it
    // unchecked, so show has to come first.
    const MountKind* chosen = nullptr;

private:
    // Draws anew all that depends on the chosen mount or on what he owns. The strip is included,
    // since its cells mark the chosen and the ridden mount.
    void refresh()
    {
        const bool ridden = stable.on.get() == chosen->mount_id, owned = owns(*chosen);
        // Without the big package the figure is that of the first mount in the list, whatever is
        // chosen. The name and the buttons still follow the chosen one.
        const MountKind& seen = hasBigPackage(game) ? *chosen : *listed_.front();
        figure_ = &showMount(part<Node>("figure"), seen.mount_id, ridden ? std::optional(lookOf(lord)) : std::nullopt);
        label("name").setString("mount_name_" + chosen->mount_id);
        // One of three things shows: the ride button for a mount that he owns but doesn't ride,
        // the rest button for the one he rides, or the band with the way to a mount that isn't
        // his.
        button("ride").visible(owned && !ridden);
        button("rest").visible(owned && ridden);
        part<Node>("way_band").visible(!owned);
        label("way").plain(owned ? "" : wayTo(*chosen));
        list("strip").refresh();
        showBeside();
    }

    void showCell(ListRow& row, const MountKind& mount)
    {
        const bool owned = owns(mount);
        const Filter look = owned ? Filter() : greyFilter();
        row.picture("picture").picture("Mount_show_" + mount.mount_id).filter(look);
        row.picture("select").visible(&mount == chosen);
        // Band and lock tell three states apart: a mount he owns has neither, one in reach has the
        // band, and one out of reach has both.
        row.picture("band").visible(!owned);
        row.label("status").setString(isInReach(mount) ? "word_notActivated2" : "word_locked");
        row.picture("lock").visible(!owned && !isInReach(mount));
        row.picture("ridden").visible(stable.on.get() == mount.mount_id);
        // Normal mounts get no dot in the strip. A special one gets it when it can be had by
        // exchange or when canBreach holds for it.
        row.part<QERedDot>("dot").setShow(
            mount.type == MountType::special &&
            (canExchange(game.books, mount, mgr.getServerLv()) || canBreach(game.books, mount.mount_id)));
        QEButton& limit = row.button("limit");
        limit.onClicked([&limit] { showTips(limit, "mount_tips10"); }).visible(mount.isLimited()).filter(look);
        row.onClicked([this, &row, &mount] { tapped(row, mount); });
    }

    // The result of goTo decides whether the tap counts at all. After that the chosen mount shows
    // its tips, another one is chosen if he owns it or has it in reach, and for the rest there is
    // only a message.
    void tapped(Node& cell, const MountKind& mount)
    {
        // The first of all comes with the game.
        if (&mount != mountOfGrade(tables, 1) && !game.routes.goTo("big_package"))
            return;
        if (&mount == chosen)
            showTips(cell, MountTips{mount.mount_id, attributeTips(mount), mount.type == MountType::special,
                                     owns(mount) ? "" : wayTo(mount)});
        else if (owns(mount) || isInReach(mount))
            choose(mount);
        else
            game.prompts->showMsg("mount_tips8");
    }

    MountType type_;
    // Mounts are compared by address here and in tapped, so these must point at the tables' own
    // entries, never at copies.
    std::vector<const MountKind*> listed_;
    Weak<Figure> figure_;
};

// The ladder of grades: what all mounts give, what training has added, and the way to the next grade.
class NormalMountView final : public MountPage
{
public:
    explicit NormalMountView(Game& its) : MountPage(its, "mount_normal", MountType::normal) {}

    void build() override
    {
        MountPage::build();
        game.controls.registerControlID("btn_lord_mount_ride", {.ctrl = &button("ride")});
        button("train").onClicked([this] { train(TrainMount::once); });
        button("rapid").onClicked([this] { train(TrainMount::rapidly); });
        button("advance").onClicked([this] { advance(); });
        // These three change only what stands beside the mount. A new grade also changes the
        // strip, and the base answers it with a full refresh.
        stable.bl_n.bindWrites(*this, [this](std::int64_t) { showBeside(); });
        stable.add_.bindWrites(*this, [this](const LordAttributes&) { showBeside(); });
        lord.lv.bindWrites(*this, [this](int) { showBeside(); });
    }

private:
    // This takes in the grades up to his own and the one after: at grade 3 he may look at mount 4
    // but not at mount 5.
    bool isInReach(const MountKind& mount) const override { return mount.number() <= stable.gr_d + 1; }
    std::string wayTo(const MountKind& mount) const override { return tr("mount_tips3", mount.number()); }

    // A server may know of more grades than this game.
    const MountKind& current() const
    {
        // For a grade without an entry the last normal mount stands in, so that callers needn't
        // check for null.
        const MountKind* mount = mountOfGrade(tables, stable.gr_d);
        return mount ? *mount : *getAllNormalMount(tables).back();
    }

    void showBeside() override
    {
        const auto [base, added] = mountBonus(tables, stable);
        showAttributes(list("attributes"), base, added);
        showAttributes(list("trained"), {}, stable.add_, 2);
        const std::int64_t need = current().exp_need;
        auto& bar = part<QEProgressBar>("blessing");
        // A need of 0 fills the bar without a division. More blessing than needed is cut off at 1:
        // with 150 of 100 the bar is just full, while the label reads 150/100.
        bar.updateScale(need > 0 ? std::min(1.0f, static_cast<float>(stable.bl_n) / static_cast<float>(need)) : 1);
        bar.label().plain(fmt::format("{}/{}", stable.bl_n.get(), need));
        showNextStep();
    }

    void showNextStep()
    {
        const MountKind* next = mountOfGrade(tables, stable.gr_d + 1);
        // The blessing decides between the two steps: with a need of 100 he still trains at 99,
        // and from 100 on he advances.
        const bool trains = stable.bl_n < current().exp_need;
        std::string hindrance;
        // The first hindrance found is the one told. The level for training at all comes first;
        // the level for the next mount and the end of the ladder count only once the blessing is
        // full, so neither of them stops the training before that.
        if (const int from = game.unlocks.getConfigById("MOUNT_INTENSIFY").lord_lv; lord.lv < from)
            hindrance = tr("lord_cultureLV", from);
        else if (!trains && next && lord.lv < next->unlock_need_lordlv)
            hindrance =
                fmt::format("{}\n{}", tr("mount_tips7", next->unlock_need_lordlv), tr("mount_name_" + next->mount_id));
        else if (!trains && !next)
            hindrance = tr("mount_last_grade");
        label("hindrance").plain(hindrance);
        part<Node>("step").visible(hindrance.empty());
        label("price_word").setString(trains ? "word_cultureConsumption" : "word_consumption");
        // The price belongs to the current grade in both cases, not to the one he is heading for.
        part<CostRow>("price").show(game, trains ? current().intensify : current().advance, wayBack());
        button("train").visible(trains);
        button("rapid").visible(trains);
        // With the blessing full the button is made visible in two cases: when nothing hinders
        // him, and when there is no next grade, but then it is disabled. A level too low for an
        // existing next grade hides it.
        button("advance").setIsEnabled(next != nullptr).visible(!trains && (hindrance.empty() || !next));
    }

    void train(TrainMount::Type type)
    {
        // The books are asked before anything is sent, so a training that he can't do ends in a
        // message and no request goes out.
        if (!bolCultureMount(game.books))
            return game.prompts->showMsg("msg_code_8");
        mounts.trainMount({type}, *this, [this](const MountTrained& drawn) {
            constexpr double between = 0.5;
            game.stage.keepOff(button("advance")); // it may have come up under his finger
            createAction();
            // One notice for each crit, spaced so that they don't cover each other: a crit of 3
            // gives delays of 0.5, 1 and 1.5, and a crit of 0 gives no notice.
            for (int crit = 1; crit <= drawn.crit; ++crit)
                performWithDelay([this] { showCrit(); }, between * crit);
        });
        if (type == TrainMount::once)
            game.stage.keepDoubleTap();
    }

    void showCrit()
    {
        Node& meadow = part<Node>("meadow");
        auto& notice = meadow.add<QEShowMsg>(
            TextOptions{.size = "qe_30", .color = "gold", .face = "title", .outline = "darkbrown"});
        notice.plain(tr("mount_crit") + " ×2").pos(meadow.size().width / 2, meadow.size().height * 0.7f).z(11);
        notice.motion2();
    }

    void advance()
    {
        if (!bolLvUpMount(game.books))
            return game.prompts->showMsg("msg_code_8");
        mounts.enhanceMount({}, *this, [this](const MountAdvanced&) {
            // This relies on the stable having the new grade when the reply is handled, as
            // current() and the scrolling both read it: grade 4 is item 3. Choosing comes before
            // createAction because it puts up the new figure, which is the one that should cheer.
            choose(current());
            list("strip").scrollToItem(std::to_string(stable.gr_d - 1));
            game.stage.keepOff(part<Node>("step")); // the training may have come up under his finger
            createAction();
        });
    }
};

// The special mounts: what the chosen one gives, what its next star would, and the price of that star or of the mount.
class SpecialMountView final : public MountPage
{
public:
    explicit SpecialMountView(Game& its) : MountPage(its, "mount_special", MountType::special) {}

    void build() override
    {
        MountPage::build();
        button("about").onClicked([this] { showTips(button("about"), "Help_desc_tips21"); });
        // Fragments pay for the mounts, so a change in the bag can turn the dots of the strip and
        // the button of the panel. The figure doesn't depend on it and is left alone.
        game.get<UserItemMgr>().bag.item_list.bindUpdate(*this, [this](const std::string&, std::int64_t) {
            list("strip").refresh();
            showBeside();
        });
    }

private:
    // Reach is a matter of the server's level, not of the lord's: a mount that needs 5 is in reach
    // from level 5 on.
    bool isInReach(const MountKind& mount) const override { return mount.unlock_need_prosperity <= mgr.getServerLv(); }

    std::string wayTo(const MountKind& mount) const override
    {
        // Only the first entry of the exchange is named. A mount without one gives 0 and an empty
        // name, since an empty map has no first entry to read.
        return tr("mount_tips5", fragmentOf(mount), mount.exchange.empty() ? 0 : mount.exchange.begin()->second);
    }

    static std::string fragmentOf(const MountKind& mount)
    {
        return mount.exchange.empty() ? "" : tr("item_name_" + mount.exchange.begin()->first);
    }

    void showBeside() override
    {
        const int stars = starsOf(stable, chosen->mount_id);
        showStars(part<Node>("stars").visible(owns(*chosen)), stars, mostMountStars);
        showAttributes(list("attributes"), *chosen, starAttributes(tables, chosen->mount_id, stars));
        label("next_star").plain(stars < mostMountStars ? tr("mount_tips14", stars + 1) : tr("mount_tips15"));
        showStep(stars);
        // The time matters only for a limited mount that he lacks and that is on offer now. Once
        // he can make the exchange it is hidden again.
        const bool runsOut = chosen->isLimited() && !owns(*chosen) && chosen->onOfferAt(game.books.now());
        // With an argument visible sets the state, without one it asks for it, so the countdown is
        // started only where it can be seen.
        if (part<Node>("time").visible(runsOut && !canExchange(game.books, *chosen, mgr.getServerLv())).visible())
            showTimeLeft(game, part<QECountdown>("left"),
                         seasonAt(chosen->start_time, chosen->end_time, game.serverTime.now()).ends);
    }

    void showStep(int stars)
    {
        const std::string& id = chosen->mount_id;
        const bool owned = owns(*chosen);
        // One panel serves two purposes: a mount he owns is raised by a star, any other is offered
        // for its exchange price. With 2 stars it compares the attributes of 2 and 3 and asks the
        // price of the third.
        Upgrade step{.lines =
                         compareAttributes(starAttributes(tables, id, stars), starAttributes(tables, id, stars + 1)),
                     .price = owned ? getRisingStarConsume(tables, id, stars + 1) : chosen->exchange,
                     .access = wayBack(),
                     .gate = tr(owned ? "mount_tips16" : "mount_tips18", fragmentOf(*chosen)),
                     .button = owned ? "mount_tips17" : "convoque_tips2",
                     .atLimit = stars < mostMountStars ? "" : "mount_tips19",
                     .go = [this, owned] { owned ? raise() : offer(); }};
        auto& panel = part<UpgradePanel>("upgrade");
        // This is asked before the panel is filled, because the step is moved into it and its
        // price mustn't be read afterwards.
        const bool affordable = canPay(game.books, step.price);
        panel.show(game, std::move(step));
        bindRedDot(panel.button().setIsEnabled(affordable), {}).setShow(affordable);
    }

    void raise()
    {
        // The reply only brings the effect. The new star is drawn through the binding to sp_ in
        // the base.
        mounts.riseStarMount({chosen->mount_id}, *this, [this](const MountRaised&) { createAction(); });
    }

    void offer()
    {
        // The page may have stood open beyond the end of the offer, so the time is checked again
        // at the tap.
        if (!chosen->onOfferAt(game.books.now()))
            return game.prompts->showMsg("msg_code_713");
        // The id is copied, so the trade stays with the mount that was offered even if another is
        // chosen before he accepts.
        const auto trade = [this, id = chosen->mount_id] {
            mounts.exchangeMount({id}, *this, [this](const NewSword&) { createAction(); });
        };
        mounts.openView(exchangeView, SingleOffer{.action = "word_exchangeC",
                                                  .id = chosen->mount_id,
                                                  .name = "mount_name_" + chosen->mount_id,
                                                  .hint = tr("mount_fragmentChannel", fragmentOf(*chosen)),
                                                  .price = chosen->exchange,
                                                  .access = wayBack(),
                                                  .asker = this,
                                                  .accept = trade});
    }
};

// The stable: the mounts that the lord trains, and beside them the rare ones, once there are any.
class LordMountView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_lordMounts");
        game.get<UserLordMgr>().celebrateAfter(*this);
        game.controls.registerControlID("btn_lord_mount_close", {.ctrl = &button("frame_close")});
        // The tab of the special mounts is hidden while there are none, as its page can't be shown
        // with an empty list.
        setTabs({{.text = "copy_normalMode", .page = normalPage, .redDots = {{RedDot::LORD_MOUNT}}},
                 {.text = "mount_special",
                  .page = specialPage,
                  .shown = [this] { return !getAllSpecialMount(game.books).empty(); },
                  .redDots = {{RedDot::LORD_SPECIAL_MOUNT}}}});
    }
};

// Another lord on his mount, with what his stable gives him.
class ProfileMountPage final : public LordView
{
public:
    explicit ProfileMountPage(Game& its) : LordView(its, "profile_mount") {}

    void show(const ViewArgs& args) override
    {
        const auto profile = args.as<Profile>();
        const auto ride = readWire<ProfileRide>(profile.ride_data, "ride_data");
        // A stable made up from the data of the other lord, so that mountBonus can reckon with it
        // as with the player's own, which stays untouched.
        Stable stable{.gr_d = ride.grade, .add_ = ride.add_propertys};
        stable.sp_.updateTo({ride.special.begin(), ride.special.end()});
        // Who goes on foot is shown with the mount of his grade.
        const std::string id = ride.on_id.empty() ? fmt::format("MT1_{}", ride.grade) : ride.on_id;
        // No rider is passed for a lord on foot, so at grade 4 the mount MT1_4 stands there alone
        // and in the larger scale.
        showMount(part<Node>("figure"), id,
                  ride.on_id.empty() ? std::nullopt : std::optional(lookOf(profile.lord_data)));
        label("name").plain(tr("mount_name_" + id) + " " + tr("panelLe_order", ride.grade));
        const auto [base, added] = mountBonus(tables, stable);
        showAttributes(list("attributes"), base, added);
        showAttributes(list("trained"), {}, stable.add_);
    }
};

// Tells the player when he has gathered the fragments for a mount.
class MountNews final : public ModuleBase
{
public:
    static constexpr const char* key = "mountNews";
    using ModuleBase::ModuleBase;

    void onLogin(const LoginBlocks&, Hold) override
    {
        // The ties of an earlier login have to go first, or a second login would leave two for
        // each fragment.
        endTies();
        // The ties keep the mounts by reference, so the table must hold its entries for as long as
        // they last.
        for (const auto& [id, mount] : game.device.tables.get<MountKind>())
            for (const auto& [fragment, need] : mount.exchange)
                bindHeld(game, *this, fragment,
                         [this, &mount, before = game.books.count(fragment)](std::int64_t held) mutable {
                             // std::exchange stores the new count and returns the old one, so only
                             // a gain leads to an offer. From 3 to 5 it does; from 5 to 2 it
                             // doesn't, but 2 is what the next count is compared with.
                             if (held > std::exchange(before, held))
                                 offer(mount);
                         });
    }

private:
    void offer(const MountKind& mount)
    {
        const std::string scene = game.scenes.getScene() ? game.scenes.getScene()->getSceneId() : "";
        // There is no news outside a town or while the stable is open. The largest int is passed
        // as the server's level, so no level that a mount demands can hold the news back.
        if (!isTown(scene) || game.get<MountMgr>().getView(MountMgr::window) ||
            !canExchange(game.books, mount, std::numeric_limits<int>::max()))
            return;
        showFloatMsg(
            game,
            {"FM_NEW_MOUNT", tr("mount_tips12", tr("mount_name_" + mount.mount_id)), "", "mount_see", mount.mount_id},
            *this, [this] {
                // This is the tab of the special mounts.
                game.routes.goTo("mount", {{"tabIndex", 2}});
            });
    }
};

void addRedDots(Features& features)
{
    // All four dots share this watch. Whatever their conditions come to depend on has to be added
    // here, or a dot could stay as it was after a change.
    const auto watchStable = [](Game& game, RedDotWatch& watch) {
        const Stable& stable = game.get<MountMgr>().mountInfo;
        watch.on(stable.gr_d).on(stable.bl_n).on(stable.sp_).on(game.get<UserItemMgr>().bag.item_list);
        watch.on(game.get<UserLordMgr>().lord.lv).on(PlotEvent::EnterScene).on(TaskMgr::CHANGE_MAIN_TASK_ID);
    };
    // The lock of the feature is asked first, so the condition is not even tried while mounts are
    // locked. As waits is a plain function pointer, the lambdas given below can't capture
    // anything.
    const auto add = [&](RedDot id, const char* name, bool (*waits)(Game&)) {
        features.redDots.push_back(
            {id, name, [waits](Game& game) { return game.unlocks.whyLocked("MOUNT").empty() && waits(game); },
             watchStable});
    };
    // Two conditions stand under the one id that the tab of the normal mounts names, and likewise
    // for the special mounts.
    add(RedDot::LORD_MOUNT, "train", [](Game& game) { return bolCultureMount(game.books); });
    add(RedDot::LORD_MOUNT, "advanced", [](Game& game) { return bolLvUpMount(game.books); });
    add(RedDot::LORD_SPECIAL_MOUNT, "exchange",
        [](Game& game) { return game.get<MountMgr>().bolCanExchangeSpecialMount(); });
    add(RedDot::LORD_SPECIAL_MOUNT, "breach",
        [](Game& game) { return game.get<MountMgr>().bolCanBreachSpecialMount(); });
}

}

void registerMounts(Features& features)
{
    features.manager<MountMgr>(true);
    features.manager<MountNews>(true);
    features.view<LordMountView>(MountMgr::window);
    features.view<NormalMountView>(normalPage);
    features.view<SpecialMountView>(specialPage);
    features.view<OfferView>(exchangeView);
    features.view<ProfileMountPage>("app.checkLord.view.mountView");
    // Without a tabIndex 1 is taken, and every value but 2 leads to the normal mounts.
    features.target("view_mount", [](Game& game, const Value& params) {
        game.get<MountMgr>().openMountView(params.value("tabIndex", 1) == 2 ? MountType::special : MountType::normal);
    });
    addRedDots(features);
}

}
