#pragma once

#include "game/features.h"

namespace vq
{

// The screens that every part of the game uses: the picture between two scenes, the rules of something.
void registerCommonViews(Features& features);

}
