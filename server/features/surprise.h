#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// What has turned up for so much stamina, besides the drops: a surprise box, or false, as the campaign's replies tell
// it.
Value surpriseAfter(Call& call, int stamina);

}
