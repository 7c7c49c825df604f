/*
 * Provides the windows that open from the arena halls: ranking, daily rewards, battle log and a
 * shop with two tabs. The first three work on an Arena reference and are registered once for each
 * manager, so one class serves both arenas; the shop is tied to ArenaMgr. The ranking gets its
 * first page as an argument, asks for further ones through its list and changes single rows after
 * an answer. Rewards and log fill their lists from the tables and from the model.
 */
#include "arena/view/arena.h"
#include "arena/view/parts.h"
#include "lord/model/lord_mgr.h"
#include "shop/view/shop.h"
#include "ui/lists/claimable_row.h"
#include "ui/lists/ranked_list.h"
#include "ui/named.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

// Who stands highest. The first three can be admired, once a day. Opened with the first page.
class ArenaRankView final : public View
{
public:
    ArenaRankView(Game& its, Arena& arena) : View(its, "arena_ranking"), arena_(arena) {}

    void build() override
    {
        button("rewards").onClicked([this] { arena_.openWindow(Arena::REWARD); });
        arena_.settles.bind(*this, [this](std::optional<double> moment) {
            // Unlike the hall, this window sets the countdown even without a moment, and then it
            // runs to 0.
            part<QECountdown>("settles").until(game.serverTime, moment.value_or(0));
        });
    }

    void show(const ViewArgs& args) override
    {
        // The list calls back with the page it wants and with the owner of the request. The answer
        // goes through pageOf() like the first page, so later rows are made in the same way.
        ranks().show(game, pageOf(args.as<ArenaRanking>()), [this](int page, Owner& asking) {
            arena_.ranking({page}, asking, [this](const ArenaRanking& next) { ranks().addPage(pageOf(next)); });
        });
    }

private:
    RankedList& ranks() { return part<RankedList>("ranks"); }

    RankedPage pageOf(const ArenaRanking& told)
    {
        RankedPage page{.page = told.page, .pages = told.total_page, .mine = ownPlace(told.myRank)};
        for (const auto& [place, lord] : told.rank) {
            RankedRow row{.name = nameIn(arena_, ArenaSide{.uid = lord.uid, .name = lord.name}),
                          .head = lord,
                          .cells = {{.text = std::to_string(lord.lv)},
                                    {.text = std::to_string(lord.sword), .icon = "icon_power"},
                                    {}},
                          .own = lord.uid == game.get<UserLordMgr>().lord.uid};
            if (!arena_.arena.abroad)
                row.uid = lord.uid;
            // The last of the three cells was left empty above for this purpose, and from place 4
            // on it stays empty. A missing count of admirations is shown as 0.
            if (place >= 1 && place <= 3)
                row.cells.back() = admiration(place, lord.gain_admired.value_or(0));
            page.add(place, std::move(row));
        }
        return page;
    }

    // Makes the cell with the count, the button and the red dot. Once the server has answered, the
    // cell is made again by the same method, so the new one has the new count and a working
    // button.
    RankedCell admiration(int place, int times)
    {
        return {.note = named("word_getAdmiration", times),
                .button = "word_admire",
                .act =
                    [this, place] {
                        // The row to change is found by the place in the answer, not by the one
                        // that was asked for.
                        arena_.AdmireHero({place}, *this, [this](const Admired& told) {
                            ranks().change(told.rank, [&](RankedRow& row) {
                                row.cells.back() = admiration(told.rank, told.rank_admired);
                            });
                        });
                    },
                .redDots = {{arena_.arena.abroad ? RedDot::CROSS_ARENA_ADMIRED : RedDot::ARENA_ADMIRED}}};
    }

    Arena& arena_;
};

// What each place is paid every day. The player's own stretch is marked.
class ArenaRewardView final : public View
{
public:
    ArenaRewardView(Game& its, Arena& arena) : View(its, "arena_rewards"), arena_(arena) {}

