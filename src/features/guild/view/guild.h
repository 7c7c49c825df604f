#pragma once

#include "game/features.h"

namespace vq
{

void registerGuild(Features& features);

}
