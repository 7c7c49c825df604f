#pragma once

#include "core/record.h"

#include <algorithm>
#include <unordered_map>

namespace vq
{

// Orders ids as people do: "MQ_2" comes before "MQ_10".
bool naturalLess(std::string_view a, std::string_view b);

// Where each id of a table stands: all of a table that doesn't depend on the type of its rows.
class TableIndex
{
public:
    using Take = FunctionRef<void(const std::string& id, const Value& row, const record::Place& place)>;

    // Hands out the rows in the natural order of their ids.
    void fill(const Value& rows, std::string_view name, Take take);
    std::optional<std::size_t> find(std::string_view id) const;
    std::size_t at(std::string_view id) const;

private:
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
    };

    std::unordered_map<std::string, std::size_t, Hash, std::equal_to<>> places_;
};

// The rows of one data table, by id. The file is a JSON map from id to row; a wrong row refuses the whole table with
// its name, the row's id and the field, so that a half-read table never reaches the game. What no field can say by
// itself a row tells with `std::string_view fault() const`, which is empty for a good one.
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
        entries_.reserve(value.size());
        index_.fill(value, name, [this](const std::string& id, const Value& row, const record::Place& place) {
            Entry& entry = entries_.emplace_back();
            entry.id = id;
            record::read(entry.row, row, place);
            if constexpr (requires { entry.row.fault(); })
                if (const std::string_view fault = entry.row.fault(); !fault.empty())
                    throw DataError(fmt::format("{}: {}", place.text(), fault));
        });
    }

    const Row* find(std::string_view id) const
    {
        const auto place = index_.find(id);
        return place ? &entries_[*place].row : nullptr;
    }

    // Throws when there is no such row: for ids that the tables' own checks have vouched for.
    const Row& at(std::string_view id) const { return entries_[index_.at(id)].row; }

    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }
    std::size_t size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }

private:
    std::vector<Entry> entries_;
    TableIndex index_;
};

}
