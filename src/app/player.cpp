#include "app/player.h"

namespace vq
{

Player::Player(Device& device) : device_(device), game_(std::make_unique<Game>(device))
{
    if (device_.window)
        device_.window->inFront.bind(watching_, [this](bool front) {
            if (!front)
                game_->enterBackground();
            returns_ = front;
        });
    game_->start();
}

Player::~Player() = default;

bool Player::frame(double seconds)
{
    // The frame after a window was built may be a long one. So that the window isn't seen in the middle of its opening,
    // no frame moves anything on by more than this.
    constexpr double longestMove = 0.1;
    const bool goesOn = step(seconds, longestMove);
    // Until a scene can be seen, the last one stays on the screen.
    const BaseScene* const scene = game_->scenes.getScene();
    if (device_.window && (!scene || scene->visible()))
        device_.window->show(game_->stage);
    return goesOn;
}

bool Player::step(double seconds, double longest)
{
    // A machine doesn't tell that it has slept: so long a frame counts as an absence.
    if (seconds > longestFrame && !game_->timers.isPaused()) {
        game_->enterBackground();
        returns_ = true;
    }
    // A phone stands still while the player is away. Only the frame after his return knows how long that was.
    const bool returns = std::exchange(returns_, false);
    if (device_.window && !device_.window->handleInput(game_->stage))
        return false;
    device_.update(seconds);
    if (returns)
        game_->enterForeground();
    // A film, a fight or a step of the guide goes on where he left it. Only what follows the clock has moved on.
    game_->update(returns ? 0 : std::min(seconds, longest));
    if (game_->over()) {
        if (!game_->whyOver().empty())
            why_ = game_->whyOver();
        game_.reset();
        device_.reload();
        game_ = std::make_unique<Game>(device_);
        game_->start();
        tellWhy();
    }
    return !device_.quitting();
}

// A greeting goes by itself. All else stays until he has read it, also when an update starts the game anew meanwhile.
void Player::tellWhy()
{
    if (why_ == "err_away")
        game_->prompts->showMsg(std::exchange(why_, {}));
    else if (!why_.empty())
        game_->prompts->tell(why_, [this] { why_.clear(); });
}

}
