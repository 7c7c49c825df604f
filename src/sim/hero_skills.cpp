#include "sim/battle_field.h"
#include "sim/formulas.h"
#include "sim/skill_script.h"

#include <algorithm>

namespace vq::sim
{

// `reactive` is anger for being struck or for somebody's fall: an invincible team gets none of that.
void BattleField::addAnger(BattleTeam& team, double amount, bool reactive)
{
    const bool isInvincible = team.buffState[static_cast<std::size_t>(BuffState::invincible)] > 0;
    if (team.hasHero() && amount != 0 && !(isInvincible && reactive && amount > 0)) {
        team.anger = std::min(team.anger + amount, fullAnger);
        tell(&BattleObserver::setAnger, team);
    }
    if (team.autoSkill && team.checkUseSkill())
        teamUseSkill(team);
}

SkillRelease BattleField::skillFindTarget(BattleTeam& team, const Skill& skill)
{
    SkillRelease release{.team = &team, .skill = &skill, .shakes = team.shakes};
    if (skill.own.effect)
        release.own = selectTeams(team, skill.own.target.teams, army(team.enemy), random);
    if (skill.enemy.effect)
        release.enemy = selectTeams(team, skill.enemy.target.teams, army(!team.enemy), random);
    return release;
}

// Whom the ultimate skill would reach. Asking changes neither the order of the armies nor the numbers to be drawn.
TeamList BattleField::preview(BattleTeam& team)
{
    const TeamList keptSelf = selfArmy, keptEnemy = enemyArmy;
    const BattleRandom keptRandom = random;
    const SkillRelease release = skillFindTarget(team, *team.sk3);
    TeamList reached = targets(release, true);
    for (BattleTeam* own : targets(release, false))
        reached.push_back(*own);
    selfArmy = keptSelf;
    enemyArmy = keptEnemy;
    random = keptRandom;
    return reached;
}

const TeamList& BattleField::targets(const SkillRelease& release, bool enemies)
{
    const SkillTargets& side = enemies ? release.enemy : release.own;
    return side.all ? army(release.team->enemy != enemies) : side.teams;
}

// From the end of the wind-up until the skill lands, as its projectile flies from the caster to the first target.
double BattleField::flightTime(const SkillRelease& release)
{
    const TeamList& enemies = targets(release, true);
    const BattleTeam& first = enemies.empty() ? targets(release, false)[0] : enemies[0];
    return getPlayingTime(*release.skill->script, 2, getPositionByPoint(release.team->point),
                          getPositionByPoint(first.point));
}

bool BattleField::hasTargets(const SkillRelease& release)
{
    return !targets(release, false).empty() || !targets(release, true).empty();
}

// The ultimate skill of a hero who uses it by himself. His anger is spent even when the skill finds nobody.
void BattleField::teamUseSkill(BattleTeam& team)
{
    if (team.sk3->row) {
        const SkillRelease release = skillFindTarget(team, *team.sk3);
        if (hasTargets(release)) {
            tell(&BattleObserver::useSkill, team, *team.sk3, SkillCause::anger);
            preparedSkills.add(getDuration1To2(*team.sk3->script), release);
        }
    }
    setUseSkill(team, true);
    addAction(team.skillDuration, {.what = TimedAction::What::endSkill, .team = &team});
}

bool BattleField::canUseSkill(const BattleTeam& team) const
{
    return switches.freeSkills ? team.hasHero() && team.sk3 && team.sk3->row : team.checkUseSkill();
}

// The ultimate skill by the player's hand. The display shows the wind-up while the battle rests, so the skill is under
// way at once.
bool BattleField::useSkill(BattleTeam& team, SkillCause cause)
{
    const SkillRelease release = skillFindTarget(team, *team.sk3);
    if (!hasTargets(release))
        return false;
    tell(&BattleObserver::useSkill, team, *team.sk3, cause);
    tell(&BattleObserver::setNormalScale, team);
    releaseSkill(release);
    setUseSkill(team, true);
    addAction(team.skillDuration - getDuration1To2(*team.sk3->script),
              {.what = TimedAction::What::endSkill, .team = &team});
    return true;
}

// While it is used the team stands and its hero strikes no blows. The anger is gone when it begins, and again when it
// ends.
void BattleField::setUseSkill(BattleTeam& team, bool isUsing)
{
    team.isUsingSkill = isUsing;
    if (!team.hasHero())
        return;
    team.anger = 0;
    tell(&BattleObserver::setAnger, team);
}

// The next active skill in the hero's attack order. It lands on those it was aimed at, wherever they are by then.
void BattleField::useActiveSkill(BattleTeam& team)
{
    const Skill& skill = team.atkOrder[team.atkIndex] == 1 ? *team.sk1 : *team.sk2;
    rest(team, HumanSet::hero);
    prepareActiveSkill(team, skill);
}

void BattleField::prepareActiveSkill(BattleTeam& team, const Skill& skill)
{
    if (!skill.row)
        return;
    const SkillRelease release = skillFindTarget(team, skill);
    if (hasTargets(release))
        tell(&BattleObserver::useSkill, team, skill, SkillCause::turn);
    preparedSkills.add(getDuration1To2(*skill.script), release);
}

void BattleField::startPassive(BattleTeam& team)
{
    if (team.sk4->row)
        releaseSkill(skillFindTarget(team, *team.sk4));
}

void BattleField::releaseSkill(const SkillRelease& release)
{
    if (!hasTargets(release))
        return;
    const Skill& skill = *release.skill;
    if (skill.row->type == SkillRow::passive) {
        land(release);
        return;
    }
    const double seconds = flightTime(release);
    tell(&BattleObserver::showHeroEffect, *release.team, skill, targets(release, false).seen(),
         targets(release, true).seen(), seconds);
    landings.add(seconds, release);
}

void BattleField::land(const SkillRelease& release)
{
    for (bool enemies : {false, true}) {
        const Skill::Side& side = enemies ? release.skill->enemy : release.skill->own;
        const TeamList reached = targets(release, enemies); // a copy: a hero that it angers may sort the army
        if (!side.effect)
            continue;
        for (BattleTeam* target : reached) {
            if (!target->invalid)
                applySkill(release, side, *target);
            if (enemies && observer && release.skill->script && release.skill->script->physics == "fall")
                tell(&BattleObserver::fall, *target);
            if (enemies && release.skill == release.team->sk3)
                tell(&BattleObserver::shakeScreen);
        }
    }
}

// A hero that has fallen since still gives its buffs, but neither wounds nor heals.
void BattleField::applySkill(const SkillRelease& release, const Skill::Side& side, BattleTeam& target)
{
    BattleTeam& caster = *release.team;
    const SkillEffect& effect = *side.effect;
    const bool isPassive = release.skill->row->type == SkillRow::passive;
    const bool heroOnly = side.target.units == TargetUnits::hero;
    seedRandom();

    if (caster.hasHero() && !isPassive) {
        if (effect.dmgBase) {
            const Bonuses& bonuses = heroOnly ? target.hero.bonuses : target.soldier.bonuses;
            const Blow blow =
                skillAttack(effect, caster.hero, bonuses, target.getDefByType(effect.atkType, heroOnly), frameIndex);
            if (const double share = caster.hero.bonuses.vampire + effect.vampire; share != 0)
                addBlood(caster, HumanSet::hero, share * blow.damage);
            teamHurt(target, blow.damage, side.target.units, blow.kind);
            if (BattleStatistics::Team* counts = statisticsOf(caster))
                counts->output = counts->output.value_or(0) + blow.damage;
        }
        if (effect.hp != 0)
            updateHp(target, effect.hp * caster.hero.stats.atkM, heroOnly);
    }
    if (side.buff && effect.occurRate >= getFixedRandom(frameIndex + 47))
        addBuff(target, *side.buff, heroOnly);
    if (isPassive)
        addPlusBuff(target, effect, heroOnly);
}

}
