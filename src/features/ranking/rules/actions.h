/*
 * Ties the ranking request's server command to its question and answer.
 */
#pragma once

#include "ranking/rules/ranking.h"
#include "session/rules/agreed.h"

namespace vq::action
{

inline constexpr AgreedView<AskRanking, RankingAnswer> viewRanking{"RankingAction.rankView"};

}
