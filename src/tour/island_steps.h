#pragma once

#include "island/model/island_mgr.h"
#include "island/view/map/island_map.h"
#include "tour/visit.h"

// The islands' map for any feature's walks and tests. A place is a point's id, "IS_C" for the castle, or that of a fog.

namespace vq
{

inline ResIslandMap& islandMap(Visit& visit)
{
    return *ResIslandMap::current(visit.game());
}

// From the city, as a player goes there.
inline void sailToIslands(Visit& visit)
{
    visit.tap("leftEntry", 2);
}

// The camera jumps there.
inline void lookAtPoint(Visit& visit, const std::string& place, float scale = ResIslandMap::MAX_SCALE)
{
    ResIslandMap& map = islandMap(visit);
    const auto& rows = visit.device().tables.get<IslandProduce>();
    const std::string id = place.starts_with("F_") ? getIdByFogId(visit.device().tables, place) : place;
    map.lookAt(getMapPosByTile(id == "IS_C" ? CASTLE_MAP_POS : rows.at(id).pos), {.scale = scale});
    visit.wait(0.1);
}

inline void tapPoint(Visit& visit, const std::string& place)
{
    lookAtPoint(visit, place);
    const std::string id = place.starts_with("F_") ? getIdByFogId(visit.device().tables, place) : place;
    ResIslandMap& map = islandMap(visit);
    const auto& rows = visit.device().tables.get<IslandProduce>();
    visit.tapAt(map.worldOf(getMapPosByTile(id == "IS_C" ? CASTLE_MAP_POS : rows.at(id).pos)), 1.5);
}

// A point in sight that such a holder has.
inline std::string pointOf(Visit& visit, OCCUPIED_BY holder, bool gold)
{
    for (const auto& [id, point] : visit.get<ResIslandMgr>().island.builds)
        if (point.occupied_by == holder && (id[3] == 'G') == gold)
            return id;
    throw DataError("nobody like that holds a point");
}

// Fights for the point by taps, against one rival after the other, until it is the player's.
inline void takePoint(Visit& visit, const std::string& id)
{
    const ResIslandMgr& islands = visit.get<ResIslandMgr>();
    for (int tries = 0; tries < 8 && !islands.pointAt(id)->isMine(); ++tries) {
        if (tries > 0) {
            visit.pass(301);
            tapPoint(visit, id);
            visit.tap("island_seek");
            visit.tap("btn_msgbox_confirm", 2);
        }
        tapPoint(visit, id);
        visit.tap("island_attack", 1.5);
        visit.tap("duel", 6);
        visit.waitFor(
            "the result", [&] { return visit.views().get(UserBattleMgr::resultView) != nullptr; }, 200);
        visit.wait(6);
        visit.tap("close", 3);
    }
}

}
