/*
 * Answers what the islands pay by the day: the daily reward, the one for medals, tasks and the
 * waiting yield; it also ranks lords by their medals. The handlers for daily rewards, tasks and
 * protection call islandsOf before they read or change anything else. settleMedals draws the day's
 * medal reward into MedalReward, which viewDaily then shows. The ranking is worked out anew for
 * each request.
 */
#include "core/days.h"
#include "server/engine/day.h"
#include "server/engine/page.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/invented_lords/nature.h"
#include "server/features/island/islands.h"
#include "server/features/shops.h"

// What the islands pay beside the loot, and the protection that diamonds buy.

namespace vq::server
{

namespace
{

using ViewedDay = std::variant<IslandDay, MedalReward>;

ViewedDay viewDaily(Call& call, const DailyOf& asked)
{
    islandsOf(call);
    if (asked.type == TakeDaily::forMedals)
        return call.mine<MedalReward>();
    return call.mine<IslandDay>();
}

Claimed takeDaily(Call& call, const TakeDaily& asked)
{
    islandsOf(call);
    const Claimable reward = dailyReward(call, asked);
    claim(call, reward);
    // Comes last, so that the day is marked only when claim has come back.
    markTaken(call, asked);
    return {reward.reward};
}

IslandTaskDone takeTask(Call& call, const OfIslandTask& asked)
{
    islandsOf(call);
    const Claimable task = islandTask(call, asked.id);
    call.require(task.ready(), task.taken ? "claim_taken" : "claim_locked");
    IslandTaskDone done{{task.reward}};
    takeIslandTask(call, asked, done);
    // Read after takeIslandTask, so the answer holds experience and level as they stand once the
    // task is taken.
    const Lord& lord = call.mine<Lord>();
    done.exp = lord.exp, done.lv = lord.lv;
    return done;
}

IslandYield yieldWaiting(Call& call)
{
    const Items reward = yieldOf(call);
    return {reward, !reward.empty()};
}

// ---- The ranking

struct Placed {
    Lord lord;
    std::int64_t medals = 0;
};

// Of two with as many medals, the stronger one goes before. Who has none isn't ranked.
std::vector<Placed> rankedLords(Call& call)
{
    std::vector<Lord> lords = call.lords();
    // With worlds at 4 this visits the three worlds after homeWorld.
    for (int world = homeWorld + 1; world < homeWorld + worlds; ++world)
        for (const std::string& uid : inventedLords(world))
            lords.push_back(call.of<Lord>(uid));
    std::vector<Placed> placed;
    // medalsOf needs the uid, so it is asked before the lord is moved away.
    for (Lord& lord : lords)
        if (const std::int64_t medals = medalsOf(call, lord.uid); medals > 0)
            placed.push_back({std::move(lord), medals});
    std::ranges::stable_sort(placed, std::greater(),
                             [](const Placed& it) { return std::pair(it.medals, it.lord.sword.get()); });
    return placed;
}

IslandRanking rankingOf(Call& call, const IslandRankPage& asked)
{
    const std::vector<Placed> placed = rankedLords(call);
    const Page page = rankedPage(call, asked.page, placed.size());
    IslandRanking told{.page = page.number, .total_page = page.pages, .nowtime = call.now()};
    const auto own = std::ranges::find(placed, call.uid(), [](const Placed& it) { return it.lord.uid; });
    // His place is sought in the whole ranking, not on the page asked for; 0 means that he isn't
    // ranked.
    told.myRank = own == placed.end() ? 0 : int(own - placed.begin()) + 1;
    for (int rank = page.first; rank <= page.last; ++rank) {
        const auto& [lord, medals] = placed[std::size_t(rank - 1)];
        told.rank[rank] = {
            .uid_w = lord.uid, .name = lord.name, .rank = rank, .lv = lord.lv, .sword = lord.sword, .num = medals};
    }
    return told;
}

}

// Three things of what his medals are worth, other ones each day.
void settleMedals(Call& call)
{
    MedalReward& reward = call.mine<MedalReward>();
    const std::int64_t medals = call.mine<IslandView>().medal;
    // The whole record is replaced, so earlier things and their state are gone even when he has no
    // medals.
    reward = {.medal = medals, .end_time = nextDayStart(double(call.now()))};
    if (medals == 0)
        return;
    reward.reward = bandOf(call.tables(), medals).medal_reward;
    // The dice are made from the lord and the day, so settling again on the same day leaves the
    // same three of an unchanged band. Of five things two are struck out; three or fewer all stay.
    for (Dice dice = diceOf(call.uid(), "medals", dayOf(call)); reward.reward.size() > 3;)
        reward.reward.erase(std::next(reward.reward.begin(), std::ptrdiff_t(dice.roll(reward.reward.size()))));
    reward.task_state = MedalReward::waits;
}

void addIslandPrizes(Actions& actions)
{
    actions.keep<MedalReward>();
    // One call answers with either of two records, so its name is bound here to the variant.
    actions.on(Agreed<DailyOf, ViewedDay>(action::viewIslandDay.name), viewDaily);
    actions.on(action::takeIslandPrize, takeDaily);
    actions.on(action::takeIslandTask, takeTask);
    actions.on(action::viewYield, yieldWaiting);
    actions.on(action::rankIslanders, rankingOf);
    actions.on(action::buySafeTime, [](Call& call) {
        islandsOf(call);
        buySafeTime(call);
    });
    addShop(actions, {worldShop});
}

}
