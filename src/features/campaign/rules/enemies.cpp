/*
 * Turns a host, which is a level, a might and team keys by slot, into what the formation screen
 * shows and into the teams of a battle's start data. hostOfPower finds level and might for a given
 * power. enemyTeams grows the yardstick hero to the host's level, and enemyTeam derives each
 * slot's figures from him. enemyFormationOf works out no figures and passes on the power it is
 * given.
 */
#include "campaign/rules/enemies.h"

#include "hero/rules/team.h"
#include "lord/rules/power.h"
#include "sim/tables.h"

namespace vq
{

namespace
{

sim::SoldierRow soldierRow(Tables& tables, const std::string& id)
{
    const auto row = findRow(tables.get<sim::SoldierRow>("soldier"), id);
    require(row.has_value(), fmt::format("there are no soldiers {}", id));
    return *row;
}

void multiply(Value& figures, const char* name, double factor)
{
    // Rounding up keeps a small positive figure from becoming 0.
    figures[name] = std::ceil(figures[name].get<double>() * factor);
}

// The yardstick's figures, shifted as the leader's kind differs from his.
Value leaderFigures(Tables& tables, Value figures, const EnemyTeam& team, double might)
{
    const HeroKind &kind = tables.get<HeroKind>().at(team.hero), &usual = tables.get<HeroKind>().at(yardstickHero);
    // The leader's better kind of attack serves for both attacks. A figure of 200 with a might of
    // 1.5, a better attack of 120 and the yardstick's 100 becomes 360. Might isn't applied to
    // defence.
    multiply(figures, "atk_p", might * std::max(kind.atk_p, kind.atk_m) / usual.atk_p);
    figures["atk_m"] = figures["atk_p"];
    multiply(figures, "def_p", kind.def_p / usual.def_p);
    multiply(figures, "def_m", kind.def_m / usual.def_m);
    multiply(figures, "hp", might * team.hp * kind.hp / usual.hp);
    return figures;
}

// Monsters fight as the players' soldiers of their class do at that level.
Value enemyTeam(Tables& tables, Hero usual, int slot, const EnemyTeam& team, const EnemyHost& host)
{
    // The grade comes from the yardstick's soldiers at this level, the type from the monsters. The
    // troop so gets the figures of players' soldiers, but keeps the monsters' id in the result.
    const std::string monsters = team.soldier + "_1";
    const int grade = soldierRow(tables, usual.soldier_id + "_1").grade;
    usual.soldier_id = fmt::format("S{}", soldierTypes * (grade - 1) + int(soldierRow(tables, monsters).type));
    const Value pattern = heroTeam(tables, usual, slot);

    Value troop = pattern["soldier"]["property"];
    troop["dmgrate_hero"] = soldierRow(tables, pattern["soldier"]["id"]).property.dmgrateHero;
    for (const char* name : {"atk_p", "atk_m", "hp"})
        multiply(troop, name, host.might);
    return {{"team_pos", slot},
            {"hero_pos", team.hero_pos},
            {"heroid", team.hero},
            {"military_lv", usual.military_lv},
            {"star", usual.star},
            {"property", leaderFigures(tables, pattern["property"], team, host.might)},
            {"soldier", {{"id", monsters}, {"num", host.s_num}, {"property", troop}}}};
}

}

// They have the level at which players' armies have that power. Heroes grow by leaps, and a host has six teams where a
// young lord has four, so its might makes up the difference.
EnemyHost hostOfPower(Tables& tables, std::map<int, std::string> formation, std::int64_t power, double might)
{
    constexpr int topLevel = 100, teams = 6;
    const auto teamPower = [&](int level) { return double(grownHero(tables, yardstickHero, level).sword); };
    const auto isWithin = [&](int level) {
        return teamPower(level) * getCurFmtCount(tables, level, 0) <= double(power);
    };
    // The search by halving leaps relies on an army's power not falling as the level rises. If 70
    // is the highest that fits, it goes 1, 65, 69, 70. Level 1 is taken untested, so a power too
    // small for it shows as a lower might.
    int level = 1;
    for (int leap = 64; leap > 0; leap /= 2)
        if (level + leap <= topLevel && isWithin(level + leap))
            level += leap;
    // With a power of 24000 and a teamPower of 5000, six teams would have 30000, so a might of 1
    // becomes 0.8.
    return {
        .formation = std::move(formation), .lv = level, .might = might * double(power) / (teams * teamPower(level))};
}

EnemyFormation enemyFormationOf(Tables& tables, const EnemyHost& host, std::int64_t power)
{
    EnemyFormation enemy{.sword = power};
    for (const auto& [slot, key] : host.formation)
        if (const EnemyTeam* team = tables.get<EnemyTeam>().find(key))
            enemy.teams[slot] = {team->hero, team->soldier, team->hero_pos, host.lv, host.s_num};
    return enemy;
}

Value enemyTeams(Tables& tables, const EnemyHost& host)
{
    const Hero usual = grownHero(tables, yardstickHero, host.lv);
    Value teams = Value::array();
    for (const auto& [slot, key] : host.formation)
        if (const EnemyTeam* team = tables.get<EnemyTeam>().find(key))
            teams.push_back(enemyTeam(tables, usual, slot, *team, host));
    return teams;
}

}
