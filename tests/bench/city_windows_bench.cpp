/*
 * Measures how long windows take to open in a full city. One group goes through the city's
 * manager, which gets a path and arguments; the other opens views directly by their path and asks
 * for `Opening::first`. Every benchmark makes its own visit before measuring, so none finds what
 * another has loaded into its game.
 */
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
// The macro pastes the braces into the call, where they become empty ViewArgs that last for the
// whole run.
BENCHMARK_CAPTURE(CityWindow, soldiers, "view.TrainingGroundView", {})->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(CityWindow, research, "view.InstituteView", {})->Unit(benchmark::kMillisecond)->Iterations(40);

// Where pictures are largest.
void FirstOpening(benchmark::State& state, const char* path)
{
    Visit visit("lord60");
    measureOpening(
        state, visit, [&] { visit.views().open(path); }, Opening::first);
}
BENCHMARK_CAPTURE(FirstOpening, campaign, "app.View.dungeon.DungeonMap")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(FirstOpening, hero, "app.hero.view.HeroMainView")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(FirstOpening, lord, "app.lord.view.LordMainView")->Unit(benchmark::kMillisecond)->Iterations(40);
BENCHMARK_CAPTURE(FirstOpening, bag, "app.View.Bag.BagView")->Unit(benchmark::kMillisecond)->Iterations(40);

}
}
