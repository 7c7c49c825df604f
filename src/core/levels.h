#pragma once

#include "core/table.h"

// Rows by id and level, named "SK1_3". A table needn't write every level down: those between two rows lie on the
// straight line between them, so a skill of a hundred levels that grows evenly takes two rows.

namespace vq
{

namespace record
{

// Moves every number of `row` towards the same number of `next`; all else stays.
template <class T>
void blend(T& row, const T& next, double share)
{
    if constexpr (IsOptional<T>::value) {
        if (row && next)
            blend(*row, *next, share);
    } else if constexpr (std::floating_point<T>) {
        row += (next - row) * share;
    } else if constexpr (std::integral<T> && !std::same_as<T, bool>) {
        row = static_cast<T>(std::floor(row + (next - row) * share + 0.5));
    } else if constexpr (Record<T>) {
        auto field = [&](const char*, auto member, auto...) { blend(row.*member, next.*member, share); };
        T::fields(field);
    }
}

// The level at the end of a row's name, and the name before it. There is none in "SK501_H1".
struct NameAndLevel {
    std::string_view name;
    std::optional<int> level;
};
NameAndLevel splitLevel(std::string_view id);

// The first row that doesn't stand before this name.
template <class Row>
auto placeFor(const Table<Row>& table, std::string_view id)
{
    return std::lower_bound(table.begin(), table.end(), id,
                            [](const auto& entry, std::string_view name) { return naturalLess(entry.id, name); });
}

}

// The row of this name, such as "SK1_3", written down or between two that are.
template <class Row>
std::optional<Row> findRow(const Table<Row>& table, std::string_view id)
{
    if (const Row* written = table.find(id))
        return *written;
    const auto wanted = record::splitLevel(id);
    if (!wanted.level)
        return {};
    const auto next = record::placeFor(table, id);
    if (next == table.begin() || next == table.end())
        return {};
    const auto above = record::splitLevel(next->id);
    if (!above.level || above.name != wanted.name)
        return {};
    const auto below = record::splitLevel(std::prev(next)->id);
    if (!below.level || below.name != wanted.name)
        return {};
    Row row = std::prev(next)->row;
    record::blend(row, next->row, double(*wanted.level - *below.level) / (*above.level - *below.level));
    return row;
}

// The row named by the id alone, or else the one of this level.
template <class Row>
std::optional<Row> findRow(const Table<Row>& table, std::string_view id, int level)
{
    auto row = findRow(table, id);
    return row ? row : findRow(table, fmt::format("{}_{}", id, level));
}

// What somebody has at a level. Another server may know higher ones than this table: there the highest row counts.
template <class Row>
const Row* reachedRow(const Table<Row>& table, std::string_view id, int level)
{
    const std::string wanted = fmt::format("{}_{}", id, level);
    if (const Row* written = table.find(wanted))
        return written;
    const auto next = record::placeFor(table, wanted);
    if (next == table.begin())
        return nullptr;
    const auto below = record::splitLevel(std::prev(next)->id);
    return below.level && below.name == id ? &std::prev(next)->row : nullptr;
}

// The same in a table whose rows are named by their level alone.
template <class Row>
const Row* reachedRow(const Table<Row>& table, int level)
{
    const auto above = record::placeFor(table, std::to_string(std::int64_t(level) + 1));
    return above == table.begin() ? nullptr : &std::prev(above)->row;
}

// The same in a table that leaves levels out: `findRow`, or else the highest row.
template <class Row>
std::optional<Row> findRowOrHighest(const Table<Row>& table, std::string_view id)
{
    const auto wanted = record::splitLevel(id);
    auto row = findRow(table, id);
    if (const Row* highest = !row && wanted.level ? reachedRow(table, wanted.name, *wanted.level) : nullptr)
        row = *highest;
    return row;
}

}
