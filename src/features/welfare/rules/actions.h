#pragma once

#include "session/rules/agreed.h"
#include "welfare/rules/feast.h"
#include "welfare/rules/top_ups.h"
#include "welfare/rules/welfare.h"

// What the game gives for coming, staying and growing.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Welfare> viewWelfare{"FeedAction.ViewAccumulateReward"};
inline constexpr Agreed<WelfareOrder, WelfareTaken> takeWelfare{"FeedAction.getAccumulateReward", vq::takeWelfare};
inline constexpr Agreed<NoParams, FeastAnswer> eatFeast{
    "FeedAction.getDailyStamina", [](Ledger& me, const NoParams&, const FeastAnswer& told) { vq::eat(me, told); }};
inline constexpr AgreedView<NoParams, TopUpRanking> rankTopUps{"FeedAction.viewAccumulatedRank"};
// The windows of a young server ask for its month card by itself.
inline constexpr AgreedView<NoParams, MonthCardTold> viewMonthCard{"FeedAction.viewAccumulateReward"};

}
