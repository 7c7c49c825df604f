#pragma once

#include "game/features.h"

namespace vq
{

// What comes before the sign-in, and the large pack with its window.
void registerUpdate(Features& features);

}
