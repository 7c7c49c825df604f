#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// The player has paid for so many diamonds, which counts for this week's ranking.
void rankTopUp(Call& call, std::int64_t diamonds);

}
