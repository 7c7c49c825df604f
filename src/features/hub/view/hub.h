#pragma once

#include "game/features.h"

namespace vq
{

// Camelot, where lords meet, with its people, its portals and the king's gifts.
void registerHub(Features& features);

}
