#pragma once

#include "core/value.h"

#include <optional>

// What comes from elsewhere, and may be anything. JSON that is nested deeper than anything honest is refused: copying
// such a value would use up the stack.

namespace vq
{

// From the network. Throws DataError when it isn't JSON at all. A character cut in half becomes a replacement sign.
Value parseOutside(std::string_view text);
// A file of the packs, which an update may have brought. The parser's own error goes through, as it tells the place.
Value parsePacked(std::string_view text);

// The number that a text is as a whole, if it is one. "nan" and "inf" are none.
std::optional<double> numberIn(std::string_view text);

}
