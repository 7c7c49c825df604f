#include "escort/model/escort_mgr.h"

namespace vq
{

EscortTreasureMgr::EscortTreasureMgr(Game& its)
    : MgrBase(its, "app.View.EscortTreasure.EscortTreasureMgr"),
      getEscortViewInfo(*this, "EscortAction.escortView", {.done = [this](auto&, auto& told) { load = told; }}),
      refreshBox(*this, "EscortAction.refreshBox", {.done = [this](auto&, auto& told) { patchLoad(told); }}),
      buyBox(*this, "EscortAction.buyBox"),
      buyEscortGold(*this, "EscortAction.buyEscortGold", {.done = [this](auto&, auto& told) { patchLoad(told); }}),
      inviteUser(*this, "EscortAction.inviteUser"), getRobViewInfo(*this, "EscortAction.robView"),
      clearTime(*this, "EscortAction.clearTime",
                {.done =
                     [this](auto&, auto&) {
                         if (auto now = view.get()) {
                             now->rob_next_time = 0;
                             view = std::move(now);
                         }
                     }}),
      getViewInfo_(*this, "EscortAction.view",
                   {.done =
                        [this](auto&, auto& told) {
                            told_ = game.serverTime.now();
                            view = told;
                        },
                    .silent = true})
{
}

void EscortTreasureMgr::enter()
{
    getViewInfo_({}, *this, [this](auto&) { game.scenes.enterNextScene(scene); });
}

// Only what is known already can change.
void EscortTreasureMgr::patchLoad(const Value& told)
{
    if (auto now = load.get()) {
        patchWire(*now, told);
        load = std::move(now);
    }
}

}
