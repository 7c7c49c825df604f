#include "bench/allocations.h"
#include "bench/draw_frame.h"
#include "places.h"
#include "tour/hub_steps.h"

#include <benchmark/benchmark.h>

namespace vq
{

// The hub with its overlay and a hundred players in all that the wardrobe has, who run about within so many cells of
// the lord: at 9 all of them are on the screen at once.
static void HubFrame(benchmark::State& state)
{
    constexpr int players = 100, suits[] = {1, 2, 3, 4, 5, 7, 8, 10, 11, 12};
    constexpr double frame = 1 / 60.0;
    Visit visit("lord60");
    WalkingMap& map = enterHub(visit).map();
    standAt(visit, {3280, 3020});
    const auto free = map.grid.freeAround(map.getLordActor()->getGirdPos(), 0, static_cast<int>(state.range(0)));
    std::mt19937 chance(1);
    const auto anywhere = [&] {
        const Pixel point = map.toWire(free[chance() % free.size()]);
        return MapPoint{static_cast<std::uint16_t>(point.x), static_cast<std::uint16_t>(point.y)};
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
    for (auto _ : state) {
        for (auto& [avatar, move] : crowd)
            if (avatar->getState() == CamelotActor::STATE_STAND) {
                move.list[0] = anywhere();
                map.crowd.onActorMove(move);
            }
        visit.game().update(frame);
        drawFrame(*visit.device().window, visit.game().stage);
        allocating.next();
    }
    state.counters["allocating_frames"] = allocating.count();
    state.counters["pictures_MB"] = static_cast<double>(visit.device().pictures->bytes()) / (1 << 20);
    state.counters["calls"] = visit.device().window->canvas().count().calls;
}
BENCHMARK(HubFrame)->Arg(9)->Arg(60)->Unit(benchmark::kMillisecond)->Iterations(900);

// Between the free cells nearest to two opposite corners of the town, along each diagonal in turn.
static void HubPath(benchmark::State& state)
{
    Packs packs;
    packs.open(shippedPack());
    const WalkGrid grid = WalkGrid::read(packs.read("maps/10002_map.mpt").value());
    const int right = grid.info().gridXNum, bottom = grid.info().gridYNum;
    const auto free = grid.freeAround({1, 1}, 0, std::max(right, bottom));
    const auto nearest = [&](int x, int y) {
        return std::ranges::min(free, {}, [&](Cell cell) { return std::hypot(cell.x - x, cell.y - y); });
    };
    const Cell corners[] = {nearest(1, 1), nearest(right, 1), nearest(right, bottom), nearest(1, bottom)};
    PathFinder finder(grid);
    std::size_t from = 0;
    for (auto _ : state) {
        if (finder.findPath(corners[from], corners[(from + 2) % 4]).empty())
            return state.SkipWithError("there is no way from corner to corner");
        from = (from + 1) % 4;
    }
}
BENCHMARK(HubPath)->Unit(benchmark::kMillisecond);

}
