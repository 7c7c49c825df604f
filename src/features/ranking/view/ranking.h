#pragma once

#include "game/features.h"

namespace vq
{

// Who is ahead in this realm and in all of them.
void registerRankings(Features& features);

}
