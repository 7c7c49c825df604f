/*
 * Shows where the player stands in VIP and SVIP, what each VIP level grants, and the rewards of
 * SVIP levels. Two windows gather the pages as tabs, one with SVIP and one without. The pages read
 * level and points from the player's `user_info`, and time, SVIP level and rewards from VipMgr;
 * they listen to those values and redraw the parts that depend on them. Claims and visits to other
 * pages go out from the buttons, and amountOf() at the end puts a privilege's number into words.
 */
#include "ui/lists/claimable_row.h"
#include "ui/look.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/tabbed_window.h"
#include "vip/view/pages.h"
#include "vip/view/vip.h"

namespace vq
{

namespace
{

constexpr auto levelPage = "app.vip.view.VipTabView";
constexpr auto effectsPage = "app.vip.view.VipEffectTabView";
constexpr auto svipPage = "app.vip.view.SVipTabView";

// His level on the way through all of them, his points and his VIP time, with what brings more of either.
class VipTabView final : public View
{
public:
    explicit VipTabView(Game& its) : View(its, "vip_level") {}

    void build() override
    {
        VipMgr& vips = game.get<VipMgr>();
        vips.initVip();
        addMarks();
        user().vip_lv.bind(*this, [this](int level) {
            // The new level also changes the progress and the points for today's visit, hence the
            // call of showPoints() here as well as on new points.
            part<QEAtlasNum>("level").number(level);
            showPoints();
        });
        user().vip_score.bindWrites(*this, [this](int) { showPoints(); });
        vips.vip.until.bind(*this, [this](std::int64_t until) { showTime(until); });

        button("activate").onClicked([&vips] { vips.openView(vipActiveView, AtTab{0}); });
        game.controls.registerControlID("btn_vip_active", {.ctrl = &button("activate")});
        button("more_points").onClicked([&vips] { vips.openView(vipActiveView, AtTab{1}); });
        button("gifts").onClicked([this] { leaveFor(*this, "vip_gifts"); });
        bindRedDot(button("gifts"), {{{RedDot::REWARD_COM, "reward_com_vip_gift"}}, {-8, -8}});
        part<QERichText>("rules").setString("SIPV_rule_tips");
        part<UIScrollView>("rules_room").stack();
    }

private:
    const UserInfo& user() const { return game.user.actorInfo.user_info; }

    void showPoints()
    {
        const int level = user().vip_lv, days = user().vip_login;
        part<QEProgressBar>("progress")
            .updateScale(static_cast<float>(vipProgress(game.device.tables, level, user().vip_score)));
        label("points").tr("word_currentIntegration", user().vip_score.get());
        label("days").tr("word_continuousLogging", days);
        // Points for a day's visit depend on his level and on the days in a row, so both are
        // passed.
        label("today").tr("SIPV_tips5", loginPoints(game.device.tables, level, days));
        label("next").tr("word_nextLogon", user().vip_next_score.get());
    }

    // Where each level begins.
    void addMarks()
    {
        // Marks stand at equal steps, however far apart the levels are in points: with a highest
        // level of 10 and a width of 500, level 3 stands at 150. The highest level divides here,
        // so the table needs one above 0.
        Node& marks = part<Node>("marks");
        const int highest = getMaxVipLv(game.device.tables);
        for (int level = 0; level <= highest; ++level) {
            const int need = vipLevel(game.device.tables, level).need_score;
            const float x = marks.size().width * static_cast<float>(level) / static_cast<float>(highest);
            marks.add<Sprite>("plain").color(colorOf("brown")).size(2, 26).pos(x, 0);
            marks.add<Sprite>("badge_purple").size(26, 26).pos(x, 26);
            marks.add<QELabel>(TextOptions{.size = "qe_16", .color = "white", .face = "bold"})
                .plain(std::to_string(level))
                .pos(x, 27);
            // A need in whole thousands takes the form without a point: 5000 does, 1500 doesn't.
            marks.add<QELabel>(TextOptions{.size = "qe_16", .color = "brown"})
                .plain(need % 1000 == 0 ? convertNumberWithOutPoint(need) : convertNumber(need))
                .pos(x, -24);
        }
    }

    void showTime(std::int64_t until)
    {
        const bool runs = checkVipEnabled(game.books);
        label("state").setString(runs ? "word_aA" : "vip_asleep").color(colorOf(runs ? "darkgreen" : "red"));
        part<Node>("clock").visible(runs);
        // The end is a moment on the server's clock, so it is counted against the server's time.
        // Without VIP time the clock is hidden and isn't set.
        if (runs)
            part<QECountdown>("left").until(game.serverTime, static_cast<double>(until));
    }
};

// All levels side by side, two of them in sight, each with its privileges.
class VipEffectTabView final : public View
{
public:
    explicit VipEffectTabView(Game& its) : View(its, "vip_effects") {}

