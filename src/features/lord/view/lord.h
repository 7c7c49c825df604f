#pragma once

#include "game/features.h"

namespace vq
{

// The player's lord: his gear, skills, titles and name, and what others see of him.
void registerLord(Features& features);

}
