#include "bench/measure_frames.h"
#include "tour/island_steps.h"

#include <benchmark/benchmark.h>

namespace vq
{

// Frames of the islands with half of the fog lifted, seen from as far as can be; `moving` while a finger drags the map
// round and round.
static void IslandFrame(benchmark::State& state)
{
    const bool moving = state.range(0) == 1;
    Visit visit("islander");
    Game& game = visit.game();
    sailToIslands(visit);
    lookAtPoint(visit, "IS_C", ResIslandMap::MIN_SCALE);
    visit.wait(5);
    int count = 0;
    measureFrames(state, visit, [&] {
        if (moving) {
            const float angle = float(count) / 40;
            const Vec2 at = game.stage.centre() + Vec2{std::sin(angle), std::cos(angle) - 1} * 120;
            count++ == 0 ? game.stage.touchBegan(0, at) : game.stage.touchMoved(0, at);
        }
    });
}
BENCHMARK(IslandFrame)->ArgName("moving")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(1200);

}
