#pragma once

#include "game/features.h"

namespace vq
{

void registerSelectServer(Features& features);

}
