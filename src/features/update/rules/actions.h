#pragma once

#include "session/rules/agreed.h"
#include "update/rules/pack_reward.h"

// What is told of the large pack, and the thanks for it.

namespace vq::action
{

inline constexpr Agreed<NoParams, PackRewardTold> takePackReward{
    "FeedAction.getDownloadReward",
    [](Ledger& me, const NoParams&, const PackRewardTold& told) { vq::takePackReward(me, told); }};
inline constexpr Agreed<QuietLoad> tellOfQuietLoad{"UserAction.mbQuietLoad"};

}
