#include "app/features.h"
#include "app/player.h"
#include "scene/gpu/memory.h"

#include <SDL.h>

#include <cstdio>
#include <thread>

namespace
{

// Seconds on a clock that nobody sets and that goes on while the machine sleeps.
double machineTime()
{
#ifdef CLOCK_BOOTTIME
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
#else
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
#endif
}

void play(const vq::Device::Options& options)
{
    const vq::Features features = vq::allFeatures();
    vq::Device device(options, features);
    vq::Player player(device);
    // Sixty frames a second are enough, also where no display sets the pace: more would only heat the device.
    constexpr double shortestFrame = 0.016;
    double last = machineTime(), passed = 0;
    while (player.frame(passed)) {
        std::this_thread::sleep_for(std::chrono::duration<double>(last + shortestFrame - machineTime()));
        const double now = machineTime();
        passed = now - std::exchange(last, now);
    }
}

}

// vorquill [--pack DIR]... [--folder DIR] [--server URL] [--size WxH]
int main(int count, char** words)
{
    using namespace vq;
    keepMemoryForPictures();
    Device::Options options;
    options.window.emplace();
    for (int i = 1; i < count; ++i) {
        const std::string name = words[i];
        auto value = [&] { return std::string(i + 1 < count ? words[++i] : ""); };
        if (name == "--pack") {
            options.packs.emplace_back(value());
        } else if (name == "--folder") {
            options.folder = value();
        } else if (name == "--server") {
            options.server = value();
        } else if (name == "--size") {
            std::sscanf(value().c_str(), "%dx%d", &options.window->width, &options.window->height);
        } else {
            fmt::print(stderr, "usage: vorquill [--pack DIR]... [--folder DIR] [--server URL] [--size WxH]\n");
            return 2;
        }
    }
    if (options.folder.empty()) {
        char* own = SDL_GetPrefPath("Vorquill", "Vorquill");
        options.folder = own ? own : "vorquill-data";
        SDL_free(own);
    }

    return guard("program", [&] { play(options); }) ? 0 : 1;
}
