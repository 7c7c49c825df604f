/*
 * Pairs each festival action's string with the types it is asked and answered in and, except for
 * the two views, with the rule that books its outcome.
 */
#pragma once

#include "festival/rules/theme.h"
#include "session/rules/agreed.h"

// What can be done at a festival.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, ThemeActivity> viewFestival{"FeedAction.themeActivity"};
// The `vq::` is needed because the constant hides the rule of the same name, even within its own
// initializer.
inline constexpr Agreed<OfThemeStep, Claimed> claimThemeStep{"FeedAction.getThemeReward", vq::claimThemeStep};
inline constexpr Agreed<BuyInTheme, Claimed> buyInTheme{"FeedAction.themeShopping", vq::buyInTheme};

inline constexpr Agreed<BreakEgg, InTheEgg> breakEgg{"FeedAction.themeEgg", breakThemeEgg};
inline constexpr AgreedView<NoParams, EggLog> viewEggLog{"FeedAction.eggLog"};
inline constexpr Agreed<NoParams, WheelStop> turnThemeWheel{"FeedAction.themeLottery", vq::turnThemeWheel};

inline constexpr Agreed<OfRanked> takeThemePlace{"FeedAction.getThemeRankReward", vq::takeThemePlace};
inline constexpr Agreed<OfRanked, Liked> likeInTheme{"FeedAction.getLikeReward", vq::likeInTheme};

}
