#pragma once

#include "game/features.h"

namespace vq
{

void registerLogin(Features& features);

}
