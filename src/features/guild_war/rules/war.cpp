/*
 * Reads the war's rules and places from the tables, and works out two things for the field: where
 * a marching lord stops, and in which order the guilds are ranked.
 */
#include "guild_war/rules/war.h"

#include "walking/rules/path_finder.h"

namespace vq
{

const WarRules& warRules(Tables& tables)
{
    return tables.get<WarRules>().at("all");
}

const WarMap& warMap(Tables& tables)
{
    return tables.get<WarMap>().at(std::to_string(warMapId));
}

const WarMap::Dot* WarMap::find(int id) const
{
    // Ids 21 to 199 are towers and come from the flags. The rest are dots, where 201 has the key
    // "201" but 301 has "npc_301".
    constexpr int firstTower = 20, firstBlessing = 200, firstGuard = 300;
    if (id > firstTower && id < firstBlessing) {
        const auto flag = flags.find(id);
        return flag == flags.end() ? nullptr : &flag->second.point;
    }
    const auto dot = dots.find(id < firstGuard ? std::to_string(id) : fmt::format("npc_{}", id));
    return dot == dots.end() ? nullptr : &dot->second;
}

std::vector<int> WarMap::within(int least, int most) const
{
    std::vector<int> ids;
    for (int id = least; id <= most; ++id)
        if (find(id))
            ids.push_back(id);
    return ids;
}

std::string towerBlessing(int tower)
{
    return fmt::format("BF_{}", tower);
}

Cell approachCell(const WalkGrid& grid, Cell from, Cell thing)
{
    constexpr int across = 3, down = 2, furthest = 6;
    constexpr Cell back[] = {{0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}};
    const Cell step = back[computerDir(thing.x - from.x, thing.y - from.y) - DIR_NORTH];
    // For somebody heading north the step back is {0, 1}, so the cells 3 to 8 below the thing are
    // tried, nearest first.
    for (int i = 1; i <= furthest; ++i)
        if (const Cell stop{thing.x + (across + i) * step.x, thing.y + (down + i) * step.y}; grid.isWalkEnable(stop))
            return stop;
    return thing;
}

std::vector<int> warOrder(const std::map<int, std::int64_t>& scores)
{
    std::vector<int> order;
    for (const auto& [group, score] : scores)
        order.push_back(group);
    // The map lists the groups upwards and the sort is stable, so {1: 50, 2: 80, 3: 50} gives 2,
    // 1, 3.
    std::ranges::stable_sort(order, std::greater(), [&](int group) { return scores.at(group); });
    return order;
}

}
