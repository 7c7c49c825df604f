#pragma once

#include "game/game.h"

namespace vq
{

// Runs when no popup of SceneManager::openSeq is open or waits for its turn: at once, or after the last of them.
void afterPopups(Game& game, Owner& owner, std::function<void()> step);

}