    void build() override
    {
        std::vector<ArenaReward> rewards;
        std::optional<std::size_t> own;
        for (const auto& [id, reward] : arenaRewards(game.device.tables, arena_.arena)) {
            // The last stretch that starts at or before his place wins, so the table must come in
            // ascending order. With starts at 1, 4, 11 and 21, place 15 leaves index 2; place 0
            // reaches none of them and `own` stays empty.
            if (arena_.ownRank() >= reward.start_rank)
                own = rewards.size();
            rewards.push_back(reward);
        }
        list("rewards").show(std::move(rewards), [this](ListRow& row, const ArenaReward& reward) {
            // Only a stretch of a single place can have a medal. From 1 to 1 it's "Arena1st",
            // while 5 to 5 gives an empty string and is written as a number.
            const std::string medal = reward.start_rank == reward.end_rank ? medalOf(reward.end_rank) : "";
            row.picture("back").picture(reward.holds(arena_.ownRank()) ? "row_selected" : "row");
            // Without a medal "Arena1st" is merely a valid picture to set, and it's hidden at
            // once.
            row.picture("medal").picture(medal.empty() ? "Arena1st" : medal).visible(!medal.empty());
            row.label("places").plain(placesOf(reward)).visible(medal.empty());
            showRewardIcons(row.part<Node>("things"), reward.all());
        });
        // Items are addressed by their index written as text, so this must follow the order in
        // which the rewards were pushed.
        if (own)
            list("rewards").scrollToItem(std::to_string(*own));
    }

private:
    static std::string placesOf(const ArenaReward& reward)
    {
        // An end from here on is written as open: 5001 to 100000 reads "5001+", but 11 to 20 reads
        // "11-20".
        constexpr int endless = 100'000;
        if (reward.start_rank == reward.end_rank)
            return std::to_string(reward.end_rank);
        return reward.end_rank >= endless ? fmt::format("{}+", reward.start_rank)
                                          : fmt::format("{}-{}", reward.start_rank, reward.end_rank);
    }

    Arena& arena_;
};

// The battles of the player, of the first three, and the latest of all; each can be watched.
class ArenaLogView final : public View
{
public:
    ArenaLogView(Game& its, Arena& arena) : View(its, "arena_log"), arena_(arena) {}

    void build() override
    {
        // The handler is set before the first tab is selected, as nothing else here calls
        // showLog() to fill the list.
        part<QETabBar>("tabs").onTabClicked(*this, [this](int tab) { showLog(tab); });
        part<QETabBar>("tabs").setSelectIndex(0);
    }

private:
    void showLog(int tab)
    {
        // The order must match that of the tabs: his own battles, those of the first three, the
        // latest of all. For a tab outside these three at() throws.
        constexpr std::array lists{&ArenaLog::arenaLog, &ArenaLog::top3_log, &ArenaLog::new10_log};
        // This is a copy, so sorting it leaves the log of the model as it was.
        std::vector<ArenaBattle> battles = arena_.log.get().*lists.at(std::size_t(tab));
        std::ranges::stable_sort(battles, std::greater(), &ArenaBattle::time);
        label("empty").visible(battles.empty());
        list("battles").show(std::move(battles), [this](ListRow& row, const ArenaBattle& battle) {
            auto& text = row.part<QERichText>("text");
            createNewLogText(text, arena_, battle);
            row.label("time").plain(ago(game.serverTime.now() - double(battle.time)));
            row.button("play").onClicked([this, key = battle.pk_key] { arena_.PlayBack(key); });
        });
    }

    Arena& arena_;
};

// Two shops: one for the points of battles, and one for those of a place.
class ArenaShopView final : public TabbedWindow
{
public:
    explicit ArenaShopView(Game& its) : TabbedWindow(its)
    {
        auto& arena = its.get<ArenaMgr>();
        // Each page gets the address of a shop inside ArenaMgr, not a copy, so these shops must
        // outlive the pages that use them.
        setTabs({{.text = "word_hero",
                  .title = "arena_shop",
                  .page = ArenaMgr::heroPage,
                  .args = ShopArgs{&arena.heroShop, true}},
                 {.text = "arena_tips37",
                  .title = "arena_shop",
                  .page = ArenaMgr::hallowPage,
                  .args = ShopArgs{&arena.hallowShop, true}}});
    }
};

}

void registerArenaLists(Features& features)
{
    // Each call registers two paths, one with ArenaMgr and one with "Cross" before the name and
    // CrossArenaMgr.
    registerInArenas<ArenaRankView>(features, Arena::RANK);
    registerInArenas<ArenaRewardView>(features, Arena::REWARD);
    registerInArenas<ArenaLogView>(features, Arena::LOG);
    features.view<ArenaShopView>("app.arena.view.ArenaShopView");
    // The first two are the pages that ArenaShopView names in its tabs, and they need a
    // registration of their own; the third belongs to CrossArenaMgr.
    for (const char* path : {ArenaMgr::heroPage, ArenaMgr::hallowPage, CrossArenaMgr::shopWindow})
        registerShopWindow(features, path);
}

}
