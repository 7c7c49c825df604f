#pragma once

#include "scene/node.h"

namespace vq
{

// A scroll opens downwards: its part "sheet" comes into sight above the "lower_roller", and `open` follows at the end.
void unroll(Node& scroll, std::function<void()> open = {});

}
