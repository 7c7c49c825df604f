#include "bench/measure_frames.h"
#include "city/model/city_signs.h"
#include "city/view/map/city_view.h"
#include "tour/city_visit.h"

#include <benchmark/benchmark.h>

namespace vq
{

// Frames of a full city in the rain, with its army, its people and the overlay. `each` comes before every one.
static void measureCity(benchmark::State& state, FunctionRef<void(Game&, int frame)> each)
{
    Visit visit("lord60");
    visit.get<CitySigns>().paradeHeroes = {"H1", "H2", "H5", "H8", "H13", "H16"};
    cityMap(visit).lookAt({1800, 1200}, {.scale = CityView::MIN_SCALE});
    visit.wait(10);
    int count = 0;
    measureFrames(state, visit, [&] { each(visit.game(), count++); });
}

static void CityFrame(benchmark::State& state)
{
    measureCity(state, [](Game&, int) {});
}
BENCHMARK(CityFrame)->Unit(benchmark::kMillisecond)->Iterations(1200);

// A finger goes round and round on it.
static void CityPan(benchmark::State& state)
{
    measureCity(state, [](Game& game, int frame) {
        const float angle = static_cast<float>(frame) / 40;
        const Vec2 at = game.stage.centre() + Vec2{std::sin(angle), std::cos(angle) - 1} * 120;
        frame == 0 ? game.stage.touchBegan(0, at) : game.stage.touchMoved(0, at);
    });
}
BENCHMARK(CityPan)->Unit(benchmark::kMillisecond)->Iterations(1200);

}
