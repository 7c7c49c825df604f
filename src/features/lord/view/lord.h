#pragma once

#include "game/features.h"

namespace vq
{

void registerLord(Features& features);

}
