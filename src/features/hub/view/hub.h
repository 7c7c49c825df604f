#pragma once

#include "game/features.h"

namespace vq
{

void registerHub(Features& features);

}
