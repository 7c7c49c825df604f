#include "sim/battle_field.h"

#include <algorithm>

namespace vq::sim
{

namespace
{

SkillTargets only(BattleTeam& team)
{
    SkillTargets targets;
    targets.teams.push_back(team);
    return targets;
}

template <class Wanted>
SkillTargets those(const TeamList& army, Wanted wanted)
{
    SkillTargets targets;
    for (BattleTeam* team : army)
        if (wanted(*team))
            targets.teams.push_back(*team);
    return targets;
}

// The nearest or farthest team in the caster's row, looking ahead. The first of equals counts.
SkillTargets ahead(const BattleTeam& caster, const TeamList& army, bool nearest)
{
    SkillTargets targets;
    int best = 0;
    for (BattleTeam* team : army) {
        const int dx = team->point.x - caster.point.x;
        const int distance = caster.direction == TeamDirection::front ? dx : -dx;
        if (team->point.y != caster.point.y || distance < (nearest ? 0 : 1))
            continue;
        if (targets.teams.empty() || (nearest ? distance < best : distance > best)) {
            targets = only(*team);
            best = distance;
        }
    }
    return targets;
}

SkillTargets atRandom(TeamList army, int count, BattleRandom& random)
{
    SkillTargets targets;
    for (; count > 0 && !army.empty(); --count) {
        BattleTeam& team = army[static_cast<std::size_t>(random.draw(static_cast<int>(army.size())) - 1)];
        targets.teams.push_back(team);
        army.erase(team);
    }
    return targets;
}

// Sorts the army itself, which stays so.
SkillTargets weakest(TeamList& army, std::size_t count)
{
    army.sort([](const BattleTeam& team) { return team.getHpRate(); });
    SkillTargets targets;
    for (std::size_t i = 0; i < std::min(count, army.size()); ++i)
        targets.teams.push_back(army[i]);
    return targets;
}

SkillTargets strongest(const TeamList& army)
{
    SkillTargets targets;
    double best = 0;
    for (BattleTeam* team : army)
        if (const double rate = team->getHpRate(); rate > best) {
            targets = only(*team);
            best = rate;
        }
    return targets;
}

}

SkillTargets selectTeams(BattleTeam& caster, TargetTeams choice, TeamList& army, BattleRandom& random)
{
    switch (choice) {
    case TargetTeams::all:
        return {true, army};
    case TargetTeams::self:
        return only(caster);
    case TargetTeams::near:
        return ahead(caster, army, true);
    case TargetTeams::far:
        return ahead(caster, army, false);
    case TargetTeams::front:
        return those(army, [&](const BattleTeam& team) {
            return team.point.y == caster.point.y && team.direction != caster.direction;
        });
    case TargetTeams::string:
        return those(army, [&](const BattleTeam& team) { return team.point.y == caster.point.y; });
    case TargetTeams::strong:
        return strongest(army);
    case TargetTeams::weak:
    case TargetTeams::weak1:
        return weakest(army, 1);
    case TargetTeams::weak2:
        return weakest(army, 2);
    case TargetTeams::weak3:
        return weakest(army, 3);
    case TargetTeams::random1:
        return atRandom(army, 1, random);
    case TargetTeams::random2:
        return atRandom(army, 2, random);
    case TargetTeams::random3:
        return atRandom(army, 3, random);
    }
    return {};
}

}
