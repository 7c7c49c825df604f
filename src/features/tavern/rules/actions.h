#pragma once

#include "session/rules/agreed.h"
#include "tavern/rules/summon.h"

// What is asked for in the tavern.

namespace vq::action
{

inline constexpr AgreedView<NoParams, SummonInfo> viewLottery{"FeedAction.viewLottery"};
inline constexpr Agreed<Lottery, Drawn> lottery{"FeedAction.lottery", takePrizes};

}
