#include "sim/battle_field.h"
#include "sim/formulas.h"
#include "sim/skill_script.h"

#include <algorithm>
#include <cmath>

namespace vq::sim
{

namespace
{

// A finger may point beyond the grid, but no further than the screen.
bool isNearField(Cell cell)
{
    return cell.x > -columns && cell.x < 2 * columns && cell.y > -columns && cell.y < 2 * columns;
}

// A wall or a monster stands on the line of the nearest row, of two equally near ones on the lower.
int nearestLine(int y)
{
    return *std::min_element(rowLine.begin(), rowLine.end(),
                             [&](int a, int b) { return std::abs(a - y) < std::abs(b - y); });
}

}

LordSkill BattleField::findLordSkill(const std::string& id, int level)
{
    LordSkill skill;
    skill.row = findRow(tables.lordSkills, id, level);
    if (!skill.row)
        return skill;
    const std::optional<LordEffect>&own = skill.row->effectSelf, &enemy = skill.row->effectEnemy;
    if (own)
        skill.ownBuff = findBuff(own->buffId);
    if (enemy)
        skill.enemyBuff = findBuff(enemy->buffId);
    if (id != lordWall)
        skill.script = &tables.scripts.at("Lord_" + id);
    skill.use = id == lordWall          ? LordSkill::Use::wall
                : id == lordLastingArea ? LordSkill::Use::lastingArea
                : id == lordSummon      ? LordSkill::Use::summon
                                        : LordSkill::Use::aimed;
    return skill;
}

// Whether a wall or a monster finds room at a cell, once it stands on the line of its row.
bool BattleField::checkLordWall(Cell cell) const
{
    if (cell.y < 0 || cell.y > lines || cell.x <= 1 || cell.x >= columns)
        return false;
    const int line = nearestLine(cell.y);
    const std::size_t members = rows[0].size() + rows[1].size() + rows[2].size();
    return !cells.taken(cell.x - 1, line) && !cells.taken(cell.x, line) && !cells.taken(cell.x + 1, line) &&
           members < TeamList::capacity;
}

// Always for camp 1. Answers false, and changes nothing, when the target isn't what the skill needs. Else only that is
// left of the target, for the record.
bool BattleField::releaseLord(const LordSkill& skill, LordTarget& target)
{
    const LordSkillRow& row = *skill.row;
    const bool stands = skill.use == LordSkill::Use::wall || skill.use == LordSkill::Use::summon;
    if (stands) {
        if (!target.cell || !checkLordWall(*target.cell))
            return false;
        target = {.cell = Cell{target.cell->x, nearestLine(target.cell->y)}};
        if (skill.use == LordSkill::Use::wall)
            createWall(*row.effectSelf, *target.cell);
        else
            createMonster(*row.effectSelf, *target.cell);
        sortTeam();
        if (skill.script)
            tell(&BattleObserver::showLordEffect, row, teams.back(), 0);
    } else if (skill.use == LordSkill::Use::lastingArea || row.select1 == LordAim::area) {
        if (!target.cell || !isNearField(*target.cell))
            return false;
        target.teamId.clear();
        tell(&BattleObserver::showLordArea, row, target);
        if (skill.use == LordSkill::Use::lastingArea)
            land(AreaRelease{&skill, *target.cell, *row.effectEnemy->time / *row.effectEnemy->interval});
        else
            strikeArea(skill, *target.cell);
    } else if (row.select1 == LordAim::enemyTeam || row.select1 == LordAim::ownTeam) {
        const TeamList& side = army(row.select1 == LordAim::enemyTeam);
        const auto found = std::find_if(side.begin(), side.end(),
                                        [&](const BattleTeam* team) { return team->teamId == target.teamId; });
        if (found == side.end())
            return false;
        target = {.teamId = (*found)->teamId};
        releaseToTeam(skill, **found);
    } else {
        target = {};
        for (bool enemy : {false, true})
            if (enemy ? row.effectEnemy : row.effectSelf)
                for (BattleTeam* team : army(enemy))
                    releaseToTeam(skill, *team);
    }
    return true;
}

void BattleField::releaseToTeam(const LordSkill& skill, BattleTeam& team)
{
    const double seconds = getPlayingTime(*skill.script, 2, {}, getPositionByPoint(team.point));
    tell(&BattleObserver::showLordEffect, *skill.row, team, seconds);
    landings.add(seconds, LordRelease{&team, &skill});
}

void BattleField::land(const LordRelease& release)
{
    const LordSkillRow& row = *release.skill->row;
    BattleTeam& team = *release.team;
    if (team.invalid)
        return;
    if (row.effectEnemy)
        handleSkillEffect(team, row, *row.effectEnemy, release.skill->enemyBuff);
    if (row.effectSelf)
        handleSkillEffect(team, row, *row.effectSelf, release.skill->ownBuff);
    tell(&BattleObserver::shakeScreen);
}

// A lasting area is struck again and again until its time is used up.
void BattleField::land(const AreaRelease& release)
{
    if (release.left > 1)
        landings.add(*release.skill->row->effectEnemy->interval,
                     AreaRelease{release.skill, release.centre, release.left - 1});
    strikeArea(*release.skill, release.centre);
}

// Strikes every figure that stands on the cells around the centre, past immunity and shields.
void BattleField::strikeArea(const LordSkill& skill, Cell centre)
{
    const bool enemy = !skill.row->effectSelf;
    const LordEffect& effect = enemy ? *skill.row->effectEnemy : *skill.row->effectSelf;
    const int halfWidth = (effect.areaWidth + 1) / 2, halfLength = (effect.areaLength + 1) / 2;
    const TeamList struck = army(enemy);
    for (BattleTeam* team : struck) {
        if (std::abs(centre.x - team->point.x) > effect.areaWidth)
            continue;
        const double damage = calculateSkillHurt(*team, *skill.row, effect, false);
        for (int human : team->alive) {
            const int slot = team->slot[human];
            const int x = team->point.x - 2 + (columnOf(slot) - 1) * soldierWidth,
                      y = team->point.y + placeOf(slot) - 3;
            if (x + 1 >= centre.x - halfWidth && x <= centre.x + halfWidth && std::abs(y - centre.y) <= halfLength)
                dropBlood(*team, human, damage, HitKind::plain);
        }
        checkHumanDead(*team);
    }
}

void BattleField::handleSkillEffect(BattleTeam& team, const LordSkillRow& row, const LordEffect& effect,
                                    const BuffRow* buff)
{
    if (effect.dmgBase) {
        if ((effect.atkType == AttackKind::physical ? team.nonPh : team.nonMh) == 0) {
            const double toHero = calculateSkillHurt(team, row, effect, true);
            const double toSoldier = calculateSkillHurt(team, row, effect, false);
            if (team.hasHero())
                dropBlood(team, HumanSet::hero, absorbHurt(team, toHero), HitKind::plain);
            for (int human : team.alive.soldiers())
                dropBlood(team, human, absorbHurt(team, toSoldier), HitKind::plain);
            checkHumanDead(team);
        }
    } else if (effect.hp != 0) {
        updateHp(team, effect.hp, false);
    }
    if (buff && getFixedRandom(frameIndex) <= effect.occurRate)
        addBuff(team, *buff, false);
}

double BattleField::calculateSkillHurt(const BattleTeam& team, const LordSkillRow& row, const LordEffect& effect,
                                       bool ofHero) const
{
    auto isIn = [&](BuffState state) {
        return state != BuffState::none && team.buffState[static_cast<std::size_t>(state)] > 0;
    };
    return lordAttack(effect, start.lords[0].lordProperty, (ofHero ? team.hero : team.soldier).bonuses,
                      team.getDefByType(effect.atkType, ofHero), isIn(row.premise1) || isIn(row.premise2), frameIndex);
}

}
