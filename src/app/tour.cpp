#include "app/tour.h"

namespace vq
{

int takeTour(Device& device, const std::filesystem::path& folder, const std::string& only)
{
    constexpr double frame = 1 / 30.0;
    std::filesystem::create_directories(folder);
    Player player(device);
    int screens = 0;
    for (const Features::Stop& stop : device.features.tour) {
        if (!only.empty() && stop.name.find(only) == std::string::npos)
            continue;
        guard("stop of the tour", [&] { stop.show(player.game()); });
        for (double t = 0; t < stop.settle; t += frame)
            player.frame(frame);
        device.window->capture(folder / fmt::format("{:03}-{}.png", ++screens, stop.name));
    }
    const std::size_t pictures = device.pictures->missing().size();
    const std::size_t texts = device.language.missing().size();
    const std::size_t sounds = device.music.missing().size();
    const int errors = device.log.faults();
    fmt::print("{} screens, {} missing pictures, {} missing texts, {} missing sounds, {} errors\n", screens, pictures,
               texts, sounds, errors);
    return pictures + texts + sounds == 0 && errors == 0 ? 0 : 1;
}

}
