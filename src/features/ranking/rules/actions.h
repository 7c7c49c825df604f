#pragma once

#include "ranking/rules/ranking.h"
#include "session/rules/agreed.h"

namespace vq::action
{

inline constexpr Agreed<AskRanking, RankingAnswer> viewRanking{"RankingAction.rankView"};

}
