/*
 * Builds the rankings' manager, which adds no setup of its own.
 */
#include "ranking/model/rank_list_mgr.h"

namespace vq
{

RankListMgr::RankListMgr(Game& its) : ModuleBase(its) {}

}
