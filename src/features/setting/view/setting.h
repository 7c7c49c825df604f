#pragma once

#include "game/features.h"

namespace vq
{

void registerSetting(Features& features);

// A game speaks one language from its start, so another one needs a new game.
void restartIn(Game& game, const std::string& language);

}
