#include "island/rules/day.h"

#include "island/rules/island.h"
#include "session/rules/session.h"

namespace vq
{

const MedalBand& bandOf(Tables& tables, std::int64_t medals)
{
    const auto& bands = tables.get<MedalBand>();
    const auto band = std::ranges::find_if(bands, [&](const auto& it) { return medals <= it.row.num_max; });
    return band == bands.end() ? std::prev(bands.end())->row : band->row;
}

Items takeVictoryChest(Ledger& me, int victories, const std::optional<Items>& told)
{
    IslandDay& day = me.mine<IslandDay>();
    std::map<int, int> chests = day.task_state;
    const auto& rewards = bandOf(me.tables(), me.mine<IslandView>().medal).challenge_reward;
    const auto reward = rewards.find(victories);
    me.require(reward != rewards.end());
    me.require(chests[victories] != IslandDay::taken, "claim_taken");
    me.require(chests[victories] == IslandDay::reached, "claim_locked");
    const Items got = told ? *told : reward->second;
    me.grant(got);
    chests[victories] = IslandDay::taken;
    day.task_state = std::move(chests);
    return got;
}

void countVictory(Ledger& me, bool overLord)
{
    auto& ever = me.mine<ActorInfo>().island_win;
    ever = ever + 1;
    IslandDay& day = me.mine<IslandDay>();
    day.win_times = day.win_times + 1;
    std::map<int, int> boxes = day.task_state;
    for (auto& [needed, state] : boxes)
        if (state == IslandDay::ahead && day.win_times >= needed)
            state = IslandDay::reached;
    day.task_state = std::move(boxes);
    std::map<std::string, int> tasks = day.task_info;
    for (const auto& [id, task] : me.table<IslandTask>())
        if (task.type == (overLord ? IslandTask::againstLords : IslandTask::againstGuards))
            tasks[id] = std::min(tasks[id] + 1, task.num);
    day.task_info = std::move(tasks);
}

}
