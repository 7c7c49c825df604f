#pragma once

#include "game/features.h"

namespace vq
{

// For developers: where updates come from.
void registerSelectServer(Features& features);

}
