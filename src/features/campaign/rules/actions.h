#pragma once

#include "campaign/rules/campaign.h"
#include "session/rules/agreed.h"

// What can be asked for in the campaign. Its battles begin and end as all battles do.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Campaign> viewCampaign{"AttackAction.dungeonView"};
inline constexpr Agreed<RushDungeon, Swept> sweepStage{"AttackAction.rushDungeon", hearOfSweep};
inline constexpr Agreed<OfStage> resetStage{"AttackAction.resetDungeon", vq::resetStage};
inline constexpr Agreed<OpenStarBox, Claimed> openStarBox{
    "AttackAction.getDungeonReward",
    [](Ledger& me, const OpenStarBox& box, const Claimed& got) { vq::openStarBox(me, box, got.reward_list); }};
inline constexpr Agreed<OpenBossBox, Claimed> openBossBox{
    "AttackAction.getBossReward",
    [](Ledger& me, const OpenBossBox& box, const Claimed& got) { vq::openBossBox(me, box, got.reward_list); }};

}
