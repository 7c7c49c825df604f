#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Where a text may be cut. Places are bytes of valid UTF-8.

namespace vq
{

// The text as it can be shown: bytes that are no UTF-8 become replacement signs, control characters blanks or nothing.
// Line feeds stay.
std::string shownText(std::string_view text);

// What a player takes for one character may be many: a letter with its accents, a flag, a family of emoji. These give
// the place after and before the one at `byte`, for carets and for deleting.
std::size_t characterAfter(std::string_view text, std::size_t byte);
std::size_t characterBefore(std::string_view text, std::size_t byte);

// The places where a new line may begin, the end of the text last. Thai, Chinese and Japanese need no blanks for it.
std::vector<std::uint32_t> lineBreaks(std::string_view text);

}
