#include "core/parsing.h"

#include "core/errors.h"
#include "core/utf8.h"

#include <unicode/utf16.h>

#include <charconv>
#include <cmath>

namespace vq
{

namespace
{

// Counts by itself: a parser that calls back walks each list again for every item in it, which takes minutes for a long
// one.
void needHonestDepth(std::string_view text)
{
    constexpr int deepest = 32;
    int depth = 0;
    bool inText = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '"')
            inText = !inText;
        else if (inText)
            i += c == '\\';
        else if (c == '[' || c == '{')
            ++depth;
        else if (c == ']' || c == '}')
            --depth;
        if (depth > deepest)
            throw DataError("JSON is nested too deep");
    }
}

// What is written as "\u00e9" there; 0 where nothing is.
std::uint32_t escapedAt(std::string_view text, std::size_t at)
{
    constexpr std::size_t length = 6;
    std::uint32_t unit = 0;
    if (at + length > text.size() || text.substr(at, 2) != "\\u")
        return 0;
    const char* const end = text.data() + at + length;
    return std::from_chars(end - 4, end, unit, 16).ptr == end ? unit : 0;
}

// Some cut a text amid an emoji. What is left of that, a few of its bytes or one of its two "\u", is no character, and
// becomes a replacement sign.
std::string withWholeCharacters(std::string_view text)
{
    std::string whole;
    whole.reserve(text.size());
    eachCharacter(text, [&](char32_t character) { addCharacter(whole, character); });
    for (std::size_t at = 0; (at = whole.find('\\', at)) != whole.npos;) {
        constexpr std::string_view sign = "\\ufffd";
        const std::uint32_t unit = escapedAt(whole, at);
        if (!U16_IS_SURROGATE(unit))
            at += 2;
        else if (U16_IS_LEAD(unit) && U16_IS_TRAIL(escapedAt(whole, at + sign.size())))
            at += 2 * sign.size();
        else
            whole.replace(at, sign.size(), sign), at += sign.size();
    }
    return whole;
}

}

Value parseOutside(std::string_view text)
{
    needHonestDepth(text);
    constexpr bool mayThrow = false;
    Value value = Value::parse(text, nullptr, mayThrow);
    if (value.is_discarded())
        value = Value::parse(withWholeCharacters(text), nullptr, mayThrow);
    if (value.is_discarded())
        throw DataError("text that is no JSON");
    return value;
}

Value parsePacked(std::string_view text)
{
    needHonestDepth(text);
    return Value::parse(text);
}

std::optional<double> numberIn(std::string_view text)
{
    double number = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool isOne = fault == std::errc() && end == text.data() + text.size() && std::isfinite(number);
    return isOne ? std::optional(number) : std::nullopt;
}

}
