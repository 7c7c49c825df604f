/*
 * Measures a frame of many moving figures, from the step to the finished drawing without pixels,
 * and reports heap use, picture memory and draw calls beside the time.
 */
#include "bench/allocations.h"
#include "bench/draw_frame.h"
#include "places.h"
#include "scene/figure.h"
#include "scene/pictures.h"

#include <benchmark/benchmark.h>

namespace vq
{

// One frame of a battle's figures, all moving: teams of a hero and twelve soldiers.
static void Figures(benchmark::State& state)
{
    constexpr int teamSize = 13;
    Packs packs;
    packs.open(shippedPack());
    Workers workers(1);
    Window window({.hidden = true});
    Pictures pictures(packs, workers);
    Stage stage(window.size());
    for (int i = 0; i < state.range(0); ++i) {
        const int team = i / teamSize;
        const std::string model = fmt::format("{}{}", i % teamSize == 0 ? "MH" : "MS", team % 20 + 1);
        Figure& figure = stage.root().add<Figure>(model, team % 2 ? "red" : "blue");
        // Different starting points keep the figures from moving in step, which would show the
        // same few pictures at once.
        figure.face(team % 2 ? Facing::front : Facing::back).loop(i % 3 ? "attack" : "run").skip(i * 0.07);
        figure.pos(static_cast<float>(40 + team * 50), static_cast<float>(560 - i % teamSize * 44));
    }
    const auto frame = [&] {
        stage.step(1 / 60.0);
        drawFrame(window, stage);
    };
    // One frame goes ahead uncounted, so that first-time work doesn't spoil the allocations per
    // frame. The counter belongs to this thread; what the worker allocates isn't in it.
    frame();
    const std::size_t before = allocations;
    for (auto _ : state)
        frame();
    state.counters["allocations"] = static_cast<double>(allocations - before) / static_cast<double>(state.iterations());
    state.counters["pictures_MB"] = static_cast<double>(pictures.bytes()) / (1 << 20);
    state.counters["calls"] = window.canvas().count().calls;
    state.counters["quads"] = window.canvas().count().quads;
}
// 234 figures are 18 teams of 13.
BENCHMARK(Figures)->Arg(234)->Unit(benchmark::kMillisecond);

}
