#pragma once

#include "game/features.h"

namespace vq
{

// Screens that show the lists, tabs and whatever else scrolls or is dragged, for the tour.
void registerListShowcase(Features& features);

}
