#pragma once

#include <string>
#include <string_view>

namespace vq
{

// A text in small letters, whatever its script, for comparing what somebody typed.
std::string lowered(std::string_view text);

}
