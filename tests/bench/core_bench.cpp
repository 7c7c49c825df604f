/*
 * Measures two basic costs: a write to an observable value with ten handlers, and a frame's update
 * of a thousand timers.
 */
#include "core/observable.h"
#include "core/timers.h"

#include <benchmark/benchmark.h>

namespace vq
{

// One write that so many handlers hear.
static void ObservableWrite(benchmark::State& state)
{
    Observable<int> gold;
    Owner view;
    int seen = 0;
    for (int i = 0; i < state.range(0); ++i)
        gold.bind(view, [&seen](int value) { seen += value; });
    for (auto _ : state) {
        gold = 1;
        benchmark::DoNotOptimize(seen);
    }
}
BENCHMARK(ObservableWrite)->Arg(10);

// One frame with so many running timers, each of which ticks once a second.
static void TimersFrame(benchmark::State& state)
{
    constexpr double frame = 1 / 60.0;
    Clock clock(1000);
    Timers timers(clock);
    Owner city;
    int ticks = 0;
    for (int i = 0; i < state.range(0); ++i) {
        timers.start(city, "timer" + std::to_string(i), Timers::forever, 1, [&ticks](const TimerEvent&) { ++ticks; });
        // Spreads the starts over one second. With 1000 timers each starts a millisecond after the
        // last, so about 1000 / 60 = 17 tick in a frame instead of all in the same one.
        clock.advance(1.0 / static_cast<double>(state.range(0)));
    }
    for (auto _ : state) {
        clock.advance(frame);
        timers.update();
    }
    // Shown as ticks per frame.
    state.counters["ticks"] = benchmark::Counter(ticks, benchmark::Counter::kAvgIterations);
}
BENCHMARK(TimersFrame)->Arg(1000);

}
