#pragma once

#include "game/features.h"

namespace vq
{

// The ways to become stronger, by themes, each with a button that leads there.
void registerGameHelp(Features& features);

}
