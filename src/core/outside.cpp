#include "core/outside.h"

#include "core/errors.h"

namespace vq
{

// Counts the depth by itself: a parser that calls back walks each list again for every item in it, which takes minutes
// for a long one.
Value parseOutside(std::string_view text)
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
    try {
        return Value::parse(text);
    } catch (const Value::exception&) {
        throw DataError("text that is no JSON");
    }
}

}
