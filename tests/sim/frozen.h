#pragma once

#include "core/files.h"
#include "places.h"
#include "sim/battle.h"

namespace vq::sim
{

inline const std::filesystem::path frozenData = inSource("tests/sim/data");

// Small tables that tuning leaves alone, so that what a battle gives can be written down.
inline const BattleTables& frozenTables()
{
    static const BattleTables tables([](std::string_view name) {
        return Value::parse(readFile(frozenData / "tables" / fmt::format("{}.json", name)));
    });
    return tables;
}

}
