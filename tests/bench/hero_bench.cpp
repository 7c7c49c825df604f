#include "bench/draw_frame.h"
#include "hero/model/hero_mgr.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

// With all 31 heroes, from the call to the first finished frame.
void HeroListOpen(benchmark::State& state)
{
    Visit visit("lord60");
    for (auto _ : state) {
        visit.views().open(HeroMgr::browseView);
        visit.game().update(1 / 60.0);
        drawFrame(*visit.device().window, visit.game().stage);
        state.PauseTiming();
        visit.views().closeAll();
        visit.wait(0.1);
        state.ResumeTiming();
    }
}
BENCHMARK(HeroListOpen)->Unit(benchmark::kMillisecond)->Iterations(50);

}
}
