#pragma once

#include "game/game.h"

namespace vq
{

// Plays game after game on one device until the player quits.
class Player
{
public:
    explicit Player(Device& device);
    ~Player();

    // One frame. False when the program is to end.
    bool frame(double seconds);
    // The same without drawing it.
    bool step(double seconds);
    Game& game() { return *game_; }

private:
    Device& device_;
    std::unique_ptr<Game> game_;
    Owner watching_;
    bool returns_ = false; // the player has come back to the program
};

}
