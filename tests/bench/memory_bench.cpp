#include "tour/visit.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace vq
{
namespace
{

double heapMB()
{
    return static_cast<double>(mallinfo2().uordblks) / (1 << 20);
}

// Goes wherever a tap on the main screen or a hint can lead, and back to the city each time.
void goRound(Visit& visit)
{
    const auto scene = [&] { return visit.game().scenes.getScene()->getSceneId(); };
    for (const auto& [name, route] : visit.device().tables.get<Route>()) {
        if (!route.to.empty() || !visit.game().routes.leadsAnywhere(name))
            continue;
        visit.game().routes.goTo(name);
        visit.wait(0.6);
        visit.waitFor("a scene", [&] { return scene() != "TransitionScene"; });
        if (scene() != User::cityScene) {
            visit.wait(2);
            visit.game().user.enterCityScene();
            visit.waitFor("the city", [&] { return scene() == User::cityScene; });
        }
        visit.views().closeAll();
        visit.wait(0.1);
    }
}

// Two hours of play, in rounds through everything. The most that the program, and the server in it, have held at the
// end of a round is told for each hour: it must not grow.
void TwoHours(benchmark::State& state)
{
    constexpr double hour = 3600;
    Visit visit("lord60");
    visit.device().pictures->leaveUnseen(); // they have a limit of their own
    const double start = visit.device().clock.now();
    goRound(visit);
    std::array<double, 2> most{};
    for (auto _ : state)
        for (double now = 0; now < 2 * hour; now = visit.device().clock.now() - start) {
            goRound(visit);
            double& heap = most[now < hour ? 0 : 1];
            heap = std::max(heap, heapMB());
        }
    state.counters["first_hour_MB"] = most[0];
    state.counters["second_hour_MB"] = most[1];
}
BENCHMARK(TwoHours)->Unit(benchmark::kSecond)->Iterations(1);

}
}
