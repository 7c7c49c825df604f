#pragma once

#include "game/features.h"

namespace vq
{

void registerSetting(Features& features);

}
