#include "guild/model/treasure_mgr.h"

namespace vq
{

GuildTreasureMgr::GuildTreasureMgr(Game& its)
    : ModuleBase(its),
      lotteryView(*this, "GroupAction.lotteryView", {.done = [this](auto&, auto& told) { tries = told; }}),
      lottery(*this, "GroupAction.lottery",
              {.rule =
                   [](Ledger& me, auto&, const TreasureFound& it) {
                       me.pay({{"UPHN", treasureRules(me.tables()).price}});
                       me.grant(it.item_list);
                   },
               .done = [this](auto&, const TreasureFound& it) { tries = it; }})
{
}

}
