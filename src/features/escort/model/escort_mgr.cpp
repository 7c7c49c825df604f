#include "escort/model/escort_mgr.h"

namespace vq
{

// clang-format off
EscortTreasureMgr::EscortTreasureMgr(Game& its)
    : MgrBase(its, "app.View.EscortTreasure.EscortTreasureMgr"),
      getEscortViewInfo(*this, {.done = [this](auto&, auto& told) { load = told; }}),
      refreshBox(*this, {.done = [this](auto&, auto& told) { patchLoad(told); }}),
      buyEscortGold(*this, {.done = [this](auto&, auto& told) { patchLoad(told); }}),
      clearTime(*this, {.done = [this](auto&, auto&) {
          if (auto now = view.get()) {
              now->rob_next_time = 0;
              view = std::move(now);
          }
      }}),
      getViewInfo_(*this, {.done = [this](auto&, auto& told) {
          told_ = game.serverTime.now();
          view = told;
      }, .silent = true})
// clang-format on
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
