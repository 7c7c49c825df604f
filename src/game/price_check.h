#pragma once

#include <string>

namespace vq
{

// Both sides work out each price by the same rules. Where a reply's `money` tells of another price than the rule has
// taken, the reply counts and no player notices. Only a visit (tour/visit.h) sets this, to hear of such a fault.
inline void (*onOtherPrice)(const std::string& fault) = nullptr;

}
