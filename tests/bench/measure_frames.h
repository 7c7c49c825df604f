/*
 * Steps a visit's game by a sixtieth of a second at a time and draws it, with `between`, the
 * update and the drawing timed together.
 */
#pragma once

#include "bench/allocations.h"
#include "bench/draw_frame.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>
#include <functional>

namespace vq
{

// What the player sees now, frame by frame; `between` goes before each of them.
inline void measureFrames(benchmark::State& state, Visit& visit, const std::function<void()>& between)
{
    Window& window = *visit.device().window;
    // Drawn before the counting and the timing begin, so what only a first frame needs stays out
    // of both.
    drawFrame(window, visit.game().stage);
    AllocatingFrames allocating;
    for (auto _ : state) {
        between();
        visit.game().update(1 / 60.0);
        drawFrame(window, visit.game().stage);
        allocating.next();
    }
    state.counters["allocating_frames"] = allocating.count();
    state.counters["pictures_MB"] = static_cast<double>(visit.device().pictures->bytes()) / (1 << 20);
    state.counters["calls"] = window.canvas().count().calls;
}

}
