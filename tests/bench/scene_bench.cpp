#include "scene/sprite.h"
#include "scene/window.h"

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
    const std::vector<std::uint8_t> white(4 * 4 * 4, 255);
    const Picture picture{std::make_shared<Texture>(4, 4, white.data()), {}, {4, 4}, {0, 0, 4, 4}, {}};
    std::mt19937 random(1);
    for (int i = 0; i < state.range(0); ++i) {
        auto& sprite = stage.root().add<Sprite>(picture);
        const auto any = [&](int most) { return static_cast<float>(random() % static_cast<unsigned>(most)); };
        sprite.pos(any(960), any(640));
        sprite.run(forever(rotateBy(1 + any(10) / 10, 360)));
        sprite.run(forever(sequence(moveTo(2, {any(960), any(640)}), moveTo(2, {any(960), any(640)}))));
    }
    glEnable(GL_RASTERIZER_DISCARD);
    for (auto _ : state) {
        stage.step(1 / 60.0);
        window.canvas().start(window.size(), window.pixelWidth(), window.pixelHeight());
        stage.draw(window.canvas());
        window.canvas().finish();
        glFinish();
    }
    glDisable(GL_RASTERIZER_DISCARD);
    state.counters["calls"] = window.canvas().count().calls;
}
BENCHMARK(SceneSprites)->Arg(10000)->Unit(benchmark::kMillisecond);

}
