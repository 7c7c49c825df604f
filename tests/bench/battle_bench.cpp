#include "core/table_files.h"
#include "places.h"
#include "sim/battle.h"

#include <benchmark/benchmark.h>

#include <thread>

namespace vq::sim
{

static const BattleTables& shippedTables()
{
    static const BattleTables tables(tablesIn(inSource("content/tables")));
    return tables;
}

// Nine full teams a camp, of all heroes and soldiers in turn, too tough to fall before the time is up.
static Value fullBattle()
{
    const Value tough{{"hp", 1e9}};
    Value start{{"seed", 7}};
    for (int place = 1; place <= 9; ++place)
        for (int camp : {1, 2})
            start["campList"][std::to_string(camp)].push_back(
                {{"team_pos", place},
                 {"hero_pos", place % 3},
                 {"heroid", fmt::format("H{}", place * 2 + camp)},
                 {"property", tough},
                 {"soldier", {{"id", fmt::format("S{}", place % 5 + 1)}, {"num", 12}, {"property", tough}}}});
    return start;
}

static int fight(const Value& start)
{
    Battle battle(shippedTables(), readStartData(start));
    while (!battle.state().over)
        battle.mainLoop();
    benchmark::DoNotOptimize(writeStatistics(battle.state().statistics));
    return battle.state().frameIndex;
}

// The whole 180 s on one core.
static void BattleFull(benchmark::State& state)
{
    const Value start = fullBattle();
    for (auto _ : state)
        if (fight(start) != 5448)
            state.SkipWithError("the battle didn't last the whole time");
}
BENCHMARK(BattleFull)->Unit(benchmark::kMillisecond);

// The same on all cores at once, as a server would: items are battles.
static void BattleMany(benchmark::State& state)
{
    constexpr int each = 50;
    const Value start = fullBattle();
    const unsigned cores = std::thread::hardware_concurrency();
    for (auto _ : state) {
        std::vector<std::jthread> threads;
        for (unsigned i = 0; i < cores; ++i)
            threads.emplace_back([&] {
                for (int battle = 0; battle < each; ++battle)
                    fight(start);
            });
    }
    state.SetItemsProcessed(state.iterations() * each * cores);
}
BENCHMARK(BattleMany)->Unit(benchmark::kMillisecond)->UseRealTime();

}
