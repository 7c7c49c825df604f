#include "bench/window_open.h"

#include <ctime>

namespace vq
{
namespace
{

// Milliseconds that this thread has worked.
double worked()
{
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

// The longest of the frames that follow a call until a window stands there, from the call until all that is to be seen
// is handed to the driver; nothing when it leads elsewhere. What an answer of the server brings opens with that.
std::optional<double> timeOpening(Visit& visit, FunctionRef<void()> open)
{
    const BaseScene* const scene = visit.game().scenes.getScene();
    const BaseView* const before = visit.views().top();
    double longest = 0, began = worked();
    open();
    for (int frames = 0; frames < 60 && visit.game().scenes.getScene() == scene; ++frames) {
        visit.game().update(1 / 60.0);
        double handedOver = 0;
        drawFrame(*visit.device().window, visit.game().stage, [&] { handedOver = worked(); });
        longest = std::max(longest, handedOver - began);
        if (visit.views().top() != before)
            return longest;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        began = worked();
        visit.device().update(1 / 60.0);
    }
    return {};
}

// Every window of the city that a tap on the main screen or a hint leads to, opened once. The slowest are named, with
// their milliseconds; with `first` their pictures have still to be loaded.
void EveryWindow(benchmark::State& state)
{
    const bool first = state.range(0) == 1;
    Visit visit("lord60");
    visit.wait(5);
    std::vector<std::pair<double, std::string>> times;
    for (auto _ : state)
        for (const auto& [name, route] : visit.device().tables.get<Route>()) {
            if (!route.to.empty() || !visit.game().routes.leadsAnywhere(name))
                continue;
            if (first)
                visit.device().pictures->releaseUnused();
            if (const auto time = timeOpening(visit, [&] { visit.game().routes.goTo(name); }))
                times.emplace_back(*time, name);
            visit.wait(0.2);
            if (visit.game().scenes.getScene()->getSceneId() != User::cityScene) {
                visit.wait(2);
                visit.game().user.enterCityScene();
                visit.waitFor("the city",
                              [&] { return visit.game().scenes.getScene()->getSceneId() == User::cityScene; });
            }
            visit.views().closeAll();
            visit.wait(0.1);
            drawFrame(*visit.device().window, visit.game().stage);
        }
    std::ranges::sort(times, std::greater());
    for (const auto& [time, name] : times | std::views::take(12))
        state.counters[name] = time;
    state.counters["windows"] = static_cast<double>(times.size());
}
BENCHMARK(EveryWindow)->ArgName("first")->Arg(0)->Arg(1)->Unit(benchmark::kSecond)->Iterations(1);

}
}
