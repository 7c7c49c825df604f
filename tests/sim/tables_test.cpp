#include "sim/tables.h"

#include <fstream>
#include <gtest/gtest.h>
#include <set>

namespace vq::sim
{

Value shippedTable(std::string_view name)
{
    std::ifstream file(fmt::format("{}/content/tables/{}.json", VORQUILL_SOURCE, name));
    return file ? Value::parse(file) : Value();
}

TEST(BattleTables, shippedOnesHold)
{
    const BattleTables tables(shippedTable);
    for (int hero = 1; hero <= 31; ++hero)
        EXPECT_TRUE(tables.heroes.find(fmt::format("H{}", hero)));
}

}
