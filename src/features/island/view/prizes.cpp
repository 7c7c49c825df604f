/*
 * Shows what the islands pay out and sells protection, in windows that read ResIslandMgr and
 * IslandPrizesMgr and send their requests through them. Windows with lasting state bind to the
 * managers' facts and redraw on a change, while the yield and the ranking are asked for when
 * opened and drawn from the answer. registerIslandPrizes enters the manager, the windows, the
 * shop, the targets that lead to them and the red dot for a waiting yield.
 */
#include "bag/model/gained.h"
#include "core/days.h"
#include "island/model/island_mgr.h"
#include "island/model/prizes_mgr.h"
#include "island/rules/contest.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "shop/view/shop.h"
#include "ui/icons/icon.h"
#include "ui/lists/claimable_row.h"
#include "ui/lists/ranked_list.h"
#include "ui/lists/sale_card.h"
#include "ui/tips/tips.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/spend_diamonds.h"

#include <numeric>

// What the islands pay: tasks, the reward for medals, the harvest, the ranking. And protection.

namespace vq
{

namespace
{

// The day's victories with the chests that they open, its tasks, and the way into the shop.
class ResIslandTaskView final : public View
{
public:
    explicit ResIslandTaskView(Game& its)
        : View(its, "island_tasks"), islands_(its.get<ResIslandMgr>()), prizes_(its.get<IslandPrizesMgr>())
    {
    }

    void build() override
    {
        button("help").onClicked([this] { showTips(button("help"), std::string_view("world_task_tips5")); });
        button("shop").onClicked([this] { prizes_.shop.open(); });
        // Any of these facts can change a row or the bar, so each write redraws the whole day. The
        // bindings stand before viewDay is called below, so that nothing it writes to them is
        // missed.
        const auto follow = [this](const auto& fact) { fact.bindWrites(*this, [this](const auto&) { showDay(); }); };
        const IslandDay& day = islands_.day;
        follow(day.win_times), follow(day.task_state), follow(day.task_info), follow(day.task_get_info);
        follow(islands_.island.medal);
        const auto& tasks = game.device.tables.get<IslandTask>();
        std::vector<std::string> ids;
        for (const auto& [id, task] : tasks)
            ids.push_back(id);
        // Tasks are grouped by type and, within a type, ordered by the number wanted: (1, 5) comes
        // before (1, 10), and that before (2, 1).
        std::ranges::sort(ids, {},
                          [&](const std::string& id) { return std::pair(tasks.at(id).type, tasks.at(id).num); });
        list("tasks").show(ids, [this](ListRow& row, const std::string& id) { showClaimable(game, row, rowOf(id)); });
        showDay();
        // The day is asked for only while no task state is known. Otherwise the window lives on
        // what the manager already holds.
        if (day.task_state->empty())
            islands_.viewDay();
    }

private:
    // Refills the existing rows through rowOf. Which tasks are listed and in what order is settled
    // in build, so a change of state doesn't move a row.
    void showDay()
    {
        const IslandDay& day = islands_.day;
        label("victories").setNum(day.win_times);
        // The countdown runs to the next day's start by the server's clock, and is set again at
        // each redraw.
        part<QECountdown>("left").until(game.serverTime, double(nextDayStart(game.serverTime.now())));
        part<ScoreBar>("bar").show(dailyVictories(game));
        list("tasks").refresh();
    }

    ClaimableRow rowOf(const std::string& id)
    {
        const IslandTask& task = game.device.tables.get<IslandTask>().at(id);
        const Claimable state = islandTask(game.books, id);
        ClaimableRow row{.title = tr("world_task_" + id, task.num),
                         .picture = task.type == IslandTask::againstLords ? "go_arena" : "go_protection",
                         .progress = {{state.progress, state.goal}},
                         .rewards = task.reward};
        // Taken is tested first, so a reward already fetched isn't offered again. A task that is
        // neither taken nor ready keeps the row's default control, and its action leads to a foe
        // of the fitting kind.
        if (state.taken)
            row.control = ClaimControl::claimed;
        else if (state.ready())
            row.control = ClaimControl::claim, row.act = [this, id] { prizes_.takeTask({id}); };
        else
            row.act = [this, type = task.type] { leadToFoe(type); };
        return row;
    }

