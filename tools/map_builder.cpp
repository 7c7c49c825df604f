// Works out the walk grid of a town from its plan: map-builder PLAN.json FOLDER

#include "core/files.h"
#include "hub/rules/town_plan.h"

#include <fmt/format.h>

int main(int count, char** words)
try {
    using namespace vq;
    require(count == 3, "usage: map-builder PLAN.json FOLDER");
    const TownPlan plan = TownPlan::read(readFile(words[1]));
    const std::filesystem::path folder = words[2];
    std::filesystem::create_directories(folder);
    replaceFile(folder / fmt::format("{}_map.mpt", plan.id), layOut(plan).grid.write());
} catch (const std::exception& error) {
    fmt::print(stderr, "{}\n", error.what());
    return 1;
}
