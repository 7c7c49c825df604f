#pragma once

#include <string>

namespace vq
{

// Both sides work out each price by the same rules. Where a reply's `money` tells of another price than the rule has
// taken, the reply counts and no player notices. A visit hears of it here; elsewhere nobody asks.
inline void (*onOtherPrice)(const std::string& fault) = nullptr;

}
