/*
 * Turns the island tables into answers about land and fog. The constructor spreads the plan's rows
 * into tiles grouped by fog and into plots by tile, and the functions after it compare the
 * player's watchtower and goods with what a fog asks for.
 */
#include "island/rules/points.h"

#include "city/rules/town.h"

#include <sstream>

namespace vq
{

IslandLand::IslandLand(const Table<IslandLandRow>& plan)
{
    for (const auto& [id, row] : plan) {
        const int y = std::stoi(id);
        std::istringstream line(row.fog);
        int x = 0;
        // The column moves on for dots too: row "7" with the fog ". 84 84" puts {1, 7} and {2, 7}
        // into F_84.
        for (std::string number; line >> number; ++x)
            if (number != ".")
                fog["F_" + number].push_back({x, y});
        for (const auto& [column, ground] : row.plots)
            plots[{column, y}] = ground;
    }
}

std::string_view letterOf(IslandType type)
{
    constexpr std::array<std::string_view, 5> letters{"", "R", "W", "S", "I"};
    return letters.at(static_cast<std::size_t>(type));
}

std::string getIdByFogId(Tables& tables, std::string_view fog)
{
    for (const auto& [id, point] : tables.get<IslandProduce>())
        if (point.f_id == fog)
            return id;
    return {};
}

int getWatchTowerLevel(Ledger& me)
{
    return townOf(me).levelOf(BuildId::watchTower);
}

bool isLevelReach(Ledger& me, const IslandFog& fog)
{
    return getWatchTowerLevel(me) >= fog.watchtower_lv;
}

bool isCanUnlock(Ledger& me, const IslandFog& fog)
{
    // A fog without need_res passes the second test, so its level alone decides.
    return isLevelReach(me, fog) &&
           std::ranges::all_of(fog.need_res, [&](const auto& need) { return me.count(need.first) >= need.second; });
}

}
