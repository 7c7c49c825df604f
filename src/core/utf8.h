#pragma once

#include <unicode/utf8.h>

#include <string>
#include <string_view>

namespace vq
{

// Adds one character to a text.
inline void addCharacter(std::string& text, char32_t character)
{
    char bytes[U8_MAX_LENGTH];
    std::size_t length = 0;
    U8_APPEND_UNSAFE(bytes, length, character);
    text.append(bytes, length);
}

// Calls with each character of a text. Bytes that are no UTF-8 come as replacement signs.
template <class Step>
void eachCharacter(std::string_view text, Step&& step)
{
    for (std::size_t at = 0; at < text.size();) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), at, text.size(), character);
        step(static_cast<char32_t>(character));
    }
}

}
