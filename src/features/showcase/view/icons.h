#pragma once

#include "game/features.h"

namespace vq
{

// Icons of all kinds in their sizes and states, and the tips beside them, for the tour.
void registerIconShowcase(Features& features);

}
