/*
 * Measures how long the window of rewards takes to open at three of its tabs, and how long two
 * hubs take that have routes of their own. Each benchmark makes its visit before measuring, so
 * entering the game isn't counted.
 */
#include "bench/window_open.h"
#include "game/game.h"

namespace vq
{
namespace
{

// The window of rewards at one of its pages, and the two hubs.
void RewardWindow(benchmark::State& state, const char* route, const char* tab)
{
    Visit visit("lord60");
    measureOpening(
        state, visit,
        [&] {
            visit.game().routes.goTo(route, {{"tabIndex", tab}});
        },
        Opening::first);
}
BENCHMARK_CAPTURE(RewardWindow, days, "activity_gather", "LODIN")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(RewardWindow, levels, "activity_gather", "LEVEL_GIFT")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(RewardWindow, feast, "activity_gather", "POWERGIVING")->Unit(benchmark::kMillisecond)->Iterations(40);
// These two go by their route alone and pass an empty tab.
BENCHMARK_CAPTURE(RewardWindow, stronger, "strengthen", "")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(RewardWindow, events, "activities", "")->Unit(benchmark::kMillisecond)->Iterations(40);

}
}
