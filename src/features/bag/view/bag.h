#pragma once

#include "game/features.h"

namespace vq
{

// The bag, the resolving of equipment, and the popup that shows what the player has got.
void registerBag(Features& features);

}
