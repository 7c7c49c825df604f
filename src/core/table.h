#pragma once

#include "core/record.h"

#include <algorithm>
#include <unordered_map>

namespace vq
{

// Orders ids as people do: "MQ_2" comes before "MQ_10".
bool naturalLess(std::string_view a, std::string_view b);

// The rows of one data table, by id. The file is a JSON map from id to row; a wrong row refuses the whole table with
// its name, the row's id and the field, so that a half-read table never reaches the game.
template <class Row>
class Table
{
public:
    struct Entry {
        std::string id;
        Row row;
    };

    Table() = default;

    Table(const Value& value, std::string_view name)
    {
        if (!value.is_object())
            throw DataError(fmt::format("table {}: a map from id to row is needed", name));
        entries_.reserve(value.size());
        for (const auto& [id, row] : value.items())
            entries_.push_back({id, readRecord<Row>(row, fmt::format("table {}, row {}", name, id))});
        std::sort(entries_.begin(), entries_.end(),
                  [](const Entry& a, const Entry& b) { return naturalLess(a.id, b.id); });
        for (std::size_t i = 0; i < entries_.size(); ++i)
            places_.emplace(entries_[i].id, i);
    }

    const Row* find(std::string_view id) const
    {
        auto found = places_.find(id);
        return found == places_.end() ? nullptr : &entries_[found->second].row;
    }

    // Throws when there is no such row: for ids that the tables' own checks have vouched for.
    const Row& at(std::string_view id) const
    {
        const Row* row = find(id);
        if (!row)
            throw DataError(fmt::format("there is no row {}", id));
        return *row;
    }

    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }
    std::size_t size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };

    std::vector<Entry> entries_;
    std::unordered_map<std::string, std::size_t, Hash, std::equal_to<>> places_;
};

}
