#pragma once

#include "game/features.h"

namespace vq
{

// The scene User::storyScene, which is entered with the number of its stage.
void registerStoryScene(Features& features);

}