    void build() override
    {
        // Level 0 has a column too, so a highest level of 10 makes 11 columns. This also makes a
        // level's number its place in the list, which scrollToItem() below relies on.
        std::vector<int> levels(static_cast<std::size_t>(getMaxVipLv(game.device.tables)) + 1);
        std::iota(levels.begin(), levels.end(), 0);
        list("levels").show(levels, [this](ListRow& row, const int& level) { showLevel(row, level); });
        list("levels").onScroll(*this, [this] { showArrows(); });
        button("earlier").onClicked([this] { turn(-1); });
        button("later").onClicked([this] { turn(1); });
        game.user.actorInfo.user_info.vip_lv.bind(*this, [this](int level) {
            // The refresh moves the mark of his own level to the new column before the list
            // scrolls there. The arrows are set last, as the new place may be at an end.
            list("levels").refresh();
            list("levels").scrollToItem(std::to_string(level), QEScrollList::At::first);
            showArrows();
        });
    }

private:
    void showLevel(ListRow& row, int level)
    {
        const bool isHis = level == game.user.actorInfo.user_info.vip_lv;
        row.name(fmt::format("level_{}", level));
        row.label("title").tr("vip_privileges_of", level).color(colorOf(isHis ? "darkgreen" : "brown"));
        row.picture("his").visible(isHis);
        // The rows are the privileges that privilegesOf() finds for the level, and the picture
        // goes by a privilege's place among all of them, not by its row.
        row.list("privileges")
            .show(privilegesOf(vipLevel(game.device.tables, level).effect),
                  [](ListRow& line, const Privilege& privilege) {
                      line.picture("sign").picture(fmt::format("vip_{}", privilege.place)).size(24, 24);
                      line.label("name").setString("vip_" + privilege.key);
                      line.label("amount").plain(amountOf(privilege));
                  });
        // The inner list stays still; only the outer one is meant to move.
        row.list("privileges").setScrollEnabled(false);
    }

    void turn(int columns)
    {
        // Two columns fill the width, so one takes half of it. Rounding brings a list that was
        // left between columns back to a whole one: at width 600 and scrolled to 430, 430 / 300
        // rounds to 1, and one step on leads to 600.
        const float column = list("levels").size().width / 2;
        const float place = std::round(list("levels").scrolled().x / column) + static_cast<float>(columns);
        list("levels").scrollTo({place * column, 0}, 0.3);
    }

    void showArrows()
    {
        // An arrow is switched off at its end, which keeps turn() from stepping past the first or
        // last column.
        button("earlier").setIsEnabled(!list("levels").isSideLeft());
        button("later").setIsEnabled(!list("levels").isSideRight());
    }
};

// What all the diamonds that he has bought have made of him, and a reward for each level.
class SVipTabView final : public View
{
public:
    explicit SVipTabView(Game& its) : View(its, "svip"), vips_(its.get<VipMgr>()) {}

    void build() override
    {
        vips_.initSVip();
        button("pay").onClicked([this] { leaveFor(*this, "payDiamond"); });
        vips_.vip.svip_lv.bind(*this, [this](int) { showStanding(); });
        vips_.vip.diamond_charge.bindWrites(*this, [this](std::int64_t) { showStanding(); });
        // A claimed reward changes neither level nor diamonds, so the list needs a listener of its
        // own.
        vips_.vip.reward_state.bindUpdate(*this, [this](int, int) { listRewards(); });
    }

private:
    void showStanding()
    {
        const Vip& vip = vips_.vip;
        const SvipLevel& next = getConfigBySvipLv(game.device.tables, vip.svip_lv + 1);
        const bool isHighest = &next == &getConfigBySvipLv(game.device.tables, vip.svip_lv);
        const std::int64_t goal = next.D_payment;
        part<QEAtlasNum>("level").number(vip.svip_lv);
        if (isHighest)
            part<QERichText>("promise").setString("SIPV_tips2");
        else
            part<QERichText>("promise").tr("SIPV_tips4", next.D_payment - vip.diamond_charge, vip.svip_lv + 1);
        auto& bar = part<QEProgressBar>("progress");
        bar.updateScale(std::min(1.0f, static_cast<float>(vip.diamond_charge) / static_cast<float>(goal)));
        bar.label().plain(fmt::format("{}/{}", convertNumber(static_cast<double>(vip.diamond_charge)),
                                      convertNumber(static_cast<double>(goal))));
        // Which rewards can be claimed depends on the level, so the list follows it.
        listRewards();
    }

    // The state is kept as a bare number; GOT is 2. A level that the server hasn't told of counts
    // as not taken.
    bool isTaken(int level) const { return vips_.vip.reward_state.get(level) == int(VipGiftState::GOT); }

    // Those that he has stand last.
    void listRewards()
    {
        std::vector<int> levels;
        // Two passes over the table, first for the rewards not taken, then for the others, each in
        // the table's order. With levels 1 to 4 and 2 taken, the list reads 1, 3, 4, 2. The row
        // ids must be numbers, as std::stoi throws on anything else.
        for (const bool taken : {false, true})
            for (const auto& entry : game.device.tables.get<SvipLevel>())
                if (const int level = std::stoi(entry.id); isTaken(level) == taken)
                    levels.push_back(level);
        list("rewards").show(levels, [this](ListRow& row, const int& level) { showReward(row, level); });
    }

