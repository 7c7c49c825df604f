/*
 * Works out how long a raid can be avenged, and books calls for help and the outcome of revenge on
 * the player's side.
 */
#include "island/rules/journal.h"

#include "island/rules/island.h"
#include "session/rules/session.h"

namespace vq
{

std::int64_t revengeEnds(const IslandLogRecord& raid)
{
    constexpr std::int64_t angerLasts = 172800;
    const bool suffered = raid.win == ownCamp && raid.refresh == 0 && raid.offensive.uid != IslandLogSide::npc;
    // A raid at time 1000 can be avenged until 173800, unless have_revenge is already set.
    return suffered && raid.have_revenge == 0 ? raid.time + angerLasts : 0;
}

void countRevengeCall(Ledger& me)
{
    auto& times = me.mine<ActorInfo>().island_group_help;
    times = times + 1;
}

void settleRevenge(Ledger& me, const BattleServerResult& result, std::int64_t medals)
{
    me.grant(result.item_list);
    me.mine<IslandView>().medal = medals;
}

void settleHelp(Ledger& me, const BattleServerResult& result)
{
    me.grant(result.item_list);
    auto& times = me.mine<ActorInfo>().island_group_revenge;
    times = times + 1;
}

}
