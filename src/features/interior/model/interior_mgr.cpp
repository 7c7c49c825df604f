/*
 * Keeps the list of affairs fresh and knows when the running one is over. Each answer to a look or
 * a redraw ends in listCame(), which sets the timer for the next look; accepting and claiming ask
 * for the list again. A second timer waits for the end of the running affair and is set anew when
 * the list changes.
 */
#include "interior/model/interior_mgr.h"

#include "bag/model/gained.h"
#include "game/call_at.h"

namespace vq
{

// clang-format off
IaTaskMgr::IaTaskMgr(Game& its)
    : ModuleBase(its),
      acceptTask(*this, {.done = [this](auto&, auto&) { enterView(); }}),
      getReward(*this, {.done = [this](auto& task, auto&) {
          // A claimed affair stays in the list, so its kind can still be found here, before
          // enterView() brings a new list.
          showRewards(game, {kindOf(game.books, info.interior.get(task.idu)).items});
          enterView();
      }}),
      look_(*this, {.done = [this](auto&, auto&) { listCame(); },
                    .refused = [this](auto&, const ServerReply& reply) { showRefusal(game, reply.msg); },
                    .silent = true}),
      redraw_(*this, {.done = [this](auto&, auto&) { listCame(); }})
// clang-format on
{
    keepLater(info);
    info.interior.bindUpdateTo(*this, [this] { watchRunning(); });
}

bool IaTaskMgr::holdsPrecious() const
{
    return std::ranges::any_of(info.interior, [&](const auto& entry) {
        return entry.second.fn != InteriorTask::Step::claimed &&
               kindOf(game.books, entry.second).quality >= InteriorKind::precious;
    });
}

void IaTaskMgr::listCame()
{
    constexpr double patience = 5; // with a server that has no new ones yet
    // Counted from the answer, so it becomes a clock time at once: 600 left at 1000 gives 1600.
    const auto left = static_cast<double>(info.last_time);
    redrawAt = game.serverTime.now() + left;
    lookIn(left > 0 ? left : patience);
}

void IaTaskMgr::lookIn(double seconds)
{
    constexpr double afterRefusal = 300; // if no list comes, it is asked for again
    // Without this, a paid redraw would leave the old timer running beside the new one.
    untilRedraw_.endTies();
    game.timers.performWithDelay(
        untilRedraw_,
        [this] {
            enterView();
            lookIn(afterRefusal);
        },
        seconds);
}

void IaTaskMgr::watchRunning()
{
    const InteriorTask* task = info.interior.find(info.running());
    const double end = task ? static_cast<double>(task->e_t) : 0;
    // Speeding up puts `e_t` one second into the past, so this turns true with that change.
    finished = task && end <= game.serverTime.now();
    callAt(game, untilFinished_, finished ? 0 : end, [this] { watchRunning(); });
}

}
