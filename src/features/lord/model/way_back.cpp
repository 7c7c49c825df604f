/*
 * Keeps the last event sent on leaving for a stage and, when asked, uses its `way` and `idu` to
 * open the lord's window that they name.
 */
#include "lord/model/way_back.h"

#include "hero/model/hero_mgr.h"
#include "lord/model/equip_mgr.h"

namespace vq
{

LordWayBack::LordWayBack(Game& its) : ModuleBase(its)
{
    game.events.addTaskListener(*this, HeroEvent::leavingForStage, [this](const TaskEvent& it) { left_ = it.event; });
}

void LordWayBack::openAllRelevantView()
{
    const auto idu = left_.get<std::string>("idu");
    // Ways 5 to 8 have a case; any other number matches none and opens nothing.
    switch (static_cast<LordAccessWay>(left_.get<int>("way"))) {
    case LordAccessWay::forgingHouseLvUp:
        return game.get<LordEquipMgr>().forgingView({ForgeWork::advance, idu});
    case LordAccessWay::forgingHouseStreng:
        return game.get<LordEquipMgr>().forgingView({ForgeWork::strengthen, idu});
    case LordAccessWay::lordFashionStreng:
        game.routes.goTo("fashion", {{"tab", 1}, {"id", idu}});
        return;
    case LordAccessWay::lordMountStreng:
        game.routes.goTo("mount");
        return;
    }
}

}
