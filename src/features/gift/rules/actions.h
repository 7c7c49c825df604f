#pragma once

#include "gift/rules/gifts.h"
#include "session/rules/agreed.h"

// How the gifts are taken.

namespace vq::action
{

inline constexpr Agreed<NoParams, FirstTopUpTaken> takeFirstTopUp{"FeedAction.getFirstPayReward",
                                                                  [](Ledger& me) { vq::takeFirstTopUp(me); }};
inline constexpr Agreed<GiftIndex, TotalLoginTaken> takeTotalLogin{
    "FeedAction.getAccuLoginReward", [](Ledger& me, const GiftIndex& of) { vq::takeTotalLogin(me, of); }};
inline constexpr Agreed<GiftIndex> takeNoviceDay{"FeedAction.getNoobReward", vq::takeNoviceDay};

inline constexpr AgreedView<NoParams, Gifts::Period> viewPeriod{"FeedAction.viewWeekAccumulated"};
inline constexpr Agreed<GiftIndex> takePeriodReward{"FeedAction.getWeekAccumulated", vq::takePeriodReward};

inline constexpr Agreed<TargetId> passTargets{"FeedAction.getTarget", vq::passTargets};

}
