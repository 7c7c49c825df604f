#pragma once

#include "formation/rules/formation.h"

// The armies that wait in stages and on the towers' floors. No table holds their figures: an enemy of a level is as
// strong as players' heroes usually are at that level, times the might of his host. So they keep in step with the
// heroes' tables.

namespace vq
{

// The hero whose growth all enemies follow: he is of no special kind.
inline constexpr auto yardstickHero = "H13";

// A leader and his soldiers, by a key that any number of hosts may name.
struct EnemyTeam {
    static constexpr auto table = "barrier_h";

    std::string hero;
    std::string soldier;
    int hero_pos = 0;
    double hp = 1; // factor on the leader's health: a boss lasts longer

    static void fields(auto& f)
    {
        f("hero", &EnemyTeam::hero, needed);
        f("soldier", &EnemyTeam::soldier, needed);
        f("hero_pos", &EnemyTeam::hero_pos);
        f("hp", &EnemyTeam::hp);
    }
};

struct EnemyHost {
    std::map<int, std::string> formation; // keys of barrier_h by slot
    int lv = 1;
    int s_num = 12;   // soldiers in each team
    double might = 1; // factor on attack and health; campaign-balance finds it

    static void fields(auto& f)
    {
        f("formation", &EnemyHost::formation, needed);
        f("lv", &EnemyHost::lv, needed);
        f("s_num", &EnemyHost::s_num);
        f("might", &EnemyHost::might);
    }
};

// A host of six teams for players whose armies have so much power: as strong as theirs with a might of 1.
EnemyHost hostOfPower(Tables& tables, std::map<int, std::string> formation, std::int64_t power, double might = 1);

// The next two functions leave out a slot whose team the table lacks.

// As the formation screen shows it.
EnemyFormation enemyFormationOf(Tables& tables, const EnemyHost& host, std::int64_t power);
// Its teams for a battle's start data.
Value enemyTeams(Tables& tables, const EnemyHost& host);

}
