#include "bench/draw_frame.h"
#include "city/model/city_mgr.h"
#include "game/game.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

// From the call until a window of the full city stands, all its rows made.
void CityWindow(benchmark::State& state, const char* path, const ViewArgs& args)
{
    Visit visit("lord60");
    for (auto _ : state) {
        visit.get<CityMgr>().openView(path, args);
        visit.game().update(0);
        drawFrame(*visit.device().window, visit.game().stage);
        state.PauseTiming();
        visit.views().closeAll();
        visit.wait(0.1);
        state.ResumeTiming();
    }
}
BENCHMARK_CAPTURE(CityWindow, levelUp, "view.BuildLvUpCommonView", castleSlot)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, barracks, "view.BarracksView", 41)->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, soldiers, "view.TrainingGroundView", {})->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, research, "view.InstituteView", {})->Unit(benchmark::kMillisecond)->Iterations(40);

}
}
