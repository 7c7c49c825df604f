#include "bench/window_open.h"
#include "city/model/city_mgr.h"
#include "game/game.h"

namespace vq
{
namespace
{

// In the full city.
void CityWindow(benchmark::State& state, const char* path, const ViewArgs& args)
{
    Visit visit("lord60");
    measureOpening(state, visit, [&] { visit.get<CityMgr>().openView(path, args); });
}
BENCHMARK_CAPTURE(CityWindow, levelUp, "view.BuildLvUpCommonView", castleSlot)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, barracks, "view.BarracksView", 41)->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, soldiers, "view.TrainingGroundView", {})->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, research, "view.InstituteView", {})->Unit(benchmark::kMillisecond)->Iterations(40);

}
}
