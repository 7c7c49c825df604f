#pragma once

#include "game/features.h"

namespace vq
{

// The dialogs of the town's people, the window of a gift, and the gifts' panel on the overlay.
void registerHubWindows(Features& features);

}
