#pragma once

#include "game/features.h"

namespace vq
{

// The guild: its home and all that its members do there, and the way into one.
void registerGuild(Features& features);

}
