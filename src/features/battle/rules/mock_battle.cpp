/*
 * Builds start data for two camps from hero ids and levels: teamOf() makes each team from a grown
 * hero, and mockBattle() adds the lords.
 */
#include "battle/rules/mock_battle.h"

#include "hero/rules/team.h"

namespace vq
{

namespace
{

// A creep has the strength of a hero of his level, and leads monsters.
Value teamOf(Tables& tables, const std::string& id, const MockCamp& camp, int place)
{
    constexpr const char* standIn = "H21";
    const bool isCreep = id.starts_with("CH");
    Value team = heroTeam(tables, grownHero(tables, isCreep ? standIn : id, camp.level), place);
    Value& health = team["soldier"]["property"]["hp"];
    health = health.get<double>() * camp.soldierHealth;
    if (isCreep) {
        team["heroid"] = team["heroidu"] = id;
        // Places 1 to 5 give C1 to C5, and place 6 begins again with C1.
        team["soldier"]["id"] = fmt::format("C{}", (place - 1) % 5 + 1);
        for (const char* ofHeroes : {"skills", "star", "military_lv"})
            team.erase(ofHeroes);
    }
    return team;
}

}

Value mockBattle(Tables& tables, const MockCamp& own, const MockCamp& enemy, int seed)
{
    Value start{{"seed", seed}};
    for (const auto& [key, camp] : {std::pair("1", &own), {"2", &enemy}}) {
        Value& teams = start["campList"][key] = Value::array();
        int place = 0;
        // The place is counted before an empty id is skipped: {"H7", "", "H5"} stands on 1 and 3.
        for (const std::string& hero : camp->heroes)
            if (++place; !hero.empty())
                teams.push_back(teamOf(tables, hero, *camp, place));
        Value& lord = start["lord"][key] = {{"lv", camp->level}, {"lord_property", {{"atk_m", 4 * camp->level}}}};
        // Whole division: a camp of level 38 gets skills of level 2, one of level 40 gets 3.
        for (const std::string& skill : camp->lordSkills)
            lord["lord_skills"][skill] = 1 + camp->level / 20;
    }
    return start;
}

}
