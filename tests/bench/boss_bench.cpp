#include "bench/measure_frames.h"
#include "bench/throng.h"
#include "tour/boss_steps.h"

#include <benchmark/benchmark.h>

namespace vq
{

// The giants' map with a hundred lords who run about around the giant, all on the screen at once, while somebody
// strikes him three times a second.
static void BossFrame(benchmark::State& state)
{
    Visit visit("lord60");
    awaitGiant(visit);
    WorldBossScene& scene = enterTable(visit);
    WorldBossMgr& giants = visit.get<WorldBossMgr>();
    const std::string giant = giants.present()->id;
    giants.leave();
    WalkingMap& map = scene.map();
    map.crowd.reconcile({});
    map.initPlayer({65, 48});
    Throng throng(map, 9);
    throng.enter();
    visit.wait(3);
    int count = 0;
    measureFrames(state, visit, [&] {
        throng.run();
        if (++count % 20 == 0)
            scene.onPlayerAttrRefresh({.u = Throng::dress(count / 20 % Throng::players).u, .BossId = giant, .harm = 1});
    });
}
BENCHMARK(BossFrame)->Unit(benchmark::kMillisecond)->Iterations(900);

}
