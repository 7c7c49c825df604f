/*
 * Splits at the last underscore: "SK1_3" gives "SK1" and 3, while "SK1_3x" stays whole, since the
 * digits must reach the end.
 */
#include "core/levels.h"

namespace vq
{

record::NameAndLevel record::splitLevel(std::string_view id)
{
    const std::size_t line = id.rfind('_');
    if (line == id.npos)
        return {id, {}};
    int level = 0;
    const char* const end = id.data() + id.size();
    const auto [stop, fault] = std::from_chars(id.data() + line + 1, end, level);
    if (fault != std::errc() || stop != end)
        return {id, {}};
    return {id.substr(0, line), level};
}

}
