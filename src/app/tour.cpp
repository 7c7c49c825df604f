#include "app/tour.h"

#include <thread>

namespace vq
{

namespace
{

constexpr double frame = 1 / 30.0;
constexpr auto patience = std::chrono::seconds(20);

// The server answers in its own time, the tour's frames pass in no time: it waits for him.
bool isBusy(Game& game)
{
    const BaseScene* scene = game.scenes.getScene();
    return game.network.waiting() > 0 || game.loading.held() || (scene && scene->getSceneId() == "TransitionScene");
}

void settle(Player& player, double seconds)
{
    const auto giveUp = std::chrono::steady_clock::now() + patience;
    for (double passed = 0; passed < seconds;) {
        player.frame(frame);
        if (isBusy(player.game()) && std::chrono::steady_clock::now() < giveUp)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        else
            passed += frame;
    }
}

}

int takeTour(Device& device, const std::filesystem::path& folder, const std::string& only)
{
    std::filesystem::create_directories(folder);
    Player player(device);
    int screens = 0;
    for (const Features::Stop& stop : device.features.tour) {
        if (!only.empty() && stop.name.find(only) == std::string::npos)
            continue;
        guard("stop of the tour", [&] { stop.show(player.game()); });
        settle(player, stop.settle);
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
