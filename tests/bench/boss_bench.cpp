#include "bench/allocations.h"
#include "bench/draw_frame.h"
#include "tour/boss_steps.h"

#include <benchmark/benchmark.h>

namespace vq
{

// The giants' map with a hundred lords who run about around the giant, all on the screen at once, while somebody
// strikes him three times a second.
static void BossFrame(benchmark::State& state)
{
    constexpr int players = 100, suits[] = {1, 2, 3, 4, 5, 7, 8, 10, 11, 12};
    constexpr double frame = 1 / 60.0;
    Visit visit("lord60");
    awaitGiant(visit);
    WorldBossScene& scene = enterTable(visit);
    WorldBossMgr& giants = visit.get<WorldBossMgr>();
    const std::string giant = giants.present()->id;
    giants.leave();
    WalkingMap& map = scene.map();
    map.crowd.reconcile({});
    map.initPlayer({65, 48});
    const auto free = map.grid.freeAround(map.getLordActor()->getGirdPos(), 0, 9);
    std::mt19937 chance(1);
    const auto anywhere = [&] {
        const Cell cell = free[chance() % free.size()];
        return MapPoint{static_cast<std::uint16_t>(cell.x), static_cast<std::uint16_t>(cell.y)};
    };
    std::vector<std::pair<CamelotActor*, ActorMove>> crowd;
    for (int i = 0; i < players; ++i) {
        const auto piece = [&](int kind) {
            return static_cast<std::uint16_t>(1000 * (1 + i % 3) + kind + suits[i % 10]);
        };
        const std::string uid = fmt::format("Player {}", i);
        const auto mount = static_cast<std::uint16_t>(i % 4 == 0 ? 1 + i / 4 % 8 : 0);
        map.crowd.createActor({anywhere(),
                               {.u = uid, .m = mount, .w = piece(200), .c = piece(0), .wp = piece(100), .n = uid},
                               i % 3 ? "" : "TT1"});
        crowd.push_back({map.crowd.find(uid), {.u = uid, .list = {{}}}});
    }
    visit.wait(3);
    drawFrame(*visit.device().window, visit.game().stage);

    AllocatingFrames allocating;
    int count = 0;
    for (auto _ : state) {
        for (auto& [avatar, move] : crowd)
            if (avatar->getState() == CamelotActor::STATE_STAND) {
                move.list[0] = anywhere();
                map.crowd.onActorMove(move);
            }
        if (++count % 20 == 0)
            scene.onPlayerAttrRefresh(
                {.u = crowd[std::size_t(count / 20 % players)].second.u, .BossId = giant, .harm = 1});
        visit.game().update(frame);
        drawFrame(*visit.device().window, visit.game().stage);
        allocating.next();
    }
    state.counters["allocating_frames"] = allocating.count();
    state.counters["pictures_MB"] = static_cast<double>(visit.device().pictures->bytes()) / (1 << 20);
    state.counters["calls"] = visit.device().window->canvas().count().calls;
}
BENCHMARK(BossFrame)->Unit(benchmark::kMillisecond)->Iterations(900);

}
