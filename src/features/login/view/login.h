#pragma once

#include "game/features.h"

namespace vq
{

// The sign-in screen.
void registerLogin(Features& features);

}