    // The map leads him to somebody of the kind whom the task wants beaten.
    void leadToFoe(int type)
    {
        const std::string id = islands_.getRandomIdByOccupyType(type == IslandTask::againstLords ? OCCUPIED_BY::eOther
                                                                                                 : OCCUPIED_BY::eNpc);
        // An empty id means that no such point was found. The window then stays open under the
        // message, and the map is led nowhere.
        if (id.empty())
            return game.prompts->showMsg("island_no_such_foe");
        closeView();
        islands_.lead_id = id;
    }

    ResIslandMgr& islands_;
    IslandPrizesMgr& prizes_;
};

// Buys hours in which nobody may attack.
class IslandTerritoryDefenceView final : public View
{
public:
    explicit IslandTerritoryDefenceView(Game& its) : View(its, "island_territory"), islands_(its.get<ResIslandMgr>()) {}

    void build() override
    {
        button("buy").onClicked([this] {
            // The offer is a function and not a finished value, so price and text are worked out
            // when spendDiamonds calls it. The price depends on how often he has bought, which may
            // have changed since the window was built.
            const auto offer = [this] {
                const Markup diamonds{priceText(game, {{"D", price()}})};
                const std::string hours = tr("charge_hours", rules().p_duration / 3600);
                const std::string goods = fmt::format("{} ({})", tr("Territory_defense_1"), hours);
                return Spending{int(price()), tr("sale_question", goods, diamonds), "resland_buy_safe_time"};
            };
            spendDiamonds(game, offer, *this, [this] { game.get<IslandPrizesMgr>().buySafeTime(); });
        });
        // Two separate bindings: the number of purchases changes the price and what is left, the
        // end of protection changes the countdown.
        islands_.island.safe_time_buy_num.bind(*this, [this](int) { showOffer(); });
        islands_.island.end_safe_time.bind(*this, [this](std::int64_t) { showTime(); });
    }

private:
    const ChallengeRules& rules() const { return challengeRules(game.device.tables); }
    std::int64_t price() const { return rules().safeTimePrice(islands_.island.safe_time_buy_num); }

    void showOffer()
    {
        // Held at zero, so a count above the limit doesn't show a negative rest: limit 3 and 4
        // bought gives 0, not -1. At 0 the button is disabled, though it still shows a price.
        const int left = std::max(0, rules().p_buy_num_limit - islands_.island.safe_time_buy_num);
        label("purchases").tr("Territory_defense_3", left);
        button("buy").setLabelString(std::to_string(price())).setIsEnabled(left > 0);
    }

    void showTime()
    {
        const bool runs = islands_.isProtected();
        label("off").visible(!runs);
        part<QECountdown>("left").visible(runs);
        // When the countdown ends, showTime asks isProtected again instead of taking the end for
        // granted. If the protection has been prolonged meanwhile, a new countdown starts.
        if (runs)
            part<QECountdown>("left").until(game.serverTime, double(islands_.island.end_safe_time.get()),
                                            [this] { showTime(); });
    }

    ResIslandMgr& islands_;
};

// What yesterday's medals are worth today: he takes one of three things.
class IslandMedalDailyRewardView final : public View
{
public:
    explicit IslandMedalDailyRewardView(Game& its)
        : View(its, "island_medal_reward"), prizes_(its.get<IslandPrizesMgr>())
    {
    }

    void build() override
    {
        prizes_.forMedals.task_state.bind(*this, [this](int) { showReward(); });
        prizes_.forMedals.end_time.bindWrites(*this, [this](std::int64_t) { showReward(); }); // a new day's reward
        // A reward whose time has passed is stale and is asked for at once. One that still runs is
        // shown from the manager without a request.
        if (prizes_.forMedals.end_time <= game.books.now())
            ask();
    }

private:
    void ask()
    {
        // The answer's own content is ignored here, since showReward reads prizes_.forMedals.
        prizes_.viewForMedals({TakeDaily::forMedals}, *this, [this](auto&) { showReward(); });
    }

