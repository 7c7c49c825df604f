#pragma once

#include "core/value.h"

namespace vq
{

// JSON that came over the network. Throws DataError when it isn't any, or is nested deeper than anything honest:
// copying such a value would use up the stack.
Value parseOutside(std::string_view text);

}
