#include "core/record.h"
#include "core/table.h"

#include <cctype>

namespace vq
{

void record::wrong(const Place& place, std::string_view expected, const Value& found)
{
    const std::string path = place.text();
    throw DataError(fmt::format("{}{}{}, not {}", path, path.empty() ? "" : ": ", expected, found.type_name()));
}

void record::missing(const Place& place, std::string_view field)
{
    throw DataError(fmt::format("{}: is missing", Place{&place, field}.text()));
}

std::size_t record::readWord(const Value& value, const char* const* words, std::size_t count, const Place& place)
{
    if (!value.is_string())
        wrong(place, "text", value);
    const auto& text = value.get_ref<const std::string&>();
    const auto found = std::find(words, words + count, text);
    if (found == words + count)
        throw DataError(
            fmt::format("{}: one of {}, not \"{}\"", place.text(), fmt::join(words, words + count, ", "), text));
    return static_cast<std::size_t>(found - words);
}

bool naturalLess(std::string_view a, std::string_view b)
{
    auto digit = [](char c) { return std::isdigit(static_cast<unsigned char>(c)) != 0; };
    std::size_t i = 0, j = 0;
    while (i < a.size() && j < b.size()) {
        if (!digit(a[i]) || !digit(b[j])) {
            if (a[i] != b[j])
                return a[i] < b[j];
            ++i, ++j;
            continue;
        }
        auto number = [&](std::string_view text, std::size_t& at) {
            while (at < text.size() && text[at] == '0')
                ++at;
            const std::size_t start = at;
            while (at < text.size() && digit(text[at]))
                ++at;
            return text.substr(start, at - start);
        };
        const std::string_view x = number(a, i), y = number(b, j);
        if (x.size() != y.size())
            return x.size() < y.size();
        if (x != y)
            return x < y;
    }
    if (a.size() - i != b.size() - j)
        return a.size() - i < b.size() - j;
    return a < b;
}

}
