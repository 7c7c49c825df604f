/*
 * Keeps the tally of the day's victories and works out what can be claimed for it. countVictory
 * moves the boxes and tasks forward; victoryChest, islandTask and dailyReward change nothing and
 * only describe a reward, its progress and whether it is gone; markTaken and takeIslandTask record
 * a claim. The maps of IslandDay are observable values, so a change is made on a copy and assigned
 * back whole.
 */
#include "island/rules/day.h"

#include "island/rules/island.h"
#include "lord/rules/lord.h"
#include "session/rules/session.h"

#include <charconv>

namespace vq
{

const MedalBand& bandOf(Tables& tables, std::int64_t medals)
{
    const auto& bands = tables.get<MedalBand>();
    // The first band whose num_max isn't below the medals is chosen, so the table must run in
    // rising order; num_min plays no part. Above the last num_max the last band still applies,
    // which needs a table with at least one row.
    const auto band = std::ranges::find_if(bands, [&](const auto& it) { return medals <= it.row.num_max; });
    return band == bands.end() ? std::prev(bands.end())->row : band->row;
}

void countVictory(Ledger& me, bool overLord)
{
    auto& ever = me.mine<ActorInfo>().island_win;
    ever = ever + 1;
    IslandDay& day = me.mine<IslandDay>();
    day.win_times = day.win_times + 1;
    std::map<int, int> boxes = day.task_state;
    // Only boxes that are still ahead move on, so one already taken can't become claimable again
    // with the next victory.
    for (auto& [needed, state] : boxes)
        if (state == IslandDay::ahead && day.win_times >= needed)
            state = IslandDay::reached;
    day.task_state = std::move(boxes);
    std::map<std::string, int> tasks = day.task_info;
    // A task without an entry starts from 0, and counting stops at its num: with num 3, a fourth
    // victory leaves 3.
    for (const auto& [id, task] : me.table<IslandTask>())
        if (task.type == (overLord ? IslandTask::againstLords : IslandTask::againstGuards))
            tasks[id] = std::min(tasks[id] + 1, task.num);
    day.task_info = std::move(tasks);
}

namespace
{

int stateIn(const std::map<std::string, int>& states, const std::string& id)
{
    const auto it = states.find(id);
    return it == states.end() ? 0 : it->second;
}

// 0 for what is no number.
int victoriesOf(const std::string& index)
{
    int victories = 0;
    // On failure from_chars leaves the 0 untouched. It stops at the first character that is no
    // digit, so "12x" gives 12.
    std::from_chars(index.data(), index.data() + index.size(), victories);
    return victories;
}

}

Claimable victoryChest(Ledger& me, int victories)
{
    const IslandDay& day = me.mine<IslandDay>();
    // The band follows the medals held at this moment, so the same number of victories can open a
    // different chest once the medals change.
    const auto& chests = bandOf(me.tables(), me.mine<IslandView>().medal).challenge_reward;
    const auto chest = chests.find(victories);
    const auto state = day.task_state->find(victories);
    return {.reward = me.need(chest == chests.end() ? nullptr : &chest->second),
            .progress = day.win_times,
            .goal = victories,
            .taken = state != day.task_state->end() && state->second == IslandDay::taken};
}

Claimable islandTask(Ledger& me, const std::string& id)
{
    const IslandTask& task = me.need(me.table<IslandTask>().find(id));
    const IslandDay& day = me.mine<IslandDay>();
    return {.reward = task.reward,
            .progress = stateIn(day.task_info, id),
            .goal = task.num,
            .taken = stateIn(day.task_get_info, id) == 1};
}

void takeIslandTask(Ledger& me, const OfIslandTask& task, const IslandTaskDone& told)
{
    IslandDay& day = me.mine<IslandDay>();
    std::map<std::string, int> taken = day.task_get_info;
    taken[task.id] = 1;
    day.task_get_info = std::move(taken);
    // What is granted is the list in the server's answer, not the reward in the task's table row.
    me.grant(told.reward_list);
    Lord& lord = me.mine<Lord>();
    // Without a value in the answer, the lord keeps the experience and level he has.
    lord.exp = told.exp.value_or(lord.exp);
    lord.lv = told.lv.value_or(lord.lv);
}

Claimable dailyReward(Ledger& me, const TakeDaily& asked)
{
    if (asked.type != TakeDaily::forMedals)
        return victoryChest(me, victoriesOf(asked.index));
    const MedalReward& forMedals = me.mine<MedalReward>();
    const auto chosen = forMedals.reward.find(asked.index);
    // Only the one pair that was chosen becomes the reward. There is nothing to count here, so
    // progress is just 0 or 1.
    return {.reward = {*me.need(chosen == forMedals.reward.end() ? nullptr : &chosen)},
            .progress = forMedals.task_state == MedalReward::none ? 0 : 1,
            .taken = forMedals.task_state == MedalReward::taken};
}

void markTaken(Ledger& me, const TakeDaily& asked)
{
    if (asked.type == TakeDaily::forMedals) {
        me.mine<MedalReward>().getID = asked.index;
        me.mine<MedalReward>().task_state = MedalReward::taken;
        return;
    }
    IslandDay& day = me.mine<IslandDay>();
    std::map<int, int> chests = day.task_state;
    // The index is parsed as in dailyReward, so the chest marked is the one described there. A
    // missing entry is created.
    chests[victoriesOf(asked.index)] = IslandDay::taken;
    day.task_state = std::move(chests);
}

}