    void showReward()
    {
        const MedalReward& reward = prizes_.forMedals;
        part<QERichText>("medals").tr("reward_day_tips3", reward.medal);
        // At the end of the countdown the next reward is asked for, and drawing that starts a new
        // countdown. An open window thus goes on from day to day.
        part<QECountdown>("left").untilNews(game.serverTime, double(reward.end_time.get()), [this] { ask(); });
        // Exactly one of the two texts is visible: "empty" when there is nothing to choose from,
        // the medals otherwise.
        label("empty").visible(reward.reward.empty());
        part<QERichText>("medals").visible(!reward.reward.empty());
        list("rewards").show(std::vector(reward.reward.begin(), reward.reward.end()),
                             [this](ListRow& card, const Items::value_type& it) { showCard(card, it); });
    }

    void showCard(ListRow& card, const Items::value_type& it)
    {
        const MedalReward& reward = prizes_.forMedals;
        const bool taken = reward.task_state == MedalReward::taken;
        card.part<QEIcons>("icon").show({.id = it.first, .num = it.second});
        card.label("name").setString("item_name_" + it.first);
        // Until something is taken, each card has an enabled button. Afterwards the buttons are
        // disabled, and only the card whose id equals getID keeps its own visible, to mark the
        // choice. With getID "7", card "7" says that it was received and the other cards have no
        // button.
        card.button("take")
            .setLabelString(taken ? "word_aReceive" : "word_receive")
            .setIsEnabled(!taken)
            .onClicked([this, id = it.first] {
                prizes_.takeDaily({TakeDaily::forMedals, id});
            })
            .visible(!taken || reward.getID == it.first);
    }

    IslandPrizesMgr& prizes_;
};

// What the player's points have yielded, to be fetched at once.
class IslandRewardView final : public View
{
public:
    explicit IslandRewardView(Game& its) : View(its, "island_yield") {}

    void build() override
    {
        // Hidden until the answer has come, because only then is it known whether the button
        // fetches goods or just closes the window.
        button("take").visible(false);
        game.get<IslandPrizesMgr>().viewYield({}, *this, [this](const IslandYield& yield) { showYield(yield.reward); });
    }

private:
    using Amount = Items::value_type;

    void showYield(const Items& yield)
    {
        label("about").visible(!yield.empty());
        label("empty").visible(yield.empty());
        list("goods").show(std::vector(yield.begin(), yield.end()), [](ListRow& cell, const Amount& it) {
            cell.picture("icon").picture(it.first + "_28_28");
            cell.label("amount").plain(convertNumber(double(it.second)));
        });
        button("take").visible(true);
        // Whether the yield was empty is fixed when it is shown. An empty one sends no request:
        // the button then reads as a plain OK and closes.
        button("take")
            .setLabelString(yield.empty() ? "word_ok" : "word_receive")
            .onClicked([this, isEmpty = yield.empty()] { isEmpty ? closeView() : fetch(); });
    }

    // All of it flies to its place among the player's goods.
    void fetch()
    {
        // A second tap while the first request is under way does nothing, so the yield isn't asked
        // for twice.
        if (game.get<ResIslandMgr>().getReward.waiting())
            return;
        // The rewards shown are those of this answer and not the yield listed before, which may
        // have grown since. The window closes after they are shown, and stays open until an answer
        // comes.
        game.get<ResIslandMgr>().getReward({}, *this, [this](auto& got) {
            showRewards(game, {got.reward});
            closeView();
        });
    }
};

// Who has most medals, in all realms.
class IslandRankView final : public View
{
public:
    explicit IslandRankView(Game& its) : View(its, "island_ranking") {}

