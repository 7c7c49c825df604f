#pragma once

#include "game/base_scene.h"

namespace vq
{

// Thanks a player who has come back with a new version, and shows him what he gets for it. Without a reward that is
// due it does nothing.
void thankForUpdate(BaseScene& scene);

}
