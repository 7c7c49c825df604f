#pragma once

#include "game/features.h"

namespace vq
{

void registerMail(Features& features);

}
