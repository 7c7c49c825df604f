#pragma once

#include "game/features.h"

namespace vq
{

// Everything the game can do: each feature adds its managers, scenes, screens and stops of the tour.
Features allFeatures();

}
