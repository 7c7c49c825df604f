#pragma once

#include "core/packs.h"
#include "core/table.h"

#include <map>
#include <mutex>
#include <typeindex>

namespace vq
{

// The data tables of the packs, read when they are first asked for and kept. Any thread may ask.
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
    const Table<Row>& get(const std::string& name)
    {
        const std::lock_guard lock(mutex_);
        std::shared_ptr<const void>& known = known_[{name, typeid(Row)}];
        if (!known) {
            auto table = packs_.load("tables/" + name + ".json", [&](const std::string& text) {
                return std::make_shared<const Table<Row>>(Value::parse(text), name);
            });
            if (!table)
                throw DataError(fmt::format("there is no good table {}", name));
            known = *std::move(table);
        }
        return *static_cast<const Table<Row>*>(known.get());
    }

private:
    const Packs& packs_;
    std::mutex mutex_;
    std::map<std::pair<std::string, std::type_index>, std::shared_ptr<const void>> known_;
};

}
