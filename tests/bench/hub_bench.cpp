#include "bench/measure_frames.h"
#include "bench/throng.h"
#include "places.h"
#include "tour/hub_steps.h"

#include <benchmark/benchmark.h>

namespace vq
{

// The hub with its overlay and a hundred players in all that the wardrobe has, who run about within so many cells of
// the lord: at 9 all of them are on the screen at once.
static void HubFrame(benchmark::State& state)
{
    Visit visit("lord60");
    WalkingMap& map = enterHub(visit).map();
    standAt(visit, {3280, 3020});
    Throng throng(map, static_cast<int>(state.range(0)));
    throng.enter();
    visit.wait(3);
    measureFrames(state, visit, [&] { throng.run(); });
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
