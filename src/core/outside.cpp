/*
 * Checks how deep a JSON text is nested before the parser sees it, and reads a number from a text
 * that holds nothing else.
 */
#include "core/outside.h"

#include "core/errors.h"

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
    // Depth 32 passes, the 33rd open bracket throws. Brackets in a string don't count, and a
    // backslash there skips the next character, so an escaped quote doesn't end the string.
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

}

Value parseOutside(std::string_view text)
{
    needHonestDepth(text);
    try {
        return Value::parse(text);
    } catch (const Value::exception&) {
        throw DataError("text that is no JSON");
    }
}

// Broken JSON leaves here as the parser's own exception, but too deep nesting as DataError.
Value parsePacked(std::string_view text)
{
    needHonestDepth(text);
    return Value::parse(text);
}

// Empty text, "12px" and "inf" give nothing.
std::optional<double> numberIn(std::string_view text)
{
    double number = 0;
    const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
    const bool isOne = fault == std::errc() && end == text.data() + text.size() && std::isfinite(number);
    return isOne ? std::optional(number) : std::nullopt;
}

}
