#include "bench/game_screen.h"
#include "home/view/home.h"

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <new>

namespace
{
std::size_t allocations = 0;
}

// The compiler takes our own pair for a mismatch once it has inlined one half.
#pragma GCC diagnostic ignored "-Wmismatched-new-delete"

// Every use of the heap is counted, so that a frame can show that it makes none.
void* operator new(std::size_t size)
{
    ++allocations;
    if (void* memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept
{
    std::free(memory);
}

namespace vq
{

// One frame of the city while nobody touches it.
static void CityFrame(benchmark::State& state)
{
    GameScreen screen;
    registerHome(screen.features);
    screen.game.scenes.replaceScene(screen.features.scenes.at("CityScene").make(screen.game, {}));
    for (int i = 0; i < 120; ++i)
        screen.frame();
    const std::size_t before = allocations;
    for (auto _ : state)
        screen.frame();
    state.counters["allocations"] = static_cast<double>(allocations - before) / static_cast<double>(state.iterations());
    state.counters["pictures_MB"] = static_cast<double>(screen.device.pictures->bytes()) / (1 << 20);
}
BENCHMARK(CityFrame)->Unit(benchmark::kMillisecond);

}
