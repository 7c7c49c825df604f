#pragma once

#include "game/features.h"

namespace vq
{

void registerGameHelp(Features& features);

}
