/*
 * Times frames of three crowded stages in a hidden window: sprites under endless actions,
 * particles, and masks. Each stage is filled before its loop. The first two are stepped by a
 * sixtieth of a second before each drawing, while the masks stand still and only their drawing is
 * timed.
 */
#include "draw_frame.h"
#include "places.h"
#include "scene/clip.h"
#include "scene/particles.h"
#include "scene/shapes.h"
#include "scene/sprite.h"

#include <benchmark/benchmark.h>

#include <random>

namespace vq
{

// One whole frame of so many moving, turning sprites. A software driver would spend the frame on pixels, so none are
// filled.
static void SceneSprites(benchmark::State& state)
{
    Window window({.hidden = true});
    Stage stage(window.size());
    // Sixteen pixels of four bytes each, all 255: opaque white.
    const std::vector<std::uint8_t> white(4 * 4 * 4, 255);
    const Picture picture{std::make_shared<Texture>(4, 4, white.data()), {}, {4, 4}, {0, 0, 4, 4}, {}};
    // A fixed seed, so each run gets the same places and speeds.
    std::mt19937 random(1);
    for (int i = 0; i < state.range(0); ++i) {
        auto& sprite = stage.root().add<Sprite>(picture);
        // Whole numbers from 0 to `most` - 1.
        const auto any = [&](int most) { return static_cast<float>(random() % static_cast<unsigned>(most)); };
        sprite.pos(any(960), any(640));
        // The division is one of floats, so a full turn takes from 1 to 1.9 seconds and the
        // sprites don't turn in step.
        sprite.run(forever(rotateBy(1 + any(10) / 10, 360)));
        // From the second round on, a sprite goes to and fro between the same two points.
        sprite.run(forever(sequence(moveTo(2, {any(960), any(640)}), moveTo(2, {any(960), any(640)}))));
    }
    for (auto _ : state) {
        stage.step(1 / 60.0);
        drawFrame(window, stage);
    }
    state.counters["calls"] = window.canvas().count().calls;
}
BENCHMARK(SceneSprites)->Arg(10000)->Unit(benchmark::kMillisecond);

// The same for particles, which are no nodes.
static void SceneParticles(benchmark::State& state)
{
    Packs packs;
    packs.open(shippedPack());
    Workers workers(1);
    Window window({.hidden = true});
    Pictures pictures(packs, workers);
    Stage stage(window.size());
    // A life of a million seconds, so that none dies while frames are timed and their number stays
    // the same.
    ParticleKind kind{.life = {1e6f, 1e6f}, .speed = {1, 9}, .spin = {1, 90}};
    kind.burst = static_cast<int>(state.range(0));
    stage.root().add<Particles>(kind).pos(stage.centre());
    for (auto _ : state) {
        stage.step(1 / 60.0);
        drawFrame(window, stage);
    }
}
BENCHMARK(SceneParticles)->Arg(5000)->Unit(benchmark::kMillisecond);

// A list of round heads, each with a mask of its own.
static void SceneMasks(benchmark::State& state)
{
    Window window({.hidden = true});
    Stage stage(window.size());
    for (int i = 0; i < state.range(0); ++i) {
        auto& mask = stage.root().add<Mask>();
        // Ten to a row, 80 apart: number 13 stands at 280, 120.
        mask.pos(static_cast<float>(40 + 80 * (i % 10)), static_cast<float>(40 + 80 * (i / 10)));
        mask.add<Box>(Size{80, 80}, rgb(0xff0000));
        mask.shapes().add<Disc>(40, rgb(0));
    }
    for (auto _ : state)
        drawFrame(window, stage);
}
BENCHMARK(SceneMasks)->Arg(20)->Unit(benchmark::kMillisecond);

}
