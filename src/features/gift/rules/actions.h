/*
 * Ties the names of the gift requests to their parameters, their answers and, for all but
 * viewPeriod, the rule in gifts.cpp that does the taking; GiftMgr's requests are built on these.
 */
#pragma once

#include "gift/rules/gifts.h"

// How the gifts are taken.

namespace vq::action
{

inline constexpr Agreed<NoParams, FirstTopUpTaken> takeFirstTopUp{"FeedAction.getFirstPayReward", vq::takeFirstTopUp};
inline constexpr Agreed<GiftIndex, TotalLoginTaken> takeTotalLogin{"FeedAction.getAccuLoginReward", vq::takeTotalLogin};
inline constexpr Agreed<GiftIndex> takeNoviceDay{"FeedAction.getNoobReward", vq::takeNoviceDay};

// No rule stands here: the answer is a whole Period.
inline constexpr AgreedView<NoParams, Gifts::Period> viewPeriod{"FeedAction.viewWeekAccumulated"};
inline constexpr Agreed<GiftIndex, PeriodRewardTaken> takePeriodReward{"FeedAction.getWeekAccumulated",
                                                                       vq::takePeriodReward};

inline constexpr Agreed<TargetId> passTargets{"FeedAction.getTarget", vq::passTargets};

}
