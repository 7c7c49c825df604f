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
    // The same without drawing it. What moves on the stage goes on by no more than `longest`.
    bool step(double seconds, double longest = longestFrame);
    Game& game() { return *game_; }

private:
    void tellWhy();

    static constexpr double longestFrame = 30; // seconds; after more the player has been away

    Device& device_;
    std::unique_ptr<Game> game_;
    Owner watching_;
    std::string why_;      // why the game has started anew; empty once he has read it
    bool returns_ = false; // the player has come back to the program
};

}
