#pragma once

#include "game/features.h"

namespace vq
{

void registerGuide(Features& features);

}
