#pragma once

#include "game/game.h"

namespace vq
{

// Runs when all is over that comes one after the other (SceneManager::openSeq): at once, or after the last popup.
void afterPopups(Game& game, Owner& owner, std::function<void()> step);

}
