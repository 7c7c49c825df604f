#pragma once

#include "game/features.h"

namespace vq
{

// The guides that lead a beginner by the hand.
void registerGuide(Features& features);

}
