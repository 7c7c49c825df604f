/*
 * Keeps what the server last said about the escort and shares it as observables. An answer
 * replaces the view or the load whole, or amends the load that is already known. The view counts
 * in seconds from its arrival, so that moment is noted too.
 */
#include "escort/model/escort_mgr.h"

namespace vq
{

// clang-format off
EscortTreasureMgr::EscortTreasureMgr(Game& its)
    : MgrBase(its, "app.View.EscortTreasure.EscortTreasureMgr"),
      getEscortViewInfo(*this, {.done = [this](auto&, auto& told) { load = told; }}),
      refreshBox(*this, {.done = [this](auto&, auto& told) { change(told); }}),
      buyEscortGold(*this, {.done = [this](auto&, auto& told) { change(told); }}),
      clearTime(*this, {.done = [this](auto&, auto&) {
          if (auto now = view.get()) {
              // The known view is amended while told_ stays as it was, since last_time still
              // counts from it.
              now->rob_next_time = 0;
              view = std::move(now);
          }
      }}),
      getViewInfo_(*this, {.done = [this](auto&, auto& told) {
          // Comes before view is set, as whoever watches view reads told_ through momentIn.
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
void EscortTreasureMgr::change(const EscortLoadNews& told)
{
    if (auto now = load.get()) {
        now->escort_gold = told.escort_gold.value_or(now->escort_gold);
        now->box_id = told.box_id.value_or(now->box_id);
        load = std::move(now);
    }
}

}
