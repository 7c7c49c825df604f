/*
 * Lists each kind of building for a slot type once, by its level 1 row, comparing what the castle
 * level allows with what already stands.
 */
#include "city/rules/build_choices.h"

namespace vq
{

std::vector<BuildChoice> choicesFor(const Town& town, SlotType type)
{
    const int castle = town.castleLv();
    std::map<std::string, int> standing;
    for (const auto& [slot, building] : town.city.building_list)
        ++standing[building.build_id];

    std::vector<BuildChoice> choices;
    for (const auto& [id, row] : town.tables.buildings) {
        if (row.lv != 1 || row.type != type)
            continue;
        const std::string& kind = row.build_id;
        const auto leftAt = [&](int level) { return town.tables.getBuildingLimitNum(level, kind) - standing[kind]; };
        const int opens = town.tables.getUnlockLv(kind);
        // Kinds that are open and have room all get level 1, so they tie in the sort below and
        // those with the most left come first. A next level of 0 means that no more will come.
        if (leftAt(castle) > 0)
            choices.push_back({kind, opens <= castle ? 1 : opens, row.lord_lv, leftAt(castle)});
        else if (const int next = town.tables.getNextCanBuildLv(castle, kind); next > castle)
            choices.push_back({kind, next, row.lord_lv, leftAt(next)});
    }
    std::ranges::stable_sort(choices, {},
                             [](const BuildChoice& each) { return std::pair(each.unlock_lv, -each.build_num); });
    return choices;
}

}
