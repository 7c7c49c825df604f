#pragma once

#include <string>
#include <string_view>

// Texts as a search compares them: capitals don't count, in any script.

namespace vq
{

std::string folded(std::string_view text);

// Whether these words stand anywhere in a text. No words always do.
bool speaksOf(std::string_view text, std::string_view words);

}
