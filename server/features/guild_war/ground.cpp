/*
 * Builds the ground of a war from the town plan and the map's dots, and picks random cells on it
 * for lords to stand on. The grid comes first, then the places by their id, then the camps, each
 * of which is searched from its exit's place. The host builds it on first use and keeps it for all
 * later calls.
 */
#include "hub/rules/town_plan.h"
#include "server/features/guild_war/war.h"

namespace vq::server
{

namespace
{

// All that can be reached from its exit on foot, which is little: a moat lies around it.
std::vector<Cell> campAround(const WalkGrid& grid, Cell exit)
{
    // Keeps the exit itself free: around (10, 10) the cells with x 7 to 13 and y 8 to 12 drop out.
    constexpr int clear = 3;
    std::vector<Cell> camp = grid.reachableFrom({exit});
    std::erase_if(
        camp, [&](Cell cell) { return std::abs(cell.x - exit.x) <= clear && std::abs(cell.y - exit.y) <= clear - 1; });
    return camp;
}

}

WarGround::WarGround(const Packs& packs, const WarMap& map)
    : grid([&] {
          const std::string file = fmt::format("towns/{}.json", warMapId);
          const auto plan = packs.load(file, TownPlan::read);
          require(plan.has_value(), fmt::format("{} can't be read", file));
          return layOut(*plan).grid;
      }())
{
    const auto add = [&](int id, const WarMap::Dot& dot) { places[id] = grid.netPixel2Grid({dot.x, dot.y}); };
    // Ids without a dot are skipped and get no place.
    for (int id = 1; id < 400; ++id)
        if (const WarMap::Dot* dot = map.find(id))
            add(id, *dot);
    for (int group = 1; group <= warGroups; ++group)
        camps_[group] = campAround(grid, places.at(campOf(group)));
}

Cell WarGround::inCamp(int group) const
{
    const std::vector<Cell>& camp = camps_.at(group);
    return camp.at(Call::roll(camp.size()));
}

Cell WarGround::freeNear(Cell cell, int reach) const
{
    constexpr int furthest = 40;
    // Widens the search until something is free, so a crowded spot still gives a cell; failing
    // that, the cell asked for comes back.
    for (int wider = reach; wider < furthest; ++wider)
        if (const auto free = grid.freeAround(cell, 0, wider); !free.empty())
            return free[Call::roll(free.size())];
    return cell;
}

WarGround& WarHost::groundOf(Call& call)
{
    if (!ground)
        ground = std::make_unique<WarGround>(*premises->packs, warMap(call.tables()));
    return *ground;
}

}
