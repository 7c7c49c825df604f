#pragma once

#include "scene/node.h"

namespace vq
{

// Fills a group with stars side by side, or in a tall one from the top down, of which so many are lit. `places` is how
// many there are at least; from the sixth on they begin again in blue.
void showStars(Node& group, int lit, int places = 0);

}
