#pragma once

#include "core/packs.h"
#include "core/table.h"

#include <map>
#include <mutex>
#include <typeindex>

namespace vq
{

// The data tables of the packs, read when they are first asked for and kept. Any thread may ask.
// core/table_files.h tells how they are written.
class Tables
{
public:
    explicit Tables(const Packs& packs) : packs_(packs) {}

    // The table that the row type names as its own: `static constexpr auto table = "item";`
    template <class Row>
    const Table<Row>& get()
    {
        return get<Row>(Row::table);
    }

    // For rows that several tables share. Throws when no pack holds a good table of this name.
    template <class Row>
    const Table<Row>& get(std::string_view name)
    {
        const Make make = [](const Value& rows, std::string_view itsName) -> const void* {
            return new Table<Row>(rows, itsName);
        };
        const Drop drop = [](const void* table) { delete static_cast<const Table<Row>*>(table); };
        return *static_cast<const Table<Row>*>(get(name, typeid(Row), make, drop));
    }

    // Reads them all anew, when other packs have come. Nobody may hold a row any more.
    void clear();

    // A table as it is written, with its curves worked out; null when there is none.
    Value rows(std::string_view name) const;

private:
    using Make = const void* (*)(const Value& rows, std::string_view name);
    using Drop = void (*)(const void* table);
    struct Known {
        std::type_index type;
        std::unique_ptr<const void, Drop> table;
    };

    const void* get(std::string_view name, std::type_index type, Make make, Drop drop);

    const Packs& packs_;
    std::mutex mutex_;
    std::multimap<std::string, Known, std::less<>> known_;
};

}
