#include "developer/model/gm_mgr.h"

namespace vq
{

GmMgr::GmMgr(Game& its)
    : MgrBase(its, "app.Mgr.GmMgr"),
      addProps(
          *this, "CheatAction.qwtas",
          {.rule = [](Ledger& me, auto& wanted, auto& added) { vq::addProps(me, wanted, added); }, .says = "gm_tips1"}),
      addSoldier(*this, "CheatAction.rshadf",
                 {.rule = [](Ledger& me, auto&, auto& added) { addSoldiers(me, added.soldier_id, added.soldier_num); },
                  .says = "gm_tips1"})
{
}

bool GmMgr::isAdministrator() const
{
    const Value& info = game.user.getLowLevelBasicInfo().info;
    const auto found = info.find("admin");
    return found != info.end() && !found->is_null() && *found != false;
}

}
