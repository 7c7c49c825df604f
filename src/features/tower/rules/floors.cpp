/*
 * Computes a floor from its tower's row when it is asked for. getLvInfo checks tower, floor and
 * difficulty, runs the row's curves through onFloor, applies the factors of the difficulty and
 * rounds; hostOf and recommendedHero then work from the TowerFloor that it made. That floor points
 * at the table's row, so it is good only as long as the row is. The helpers at the end turn
 * numbers into keys and back.
 */
#include "tower/rules/floors.h"

#include "hero/rules/team.h"

#include <charconv>

namespace vq
{

namespace
{

struct TowerPrize {
    static constexpr auto table = "dungeon_reward_target";

    Items reward;
    static void fields(auto& f) { f("reward", &TowerPrize::reward, needed); }
};

// It grows by a constant factor from floor to floor.
double onFloor(const std::array<double, 2>& ends, int floor, int floors)
{
    // From 100 to 400 over three floors, the second gets 100 * 4^(1/2) = 200. A tower of one floor
    // gets ends[0], as max keeps the divisor from being zero.
    return ends[0] * std::pow(ends[1] / ends[0], double(floor - 1) / std::max(1, floors - 1));
}

std::int64_t inStepsOf(int step, double amount)
{
    return step * std::llround(amount / step);
}

const std::string& leaderOf(const TowerRow& tower, int floor)
{
    require(!tower.leaders.empty(), "nobody leads in " + tower.id());
    return tower.leaders[std::size_t(floor - 1) % tower.leaders.size()];
}

}

const TowerRules& towerRules(Tables& tables)
{
    return tables.get<TowerRules>().at("all");
}

int getMaxLvByType(Tables& tables, std::string_view tower)
{
    const TowerRow* row = tables.get<TowerRow>().find(tower);
    return row ? int(row->mights.size()) : 0;
}

std::optional<TowerFloor> getLvInfo(Tables& tables, std::string_view tower, int floor, int difficulty)
{
    const int floors = getMaxLvByType(tables, tower);
    if (floor < 1 || floor > floors || difficulty < easiestClimb || difficulty > hardestClimb)
        return std::nullopt;
    const TowerRow& row = tables.get<TowerRow>().at(tower);
    const double harder = towerRules(tables).power[std::size_t(difficulty - 1)];
    const double richer = towerRules(tables).pay[std::size_t(difficulty - 1)];
    const auto pays = [&](const std::array<double, 2>& ends, int step) {
        // The base is rounded before the factor and again after it: 1240 in hundreds is 1200, and
        // times 1.5 that pays 1800, where rounding 1860 once would pay 1900.
        return inStepsOf(step, richer * double(inStepsOf(step, onFloor(ends, floor, floors))));
    };
    return TowerFloor{.tower = &row,
                      .lv = floor,
                      .dc_lv = difficulty,
                      .power = inStepsOf(10, harder * onFloor(row.power, floor, floors)),
                      .boss_id = tables.get<EnemyTeam>().at(leaderOf(row, floor)).hero,
                      .reward = {{"DSC", pays(row.coins, 1)}, {"G", pays(row.gold, 100)}}};
}

// The kin's three close fighters take turns in the front row, its two others at the leader's sides.
EnemyHost hostOf(Tables& tables, const TowerFloor& floor)
{
    const TowerRow& tower = *floor.tower;
    const auto close = [&](int turn) {
        // Three turns in a row pick three different fighters: floor 1 gets _5, _3 and _1.
        return fmt::format("{}_{}", tower.kin, std::array{1, 5, 3}[std::size_t(floor.lv + turn) % 3]);
    };
    return hostOfPower(tables,
                       {{1, close(0)},
                        {2, close(1)},
                        {3, close(2)},
                        {4, tower.kin + (floor.lv % 2 ? "_2" : "_4")},
                        {5, leaderOf(tower, floor.lv)},
                        {6, tower.kin + (floor.lv % 2 ? "_4" : "_2")}},
                       floor.power, tower.mights[std::size_t(floor.lv - 1)]);
}

std::string recommendedHero(Tables& tables, const TowerFloor& floor)
{
    const HeroKind& boss = tables.get<HeroKind>().at(floor.boss_id);
    if (floor.lv % floorsABox == 0 && boss.atk_p > boss.atk_m)
        return "def_p";
    // Picks the attack that meets the lower defence: def_p 300 over def_m 200 gives atk_m, and a
    // tie gives atk_p.
    return boss.def_p > boss.def_m ? "atk_m" : "atk_p";
}

Items towerPrize(Tables& tables, std::string_view key)
{
    const TowerPrize* prize = tables.get<TowerPrize>().find(key);
    return prize ? prize->reward : Items();
}

std::string floorKey(std::string_view tower, int floor)
{
    return fmt::format("{}_{}", tower, floor);
}

int lastNumberOf(std::string_view key)
{
    int number = 0;
    // A key of digits alone works too, as npos + 1 is 0. Without digits at the end, or with more
    // than an int holds, number stays 0.
    std::from_chars(key.data() + (key.find_last_not_of("0123456789") + 1), key.data() + key.size(), number);
    return number;
}

std::string towerName(std::string_view tower)
{
    return fmt::format("dungeons_difficulty_{}", lastNumberOf(tower));
}

}
