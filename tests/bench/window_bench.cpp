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

constexpr double frame = 16;
double takingIn = 0; // milliseconds that the driver has worked on new textures

// Stands before a function of the driver's and counts its time. Here the driver clears and copies a texture's memory
// itself, which is the chip's work as much as filling pixels is.
template <auto& function>
class Timed;
template <class... Args, void (*&function)(Args...)>
class Timed<function>
{
public:
    Timed() { driver = std::exchange(function, &call); }
    ~Timed() { function = driver; }

private:
    static void call(Args... args)
    {
        const double began = worked();
        driver(args...);
        takingIn += worked() - began;
    }
    static inline void (*driver)(Args...) = nullptr;
};

struct OpeningTime {
    double time = 0;     // without what the driver did for new textures
    double textures = 0; // and that
};

// The longest of the frames that follow a call until a window stands there, from the call until all that is to be seen
// is handed to the driver; nothing when it leads elsewhere. What an answer of the server brings opens with that.
std::optional<OpeningTime> timeOpening(Visit& visit, FunctionRef<void()> open)
{
    const BaseScene* const scene = visit.game().scenes.getScene();
    const BaseView* const before = visit.views().top();
    OpeningTime longest;
    double began = worked();
    takingIn = 0;
    open();
    for (int frames = 0; frames < 60 && visit.game().scenes.getScene() == scene; ++frames) {
        visit.game().update(1 / 60.0);
        double handedOver = 0;
        drawFrame(*visit.device().window, visit.game().stage, [&] { handedOver = worked() - takingIn; });
        if (const double time = handedOver - began; time > longest.time)
            longest = {time, takingIn};
        if (visit.views().top() != before)
            return longest;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        began = worked();
        takingIn = 0;
        visit.device().update(1 / 60.0);
    }
    return {};
}

// Every window of the city that a tap on the main screen or a hint leads to, opened once. The slowest are named, with
// their milliseconds; with `first` their pictures have still to be loaded. Late is who takes more than a frame.
void EveryWindow(benchmark::State& state)
{
    const bool first = state.range(0) == 1;
    Visit visit("lord60");
    visit.wait(5);
    const Timed<epoxy_glTexStorage2D> creating;
    const Timed<epoxy_glTexSubImage2D> writing;
    std::vector<std::pair<double, std::string>> times;
    int lateWithTextures = 0;
    for (auto _ : state)
        for (const auto& [name, route] : visit.device().tables.get<Route>()) {
            if (!route.to.empty() || !visit.game().routes.leadsAnywhere(name))
                continue;
            if (first)
                visit.device().pictures->releaseUnused();
            if (const auto opening = timeOpening(visit, [&] { visit.game().routes.goTo(name); })) {
                times.emplace_back(opening->time, name);
                lateWithTextures += opening->time + opening->textures > frame;
            }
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
    state.counters["late"] =
        static_cast<double>(std::ranges::count_if(times, [](const auto& each) { return each.first > frame; }));
    state.counters["late_with_textures"] = lateWithTextures;
}
BENCHMARK(EveryWindow)->ArgName("first")->Arg(0)->Arg(1)->Unit(benchmark::kSecond)->Iterations(1);

}
}
