/*
 * Times a server's world without a network: making all invented lords, catching up after a month,
 * and a battle of two. Each benchmark puts its work to the world as a question, which runs inside
 * an ordinary action with a `Call` of its own. Time stands still there unless the benchmark moves
 * it.
 */
#include "core/days.h"
#include "places.h"
#include "server/engine/world.h"
#include "server/features/battle/formations.h"
#include "server/features/features.h"
#include "server/features/invented_lords/lords.h"

#include <benchmark/benchmark.h>

// What the lords cost whom nobody plays.

namespace vq::server
{

namespace
{

// A world with one account and a clock that is set by hand. The members are declared in the order
// in which they need each other: packs, tables, world.
class Place
{
public:
    Place()
    {
        packs_.open(inSource("content"));
        Actions actions = allFeatures();
        // Has to come before the actions are moved into the world.
        fightOut = autoFightOf(actions);
        actions.on("ask", [this](Call& call) { question_(call); });
        // The world reads `time` through this pointer, so a change counts at once, and a `Place`
        // must stay where it was made.
        world_.emplace(std::filesystem::path(), tables_, std::move(actions), [this] { return double(time); });
        token_ = world_->accounts().newToken(world_->accounts().create("ann", "secret"));
    }

    void ask(std::function<void(Call&)> question)
    {
        question_ = std::move(question);
        // A new number for each call, from 1 up, so that no two calls carry the same one.
        world_->act("ask", {{"access_token", token_}, {"act_unique_version", std::to_string(++calls_)}});
    }

    std::int64_t time = 1'800'000'000;
    AutoFight fightOut;

private:
    Packs packs_;
    Tables tables_{packs_};
    std::optional<World> world_;
    std::function<void(Call&)> question_;
    std::string token_;
    int calls_ = 0;
};

// Raises the army as that lord, not as the account that asks.
BattleSide armyOfLord(Call& call, const std::string& lord)
{
    return call.as(lord, [](Call& his) { return armyOf(his, FormationProxyType::PRESET, 1, SoldierRule::full); });
}

}

// Heroes, gear and castles of all who live here.
static void LordsMakeAll(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        Place place;
        // An empty question, so that what a first call costs stays out of the time.
        place.ask([](Call&) {});
        state.ResumeTiming();
        place.ask([](Call& call) {
            for (const std::string& lord : inventedLords())
                call.as(lord, makeWhole);
        });
    }
}
BENCHMARK(LordsMakeAll)->Unit(benchmark::kMillisecond);

// What somebody waits for who has been away for a month: they have risen, and live a day of a pastime.
static void LordsMonthAway(benchmark::State& state)
{
    const Pastime counting{.name = "counting", .timesADay = 4, .turn = [](Call& call, Dice& dice) {
                               call.shared<Heroes>().had.set(call.uid(), {.lv = int(dice.roll(9))});
                           }};
    for (auto _ : state) {
        state.PauseTiming();
        Place place;
        // Catches up once at the starting time, so that the timed call has the thirty days in
        // between to make up for.
        place.ask([&](Call& call) { catchUp(call, counting); });
        place.time += 30 * secondsADay;
        state.ResumeTiming();
        place.ask([&](Call& call) { catchUp(call, counting); });
    }
}
BENCHMARK(LordsMonthAway)->Unit(benchmark::kMillisecond);

// Two of them, from their records to the winner.
static void LordsBattle(benchmark::State& state)
{
    Place place;
    place.time += 30 * secondsADay;
    // Raises both armies once before the timing, so that the loop finds the lords already used.
    place.ask([](Call& call) { armyOfLord(call, "120_1"), armyOfLord(call, "121_1"); });
    for (auto _ : state)
        place.ask([&](Call& call) {
            benchmark::DoNotOptimize(place.fightOut(
                call, startOf(BattleType::pvpArena, armyOfLord(call, "120_1"), armyOfLord(call, "121_1"), 1)));
        });
}
BENCHMARK(LordsBattle)->Unit(benchmark::kMillisecond);

}
