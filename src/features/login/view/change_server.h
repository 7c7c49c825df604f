#pragma once

#include "game/features.h"

namespace vq
{

void registerChangeServer(Features& features);

}
