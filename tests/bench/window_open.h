#pragma once

#include "bench/draw_frame.h"
#include "tour/visit.h"

#include <benchmark/benchmark.h>

namespace vq
{

// A window, from the call that opens it to its first finished frame. The first time its pictures have yet to be loaded.
enum class Opening { first, again };
inline void measureOpening(benchmark::State& state, Visit& visit, FunctionRef<void()> open,
                           Opening opening = Opening::again)
{
    for (auto _ : state) {
        open();
        visit.game().update(1 / 60.0);
        drawFrame(*visit.device().window, visit.game().stage);
        state.PauseTiming();
        visit.views().closeAll();
        visit.wait(0.1);
        if (opening == Opening::first)
            visit.device().pictures->releaseUnused();
        state.ResumeTiming();
    }
}

}
