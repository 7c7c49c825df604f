#pragma once

#include "game/features.h"

namespace vq
{

void registerRankings(Features& features);

}
