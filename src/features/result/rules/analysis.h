#pragma once

#include "battle/rules/battle_order.h"
#include "sim/statistics.h"

namespace vq
{

// What one team did and suffered.
struct TeamReport {
    std::string heroid; // empty for soldiers alone
    int lv = 1, star = 0, military_lv = 0;
    std::string soldier_id; // empty for a hero alone
    int soldier_lv = 1, num = 0;
    TeamLosses losses;
    std::int64_t h_damage = 0; // all of it
    std::int64_t s_damage = 0; // the soldiers' part
};

struct CampReport {
    std::string name;    // a player's, or
    std::string nameKey; // the key of a text
    bool won = false;
    std::vector<TeamReport> teams;
};

struct DamageAnalysis {
    std::array<CampReport, 2> camps; // the player's first
    std::int64_t h_total_damage = 0; // of the team that dealt the most
};

// The damage is what the result says, else what the start data says, else what was seen.
DamageAnalysis analyse(Tables& tables, const Value& start, const BattleServerResult& result,
                       const sim::BattleStatistics& seen, int watchedFrom = ownCamp);

// When the parts of a victory come, in seconds from its opening.
struct VictoryTimes {
    static constexpr double flag = 0.3, heroes = 0.8, betweenHeroes = 0.18, betweenDrops = 0.3;
    // How long a hero is on his way to his place: each is a little faster than the one before.
    static constexpr double wayOf(int hero) { return 0.3 - 0.041 * hero; }

    double arrival = 0; // that the heroes take together
    double drops = 0, buttons = 0;
};
VictoryTimes victoryTimes(int heroes, bool levelUp, int drops);

}
