#pragma once

#include "game/features.h"

namespace vq
{

// The window that leads the player to another world.
void registerChangeServer(Features& features);

}
