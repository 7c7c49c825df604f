#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What can be said and done about a text without a font. Places in it are bytes of valid UTF-8.

namespace vq
{

// So many bytes of a text are shown. Nobody reads on, and what a broken server sends may be endless.
inline constexpr std::size_t longestText = 20000;

// The text as it can be shown: bytes that are no UTF-8 become replacement signs, control characters blanks or nothing.
// Line feeds stay, and of a letter's accents the first few.
std::string shownText(std::string_view text);

// What a player wrote, his name or a message, on its way into another text, or to where the key of a text would do. It
// is shown as it stands: no markup in it is obeyed, it is never taken for a key, and the order of its letters doesn't
// turn around what stands beside it.
std::string plainText(std::string_view text);

// Whether a character can put a text out of the order in which it is written, as Arabic letters do.
bool turnsText(char32_t character);

// What a player takes for one character may be many: a letter with its accents, a flag, a family of emoji. These give
// the place after and before the one at `byte`, for carets and for deleting.
std::size_t characterAfter(std::string_view text, std::size_t byte);
std::size_t characterBefore(std::string_view text, std::size_t byte);

// The places where a new line may begin, the end of the text last. Thai, Chinese and Japanese need no blanks for it. A
// word of one letter goes with the next one, as Polish, Czech and Russian want it and nobody else minds.
std::vector<std::uint32_t> lineBreaks(std::string_view text);

// From now on no line begins inside one of these names, which a language without blanks would take for several words.
void keepWhole(std::vector<std::string> names);
}
