#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// What so many battles have turned up besides their drops: a surprise box, or false, as the campaign's replies tell it.
Value surpriseAfter(Call& call, int battles);

}
