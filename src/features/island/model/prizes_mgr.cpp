/*
 * Looks after what the islands pay beside the loot, and keeps two signs of it up to date. Login
 * asks for the medal reward and starts a repeated look at the yield, and a new day clears the
 * daily counts before asking about medals again. Each change of the medal state sets the coach in
 * the city, while a harvest told by ResIslandMgr takes the yield notice away.
 */
#include "island/model/prizes_mgr.h"

#include "bag/model/gained.h"
#include "city/model/city_signs.h"
#include "game/plot_event.h"
#include "island/model/island_mgr.h"
#include "session/rules/session.h"

namespace vq
{

namespace
{

constexpr double lookAgain = 3600; // seconds between two looks at what the points have yielded

}

// clang-format off
IslandPrizesMgr::IslandPrizesMgr(Game& its)
    : MgrBase(its, "app.Mgr.IslandPrizesMgr"), shop(*this, worldShop, shopView),
      takeDaily(*this, {.done = [this](auto&, auto& got) { showRewards(game, {got.reward_list}); }}),
      takeTask(*this, {.done = [this](auto&, auto& got) { showRewards(game, {got.reward_list}); }}),
      viewYield(*this, {.done = [this](auto&, auto& told) { yieldWaits = told.can_get_reward; }, .silent = true}),
      buySafeTime(*this, {.done = [this](auto&, auto&) {
          // end_safe_time is a point in time, but the event carries the seconds left: an end of
          // 5000 at 4400 gives 600.
          const auto until = game.get<ResIslandMgr>().island.end_safe_time.get();
          game.events.dispatchEvent({"BUY_SAFE_TIME", {{"info", until - game.books.now()}}});
      }})
// clang-format on
{
    keepLater(forMedals);
}

void IslandPrizesMgr::onLogin(const LoginBlocks&, Hold)
{
    const auto settled = [this] { viewForMedals({TakeDaily::forMedals}); };
    settled();
    game.events.addTaskListener(*this, PlotEvent::NewDay, [this, settled](const TaskEvent&) {
        // The counts are cleared here without waiting for an answer. IslandJournalMgr::helpsLeft()
        // reads one of them, so the day's helps are open again at once.
        game.books.change([](Ledger& me) {
            me.mine<IslandView>().safe_time_buy_num = 0;
            me.mine<ActorInfo>().island_group_help = me.mine<ActorInfo>().island_group_revenge = 0;
        });
        settled();
    });
    forMedals.task_state.bind(*this, [this](int) { showCoach(); });
    game.get<ResIslandMgr>().harvested.bind(*this, [this](const Items&) { yieldWaits = false; });
    lookForYield();
}

// In the city a coach brings the reward.
void IslandPrizesMgr::showCoach()
{
    using enum CitySigns::Coach;
    game.get<CitySigns>().coach = forMedals.task_state == MedalReward::waits   ? laden
                                  : forMedals.task_state == MedalReward::taken ? open
                                                                               : none;
}

// Each run orders the next one, so a single call keeps the looks going, and every further call
// from outside would add a second chain beside the first.
void IslandPrizesMgr::lookForYield()
{
    viewYield();
    game.timers.performWithDelay(
        *this, [this] { lookForYield(); }, lookAgain);
}

}
