/*
 * Times the opening of five of the lord's windows, each under a name of its own, by handing its
 * path to `measureOpening`.
 */
#include "bench/window_open.h"

namespace vq
{
namespace
{

// For a lord who owns one of every piece.
void LordWindowOpen(benchmark::State& state, const char* path)
{
    // One visit serves all rounds of a run and `measureOpening` is left at its default, so
    // pictures aren't released between rounds.
    Visit visit("lordSmith");
    measureOpening(state, visit, [&] { visit.views().open(path); });
}
BENCHMARK_CAPTURE(LordWindowOpen, main, "app.lord.view.LordMainView")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(LordWindowOpen, forge, "app.lord.view.ForgingHouseView")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40);
BENCHMARK_CAPTURE(LordWindowOpen, jeweller, "app.View.Gem.gemTabView")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(LordWindowOpen, stable, "app.View.Mount.LordMountView")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40);
BENCHMARK_CAPTURE(LordWindowOpen, wardrobe, "app.View.Fashion.LordFashionView")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40);

}
}
