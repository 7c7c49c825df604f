/*
 * Lowers each code point by itself through ICU and puts U+FFFD for malformed UTF-8, so the result
 * may differ in length from the input.
 */
#include "core/letters.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace vq
{

std::string lowered(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        UChar32 letter = 0;
        U8_NEXT_OR_FFFD(text.data(), at, text.size(), letter);
        char bytes[U8_MAX_LENGTH];
        std::size_t length = 0;
        U8_APPEND_UNSAFE(bytes, length, u_tolower(letter));
        result.append(bytes, length);
    }
    return result;
}

}
