/*
 * Collects the thanks for the whole large pack for display and hands them out, with the download
 * field of ActorInfo as the mark that they were taken.
 */
#include "update/rules/pack_reward.h"

#include "session/rules/session.h"

namespace vq
{

namespace
{
constexpr int taken = 2;
}

Items packReward(Tables& tables)
{
    Items all;
    for (const auto& [id, row] : tables.get<PackReward>())
        for (const Items& item : row.reward)
            all.insert(item.begin(), item.end());
    return all;
}

bool hasPackReward(Ledger& me)
{
    return me.mine<ActorInfo>().download == taken;
}

void takePackReward(Ledger& me, const PackRewardTold& told)
{
    // Has to be asked before the mark is set.
    me.require(!hasPackReward(me), "download_taken");
    me.mine<ActorInfo>().download = taken;
    me.grant(told.reward_list);
}

}
