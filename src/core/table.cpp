/*
 * Orders ids with their numbers read as numbers, and keeps the place of each id in that order.
 * TableIndex::fill sorts the rows, hands each to the caller and then records its place, which find
 * and at look up later. A place fits the caller's own list only if take appends exactly one entry
 * for each row.
 */
#include "core/table.h"

#include <cctype>

namespace vq
{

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
        // Without leading zeros the longer number is the greater one, so nothing is converted and
        // nothing can overflow: in "MQ_2" and "MQ_10", "2" is shorter than "10" and comes first.
        if (x.size() != y.size())
            return x.size() < y.size();
        if (x != y)
            return x < y;
    }
    if (a.size() - i != b.size() - j)
        return a.size() - i < b.size() - j;
    // Only leading zeros can differ here, as in "a01" and "a1"; comparing the texts keeps distinct
    // ids from counting as equal.
    return a < b;
}

void TableIndex::fill(const Value& rows, std::string_view name, Take take)
{
    if (!rows.is_object())
        throw DataError(fmt::format("table {}: a map from id to row is needed", name));
    std::vector<const Value::object_t::value_type*> inOrder;
    for (const auto& entry : rows.get_ref<const Value::object_t&>())
        inOrder.push_back(&entry);
    std::sort(inOrder.begin(), inOrder.end(), [](auto* a, auto* b) { return naturalLess(a->first, b->first); });
    for (const auto* entry : inOrder) {
        take(entry->first, entry->second, {nullptr, fmt::format("table {}, row {}", name, entry->first)});
        places_.emplace(entry->first, places_.size());
    }
}

std::optional<std::size_t> TableIndex::find(std::string_view id) const
{
    const auto found = places_.find(id);
    return found == places_.end() ? std::nullopt : std::optional(found->second);
}

std::size_t TableIndex::at(std::string_view id) const
{
    if (const auto place = find(id))
        return *place;
    throw DataError(fmt::format("there is no row {}", id));
}

}
