#pragma once

#include "game/game.h"

namespace vq
{

// Speaks to the player with the game's own boxes, toasts and mask.
std::unique_ptr<Prompts> makeScreenPrompts(Game& game);

}
