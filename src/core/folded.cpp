#include "core/folded.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace vq
{

std::string folded(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), at, text.size(), character);
        char bytes[U8_MAX_LENGTH];
        std::size_t length = 0;
        U8_APPEND_UNSAFE(bytes, length, u_foldCase(character, U_FOLD_CASE_DEFAULT));
        result.append(bytes, length);
    }
    return result;
}

bool speaksOf(std::string_view text, std::string_view words)
{
    return folded(text).find(folded(words)) != std::string::npos;
}

}
