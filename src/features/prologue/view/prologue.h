#pragma once

#include "game/features.h"

namespace vq
{

// Lets the sign-in's scene play the opening to a new account, before the session goes on with it.
void listenForOpening(BaseScene& scene);

void registerPrologue(Features& features);

}
