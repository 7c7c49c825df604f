/*
 * Folds one character at a time with ICU's simple mapping, so "ß" doesn't match "ss", and searches
 * the folded text for the folded words.
 */
#include "core/folded.h"

#include "core/utf8.h"

#include <unicode/uchar.h>

namespace vq
{

std::string folded(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    eachCharacter(text, [&](char32_t character) {
        addCharacter(result, char32_t(u_foldCase(UChar32(character), U_FOLD_CASE_DEFAULT)));
    });
    return result;
}

bool speaksOf(std::string_view text, std::string_view words)
{
    return folded(text).find(folded(words)) != std::string::npos;
}

}