    void showReward(ListRow& row, int level)
    {
        ClaimableRow it{.title = fmt::format("SVIP {}", level),
                        .picture = "go_vip",
                        .badge = std::to_string(level),
                        .rewards = getConfigBySvipLv(game.device.tables, level).reward};
        row.name(fmt::format("svip_{}", level));
        if (isTaken(level)) {
            it.control = ClaimControl::claimed;
        } else if (isSvipRewardWaiting(vips_.vip, level)) {
            it.control = ClaimControl::claim;
            // Nothing is redrawn here; the listener on `reward_state` rebuilds the list once the
            // claim has changed it.
            it.act = [this, level] { vips_.getSVipReward({level}); };
        } else {
            // What is left is a level that he hasn't reached, and buying diamonds is the way
            // there.
            it.words = "word_PAYMENT";
            it.act = [this] { leaveFor(*this, "payDiamond"); };
        }
        showClaimable(game, row, it);
    }

    VipMgr& vips_;
};

// The levels of SVIP, those of VIP, and what the latter are good for. It always opens in the middle.
class VipEntryView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        celebrateVipAfter(game, *this);
        setTitleName("word_VIP");
        setTabs({{.text = "word_SVIP", .page = svipPage, .redDots = {{RedDot::REWARD_COM, "reward_com_svip"}}},
                 {.text = "word_VIP", .page = levelPage},
                 {.text = "word_privilege", .page = effectsPage}});
    }

    void show(const ViewArgs&) override
    {
        // Whatever tab the caller names is passed over. The control is registered after the base
        // has shown the window and takes the button by the same index.
        TabbedWindow::show(AtTab{.tab = vipTab});
        game.controls.registerControlID("btn_vip_entry_vip_tab",
                                        {.ctrl = part<QETabBar>("tabs").getBtnByIndex(vipTab)});
    }

private:
    // The place of word_VIP in setTabs() above; the two have to change together.
    static constexpr int vipTab = 1;
};

// The same without SVIP.
class VipMainView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void build() override
    {
        setTitleName("word_VIP");
        // Without the SVIP tab the places shift by one: the VIP page is 0 here, not 1.
        setTabs({{.text = "word_VIP", .page = levelPage}, {.text = "word_privilege", .page = effectsPage}});
    }
};

enum class Amount { minutes, times, share, none };
// How the value of each privilege is to be read, by its key in VipEffects. A key that isn't
// listed, such as dungeon_num, is shown as a bare whole number, so a new privilege needs an entry
// only if it wants a unit or no number at all.
const std::map<std::string, Amount, std::less<>> amounts{
    {"free_time", Amount::minutes},
    {"power_time", Amount::times},
    {"revenge_num", Amount::times},
    {"add_purchase_num", Amount::times},
    {"add_elite_purchase_num", Amount::times},
    {"vip_draw", Amount::times},
    {"add_expedition_time", Amount::times},
    {"isres_challenge_buy_time", Amount::times},
    {"hero_exp", Amount::share},
    {"add_exp_speed", Amount::share},
    {"dead", Amount::share},
    {"non_eq_intensify_cool_time", Amount::none},
    {"non_skill_upgrade_cool_time", Amount::none},
};

}

std::string amountOf(const Privilege& privilege)
{
    const auto kind = amounts.find(privilege.key);
    // Rounded for counts and seconds. Shares must use the raw value below, since 0.15 would become
    // 0 here.
    const auto whole = static_cast<std::int64_t>(std::round(privilege.value));
    if (kind == amounts.end())
        return std::to_string(whole);
    switch (kind->second) {
    case Amount::minutes:
        // Under an hour whole minutes are shown, so 300 seconds give 5 and 90 give 1. From 3600 on
        // it is hours and minutes: 5400 gives 1 and 90 % 60 = 30.
        return whole < 3600 ? tr("company_free_time", whole / 60) : tr("vip_hours", whole / 3600, whole / 60 % 60);
    case Amount::times:
        return tr("company_power_time", whole);
    case Amount::share:
        // A share of 0.15 becomes "15" before inPercent() gets it; parts of a percent are rounded
        // away.
        return inPercent(fmt::format("{:.0f}", privilege.value * 100));
    case Amount::none:
        // A privilege that is simply there or not has no amount, so its label stays empty.
        break;
    }
    return {};
}

// The tabs find their pages by these names, so a page named in setTabs() must be registered under
// the same constant.
void registerVipLevels(Features& features)
{
    features.view<VipEntryView>("app.vip.view.VipEntryView");
    features.view<VipMainView>("app.vip.view.VipMainView");
    features.view<VipTabView>(levelPage);
    features.view<VipEffectTabView>(effectsPage);
    features.view<SVipTabView>(svipPage);
}

}
