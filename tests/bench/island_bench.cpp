#include "bench/allocations.h"
#include "bench/draw_frame.h"
#include "tour/island_steps.h"

#include <benchmark/benchmark.h>

namespace vq
{

// Frames of the islands with half of the fog lifted, seen from as far as can be; `moving` while a finger drags the map
// round and round.
static void IslandFrame(benchmark::State& state)
{
    constexpr double frame = 1 / 60.0;
    const bool moving = state.range(0) == 1;
    Visit visit("islander");
    Game& game = visit.game();
    sailToIslands(visit);
    lookAtPoint(visit, "IS_C", ResIslandMap::MIN_SCALE);
    visit.wait(5);
    drawFrame(*visit.device().window, game.stage);

    AllocatingFrames allocating;
    int count = 0;
    for (auto _ : state) {
        if (moving) {
            const float angle = float(count) / 40;
            const Vec2 at = game.stage.centre() + Vec2{std::sin(angle), std::cos(angle) - 1} * 120;
            count++ == 0 ? game.stage.touchBegan(0, at) : game.stage.touchMoved(0, at);
        }
        game.update(frame);
        drawFrame(*visit.device().window, game.stage);
        allocating.next();
    }
    state.counters["allocating_frames"] = allocating.count();
    state.counters["pictures_MB"] = static_cast<double>(visit.device().pictures->bytes()) / (1 << 20);
    state.counters["calls"] = visit.device().window->canvas().count().calls;
}
BENCHMARK(IslandFrame)->ArgName("moving")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->Iterations(1200);

}
