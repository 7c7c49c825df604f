#pragma once

#include "game/features.h"

namespace vq
{

// Screens that show the small widgets in all their states, for the tour.
void registerWidgetShowcase(Features& features);

}
