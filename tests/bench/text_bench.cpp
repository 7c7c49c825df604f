/*
 * Times the work on labels: laying out a long wrapped text, setting a short one that changes each
 * time, and drawing many that don't change. The first two need fonts but no window or stage.
 */
#include "draw_frame.h"
#include "scene/text/label.h"

#include <benchmark/benchmark.h>

namespace vq
{

// Shaping a paragraph of 300 letters and wrapping it into lines.
static void LabelLayout(benchmark::State& state)
{
    Fonts fonts;
    std::string words;
    while (words.size() < 300)
        words += "Long ago the old king gave his castle to whoever would win it back from the dragon. ";
    // The sentence has 84 letters with its spaces, so four of them make 336, which are cut to 300
    // here.
    words.resize(300);
    Label label;
    label.wrap(400);
    for (auto _ : state) {
        // Another first letter each round, so the label never gets the text that it already has.
        words[0] = words[0] == 'L' ? 'T' : 'L';
        label.text(words);
        // Asks for the size, which depends on the wrapped lines, and keeps the compiler from
        // dropping it.
        benchmark::DoNotOptimize(label.size());
    }
}
BENCHMARK(LabelLayout)->Unit(benchmark::kMicrosecond);

// A countdown's new text.
static void LabelCountdown(benchmark::State& state)
{
    Fonts fonts;
    Label label;
    // A hundred hours in seconds; the first text is 99:59:59.
    int left = 360000;
    for (auto _ : state) {
        --left;
        label.text(fmt::format("{:02}:{:02}:{:02}", left / 3600, left / 60 % 60, left % 60));
    }
}
BENCHMARK(LabelCountdown)->Unit(benchmark::kMicrosecond);

// One still frame of so many labels, without filling pixels.
static void LabelsDraw(benchmark::State& state)
{
    Window window({.hidden = true});
    Fonts fonts;
    Stage stage(window.size());
    // Ten to a row: number 123 stands at 336, 144.
    for (int i = 0; i < state.range(0); ++i)
        stage.root()
            .add<Label>(fmt::format("Archer {}", i), 16)
            .pos(static_cast<float>(i % 10 * 96 + 48), static_cast<float>(i / 10 * 12));
    for (auto _ : state)
        drawFrame(window, stage);
    state.counters["calls"] = window.canvas().count().calls;
}
BENCHMARK(LabelsDraw)->Arg(500)->Unit(benchmark::kMillisecond);

}
