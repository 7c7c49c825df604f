#pragma once

#include "game/game.h"

namespace vq
{

// Seconds until the server is asked again where its last answer held nothing new: an end that had passed already.
inline constexpr double aWhile = 15;

// Calls once at a moment of the server's clock, or at once when that has passed. Whatever has waited with this owner is
// forgotten, and without a moment (0) nothing else happens.
void callAt(Game& game, Owner& waiting, double moment, std::function<void()> step);

}
