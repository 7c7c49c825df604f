#pragma once

#include "session/rules/ledger.h"

// The land of the islands as its tables have it: ninety points that yield something, each hidden by fog of its own.

namespace vq
{

// ---- The ground. Its tiles interlock: odd rows stand half a tile further right, half a tile below the one above.

struct IslandTile {
    static constexpr int columns = 21, rows = 84;

    int x = 0; // from the left
    int y = 0; // from the top

    friend auto operator<=>(const IslandTile&, const IslandTile&) = default;

    static void fields(auto& f)
    {
        f("x", &IslandTile::x, needed);
        f("y", &IslandTile::y, needed);
    }
};
inline constexpr IslandTile CASTLE_MAP_POS{10, 40}, MICRO_GUIDE_MAP_POS{11, 44};

enum class IslandGround { desert, oasis, snow };

// The plan of the land, row by row.
struct IslandLandRow {
    static constexpr auto table = "island_land";

    std::string fog;                   // for each tile the number of the fog that covers it, or a dot
    std::map<int, IslandGround> plots; // what lies under the plots, by column

    static void fields(auto& f)
    {
        f("fog", &IslandLandRow::fog);
        f("plots", &IslandLandRow::plots);
    }
};

struct IslandLand {
    std::map<std::string, std::vector<IslandTile>> fog; // the tiles of each group, in reading order
    std::map<IslandTile, IslandGround> plots;

    explicit IslandLand(const Table<IslandLandRow>& plan);
};

// ---- The points

enum class IslandType { eCastle, eGold, eWood, eStone, eIconMine };
// The letter of what such a point yields; empty for the castle.
std::string_view letterOf(IslandType type);

struct IslandProduce {
    static constexpr auto table = "isres_produce";

    std::string f_id; // the fog over it
    int initial_lv = 1;
    IslandType is_type = IslandType::eGold;
    IslandTile pos;
    bool found = false;                    // it is in sight from the start
    std::map<std::string, double> produce; // to its holder, by letter, in a second

    // What the requests call its kind: 1 for a gold point, 2 for all others.
    int func_type() const { return is_type == IslandType::eGold ? 1 : 2; }

    static void fields(auto& f)
    {
        f("f_id", &IslandProduce::f_id, needed);
        f("initial_lv", &IslandProduce::initial_lv);
        f("is_type", &IslandProduce::is_type, needed);
        f("pos", &IslandProduce::pos, needed);
        f("found", &IslandProduce::found);
        f("produce", &IslandProduce::produce, needed);
    }
};
// The point that a fog hides; empty for a fog that hides none.
std::string getIdByFogId(Tables& tables, std::string_view fog);

// ---- Fog

struct IslandFog {
    static constexpr auto table = "isres_unlock";

    int watchtower_lv = 0;
    Items need_res;

    static void fields(auto& f)
    {
        f("watchtower_lv", &IslandFog::watchtower_lv, needed);
        f("need_res", &IslandFog::need_res);
    }
};
int getWatchTowerLevel(Ledger& me);
bool isLevelReach(Ledger& me, const IslandFog& fog);
bool isCanUnlock(Ledger& me, const IslandFog& fog);

// ---- Guards whom nobody leads, by their level

struct IslandGuard {
    static constexpr auto table = "isres_npc";

    int hero_lv = 1, hero_num = 6, star = 1;
    int soldier_grade = 1, soldier_lv = 1;

    static void fields(auto& f)
    {
        f("hero_lv", &IslandGuard::hero_lv, needed);
        f("hero_num", &IslandGuard::hero_num, needed);
        f("star", &IslandGuard::star);
        f("soldier_grade", &IslandGuard::soldier_grade);
        f("soldier_lv", &IslandGuard::soldier_lv);
    }
};

}
