#pragma once

#include "game/features.h"

namespace vq
{

// A screen with features that are open, locked and announced, with red dots on and off, and with the guide's arrows.
void registerUnlockShowcase(Features& features);

}
