#include "bench/draw_frame.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

// From the call to the first frame's step, for a lord who owns one of every piece.
void LordWindowOpen(benchmark::State& state, const char* path)
{
    Visit visit("lordSmith");
    for (auto _ : state) {
        visit.views().open(path);
        visit.game().update(1 / 60.0);
        drawFrame(*visit.device().window, visit.game().stage);
        state.PauseTiming();
        visit.views().closeAll();
        visit.wait(0.1);
        state.ResumeTiming();
    }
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
