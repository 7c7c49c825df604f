#include "island/rules/day.h"

namespace vq
{

const MedalBand& bandOf(Tables& tables, std::int64_t medals)
{
    const auto& bands = tables.get<MedalBand>();
    const auto band = std::ranges::find_if(bands, [&](const auto& it) { return medals <= it.row.num_max; });
    return band == bands.end() ? std::prev(bands.end())->row : band->row;
}

void countVictory(Ledger& me, bool overLord)
{
    IslandDay& day = me.mine<IslandDay>();
    ++day.win_times;
    for (auto& [needed, state] : day.task_state)
        if (state == IslandDay::ahead && day.win_times >= needed)
            state = IslandDay::reached;
    for (const auto& [id, task] : me.table<IslandTask>())
        if (task.type == (overLord ? IslandTask::againstLords : IslandTask::againstGuards))
            day.task_info[id] = std::min(day.task_info[id] + 1, task.num);
}

}
