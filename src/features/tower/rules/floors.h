#pragma once

#include "campaign/rules/enemies.h"
#include "session/rules/ledger.h"

// The towers and their floors. A table of all floors at all difficulties would have a thousand rows, so a tower's row
// says where its curves begin and end, and a floor is worked out when it is asked for.

namespace vq
{

inline constexpr int easiestClimb = 1, hardestClimb = 3; // a floor won at a difficulty gives as many stars
inline constexpr int floorsABox = 5;

struct TowerRow {
    static constexpr auto table = "dungeon_show";

    int name = 1;                                   // its number
    std::string condition;                          // the tower that has to be climbed first
    std::map<int, std::string> reward;              // what its card promises
    std::string land, scene;                        // where it stands, and the map of its battles
    std::string light;                              // the colour of its hall
    std::string kin;                                // its monsters are the teams of barrier_h that begin so
    std::vector<std::string> leaders;               // keys of barrier_h, floor by floor and round again
    std::array<double, 2> power{}, coins{}, gold{}; // on the first and the last floor, at the easiest
    std::vector<double> mights;                     // one a floor; campaign-balance finds them

    std::string id() const { return fmt::format("DG{}", name); }

    static void fields(auto& f)
    {
        f("name", &TowerRow::name, needed);
        f("condition", &TowerRow::condition);
        f("reward", &TowerRow::reward, needed);
        f("land", &TowerRow::land, needed);
        f("scene", &TowerRow::scene, needed);
        f("light", &TowerRow::light, needed);
        f("kin", &TowerRow::kin, needed);
        f("leaders", &TowerRow::leaders, needed);
        f("power", &TowerRow::power, needed);
        f("coins", &TowerRow::coins, needed);
        f("gold", &TowerRow::gold, needed);
        f("mights", &TowerRow::mights, needed);
    }
};

// What holds in all towers.
struct TowerRules {
    static constexpr auto table = "dungeon_chanllenge";

    int daily_num = 0, buy_num = 0;           // retries a day: free, and for sale
    int coefficient_a = 0, coefficient_b = 0; // diamonds for the first one, and more for each further one
    int reset_price = 0;
    std::array<double, hardestClimb> power{}, pay{}; // factors by difficulty

    static void fields(auto& f)
    {
        f("daily_num", &TowerRules::daily_num, needed);
        f("buy_num", &TowerRules::buy_num, needed);
        f("coefficient_a", &TowerRules::coefficient_a, needed);
        f("coefficient_b", &TowerRules::coefficient_b, needed);
        f("reset_price", &TowerRules::reset_price, needed);
        f("power", &TowerRules::power, needed);
        f("pay", &TowerRules::pay, needed);
    }
};
const TowerRules& towerRules(Tables& tables);

// One floor at one difficulty.
struct TowerFloor {
    const TowerRow* tower = nullptr;
    int lv = 1, dc_lv = easiestClimb;
    std::int64_t power = 0; // of an army that wins it eight times in ten
    std::string boss_id;    // the hero who stands for it
    Items reward;
};
// Nothing for a tower, a floor or a difficulty that there isn't.
std::optional<TowerFloor> getLvInfo(Tables& tables, std::string_view tower, int floor, int difficulty);
// How many floors it has; 0 when there is no such tower.
int getMaxLvByType(Tables& tables, std::string_view tower);

EnemyHost hostOf(Tables& tables, const TowerFloor& floor);
// The figure that counts most against its leader: "atk_p", "atk_m" or "def_p".
std::string recommendedHero(Tables& tables, const TowerFloor& floor);

// By a tower's id its total reward, by a floor key what the box there holds; empty where there is none.
Items towerPrize(Tables& tables, std::string_view key);

// "DG12_5"
std::string floorKey(std::string_view tower, int floor);
// The number that a key ends with: the floor of "DG12_5", the tower of "DG12". 0 without one.
int lastNumberOf(std::string_view key);
// The key of its name.
std::string towerName(std::string_view tower);

}
