#pragma once

#include "game/base_scene.h"
#include "game/features.h"

namespace vq
{

// Puts the overlay over a scene, below its views: city, hub or island, each with what belongs there. It goes with the
// scene. Others may add nodes of their own to it.
Node& addOverlay(BaseScene& scene);

void registerOverlay(Features& features);

}
