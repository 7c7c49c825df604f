#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// Notes that the player has paid for so many diamonds, free ones not counted, and raises his SVIP level.
void countTopUp(Call& call, std::string_view product, std::int64_t diamonds);

}
