/*
 * Each reply, to a look or to a hunt, replaces tries as a whole.
 */
#include "guild/model/treasure_mgr.h"

namespace vq
{

GuildTreasureMgr::GuildTreasureMgr(Game& its)
    : ModuleBase(its), lotteryView(*this, {.done = [this](auto&, auto& told) { tries = told; }}),
      lottery(*this, {.done = [this](auto&, auto& told) { tries = told; }})
{
}

}