    void build() override
    {
        // The list says which page it wants and who is asking. The request is tied to that asker,
        // and the answer is turned into a page and handed back to the list.
        part<RankedList>("ranks").show(game, [this](int page, Owner& asking) {
            game.get<IslandPrizesMgr>().ranking(
                {page}, asking, [this](const IslandRanking& told) { part<RankedList>("ranks").addPage(pageOf(told)); });
        });
    }

private:
    static RankedPage pageOf(const IslandRanking& told)
    {
        RankedPage page{.page = told.page, .pages = told.total_page};
        // The player's own place is optional in the answer. Without it the page has no line of his
        // own.
        if (told.myRank)
            page.mine = ownPlace(*told.myRank);
        for (const auto& [place, lord] : told.rank)
            page.add(place, {.uid = lord.uid_w,
                             .name = nameWithWorld(lord.name, lord.uid_w),
                             .cells = {{.text = std::to_string(lord.lv)},
                                       {.text = std::to_string(lord.sword), .icon = "icon_power"},
                                       {.text = std::to_string(lord.num), .icon = "medal_logo"}}});
        return page;
    }
};

// What each place of a ranking is paid. It is opened with the number of cups for each place, from the first on.
class RankRewardView final : public View
{
public:
    explicit RankRewardView(Game& its) : View(its, "rank_rewards") {}

    void show(const ViewArgs& args) override
    {
        const auto cups = args.as<std::vector<int>>();
        label("empty").visible(cups.empty());
        const Items& forCup = game.device.tables.get<RankReward>().at("1").for_cup;
        // The places are numbered from 1 while cups is indexed from 0, hence the place - 1 below.
        // For cups {5, 3} the rows are places 1 and 2, and an item worth 10 for one cup becomes 50
        // and 30.
        std::vector<int> places(cups.size());
        std::iota(places.begin(), places.end(), 1);
        list("places").show(places, [cups, &forCup](ListRow& row, const int& place) {
            // Copied for each row, because the amounts are multiplied in place and the table must
            // keep its values for one cup.
            Items reward = forCup;
            for (auto& [id, amount] : reward)
                amount *= cups[std::size_t(place - 1)];
            row.label("place").tr("island_rank", place);
            showRewardIcons(row.part<Node>("rewards"), reward);
        });
    }
};

}

void registerIslandPrizes(Features& features)
{
    features.manager<IslandPrizesMgr>(true);
    features.view<ResIslandTaskView>("app.View.resIsland.ResIslandTaskView");
    features.view<IslandTerritoryDefenceView>("app.View.resIsland.IslandTerritoryDefenceView");
    features.view<IslandMedalDailyRewardView>("app.View.resIsland.IslandMedalDailyRewardView");
    features.view<IslandRewardView>(IslandPrizesMgr::yieldView);
    features.view<IslandRankView>(IslandPrizesMgr::rankingView);
    features.view<RankRewardView>("app.View.resIsland.RankRewardView");
    registerShopWindow(features, IslandPrizesMgr::shopView);
    features.target("view_worldShop", [](Game& game, const Value&) { game.get<IslandPrizesMgr>().shop.open(); });
    // Each target keeps its own copy of the view's name, since the loop variables are gone by the
    // time it is called.
    for (const auto& [target, view] :
         {std::pair{"view_isl_reward", IslandPrizesMgr::yieldView}, {"view_isl_trophy", IslandPrizesMgr::rankingView}})
        features.target(target, [view](Game& game, const Value&) { game.get<IslandPrizesMgr>().openView(view); });
    // The first function gives the dot's value, the second says what to watch for a change. Both
    // must name the same fact, or the dot would show an old state.
    features.redDots.push_back(
        {RedDot::REWARD_RES, "", [](Game& game) { return Value(game.get<IslandPrizesMgr>().yieldWaits.get()); },
         [](Game& game, RedDotWatch& watch) { watch.on(game.get<IslandPrizesMgr>().yieldWaits); }});
}

}
