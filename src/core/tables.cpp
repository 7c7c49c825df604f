#include "core/tables.h"

#include "core/table_files.h"

namespace vq
{

Value Tables::rows(std::string_view name) const
{
    return readTable(packs_, fmt::format("tables/{}", name), [](const Value&) {});
}

void Tables::clear()
{
    const std::lock_guard lock(mutex_);
    known_.clear();
}

const void* Tables::get(std::string_view name, std::type_index type, Make make, Drop drop)
{
    const auto find = [&]() -> const void* {
        for (auto [known, end] = known_.equal_range(name); known != end; ++known)
            if (known->second.type == type)
                return known->second.table.get();
        return nullptr;
    };
    std::unique_lock lock(mutex_);
    if (const void* known = find())
        return known;
    lock.unlock(); // a worker who reads ahead must not hold up the game

    // Each file is tried by itself, so that a wrong one gives way. What a table's only file made is the table.
    std::unique_ptr<const void, Drop> table(nullptr, drop);
    int files = 0;
    const Value rows = readTable(packs_, fmt::format("tables/{}", name), [&](const Value& part) {
        table.reset(make(part, name));
        ++files;
    });
    if (rows.is_null())
        throw DataError(fmt::format("there is no good table {}", name));
    if (files > 1)
        table.reset(make(rows, name));
    lock.lock();
    if (const void* sooner = find())
        return sooner;
    return known_.emplace(name, Known{type, std::move(table)})->second.table.get();
}

}
