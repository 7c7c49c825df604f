#include "battle/rules/mock_battle.h"
#include "battle/view/main_view.h"
#include "bench/draw_frame.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{
namespace
{

// Eighteen full teams, whose heroes use their skills by themselves.
BattleMainView& enterFullBattle(Visit& visit)
{
    const Value start =
        mockBattle(visit.device().tables, {{"H7", "H8", "H15", "H24", "H22", "H20", "H10", "H11", "H25"}, 80},
                   {{"H31", "H17", "H21", "H27", "H12", "H26", "H30", "H29", "H18"}, 80});
    visit.game().scenes.enterNextScene(battleScene,
                                       BattleArgs{.start = start, .type = BattleType::pvpArena, .mapId = "BR4"});
    while (visit.game().scenes.getScene()->getSceneId() != battleScene)
        visit.wait(1 / 30.0);
    return visit.part<BattleMainView>(BattleMainView::id);
}

// Twenty seconds of their melee at double speed, with every bar and number that the settings allow.
void BattleFrame(benchmark::State& state)
{
    Visit visit("lord60");
    Settings& settings = visit.device().settings;
    settings.battleSpeed = settings.battleShowSoldierHp = settings.battleShowSoldierHurt = true;
    enterFullBattle(visit);
    visit.wait(5);
    for (auto _ : state) {
        visit.game().stage.step(1 / 60.0);
        drawFrame(*visit.device().window, visit.game().stage);
    }
    state.counters["quads"] = visit.device().window->canvas().count().quads;
    state.counters["calls"] = visit.device().window->canvas().count().calls;
}
BENCHMARK(BattleFrame)->Unit(benchmark::kMillisecond)->Iterations(600);

// From the start data to the first frame of the first battle, with nothing loaded yet.
void BattleEntry(benchmark::State& state)
{
    Visit visit("lord60");
    for (auto _ : state) {
        enterFullBattle(visit);
        drawFrame(*visit.device().window, visit.game().stage);
    }
}
BENCHMARK(BattleEntry)->Unit(benchmark::kMillisecond)->Iterations(1)->MeasureProcessCPUTime();

}
}
