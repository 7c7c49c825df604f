#include "app/player.h"

namespace vq
{

Player::Player(Device& device) : device_(device), game_(std::make_unique<Game>(device))
{
    if (device_.window)
        device_.window->inFront.bind(
            watching_, [this](bool front) { front ? game_->enterForeground() : game_->enterBackground(); });
    game_->start();
}

Player::~Player() = default;

bool Player::frame(double seconds)
{
    if (device_.window && !device_.window->handleInput(game_->stage))
        return false;
    device_.update(seconds);
    game_->update(seconds);
    if (device_.window)
        device_.window->show(game_->stage);
    if (game_->over()) {
        game_.reset();
        game_ = std::make_unique<Game>(device_);
        game_->start();
    }
    return !device_.quitting();
}

}
