#pragma once

#include "game/game.h"

namespace vq
{

// Calls once at a moment of the server's clock, in place of whatever waited under this name.
void callAt(Game& game, Owner& owner, const std::string& timer, double moment, std::function<void()> step);

}
