#include "sim/battle_field.h"
#include "sim/formulas.h"

#include <algorithm>
#include <cmath>

namespace vq::sim
{

namespace
{

constexpr double blowDelay = 0.5; // seconds from the start of a blow until it lands or its projectile flies
constexpr double longestCloseReach = 4;
constexpr int wallSlot = 8; // where projectiles meet a wall
constexpr int fewestToCover = 5;

// The living figure at a place of the block, or the nearest one to it in its block column.
int findVictim(const BattleTeam& team, int slot)
{
    const int column = columnOf(slot);
    auto at = [&](int place) {
        if (place < 1 || columnOf(place) != column)
            return BattleTeam::nobody;
        const int human = team.humanAt[place];
        return human != BattleTeam::nobody && team.hp[human] > 0 ? human : BattleTeam::nobody;
    };
    int victim = at(slot);
    for (int distance = 1; victim == BattleTeam::nobody && distance <= 4; ++distance) {
        victim = at(slot + distance);
        if (victim == BattleTeam::nobody)
            victim = at(slot - distance);
    }
    return victim;
}

// Seconds from one blow to the next.
double restOf(const Unit& unit)
{
    return unit.stats.spdA * (1 + unit.bonuses.spdA);
}

// Who of a team reaches so far.
HumanSet thoseInReach(const BattleTeam& team, int distance)
{
    HumanSet reaching;
    for (int column = 1; column <= 3; ++column) {
        const int lost = team.getAttackDisToFirst(column);
        const HumanSet here = team.inColumn[column];
        if (distance <= team.soldier.stats.ranH - lost)
            reaching.add(here.soldiers());
        if (here.has(HumanSet::hero) && distance <= team.hero.stats.ranH - lost)
            reaching.add(HumanSet::hero);
    }
    return reaching;
}

}

// The fights under way, in the order in which they began.
void BattleField::fight()
{
    std::size_t kept = 0;
    for (const AttackPair& pair : attackPairs) {
        auto& [team, target] = pair;
        const bool isOver = team->removeTag || target->removeTag || !team->isAttacking();
        if (isOver)
            team->state = TeamState::stand;
        else if (!switches.noAttack)
            attack(*team, *target);
        if (!checkAttackDis(*team, *target) && team->covering.empty())
            team->state = TeamState::stand;
        if (!isOver)
            attackPairs[kept++] = pair;
    }
    attackPairs.resize(kept);
}

// Every figure that has rested long enough strikes, if the target is within its reach.
void BattleField::attack(BattleTeam& team, BattleTeam& target)
{
    if (team.noAttacking != 0)
        return;
    team.state = TeamState::attack;
    const HumanSet rested =
        team.rested(restOf(team.soldier), restOf(team.hero)).among(team.alive).without(team.covering);
    if (rested.empty())
        return;
    const bool fromAbove = team.point.x > target.point.x;
    for (int human : rested.among(thoseInReach(team, getTeamAttackDis(team, target)))) {
        const bool isHero = human == HumanSet::hero;
        if (isHero && team.isUsingSkill)
            continue;
        const int place = isHero ? 3 : placeOf(team.slot[human]);
        if (isHero && !team.checkNormalAtk() && team.noSkill == 0)
            useActiveSkill(team);
        else
            strike(team, human, target, fromAbove ? place + 10 : place);
    }
}

// Strikes at a place of the target's block. Where a whole block column has fallen the blow goes for the one behind it.
void BattleField::strike(BattleTeam& team, int human, BattleTeam& target, int slot)
{
    int victim = BattleTeam::nobody;
    if (target.isTeam()) {
        const int deeper = team.point.x > target.point.x ? -5 : 5;
        while (victim == BattleTeam::nobody && slot >= 1 && slot <= 15) {
            victim = findVictim(target, slot);
            slot += deeper;
        }
        if (victim == BattleTeam::nobody)
            return;
    }

    const Unit& unit = team.unit(human);
    double delay = blowDelay;
    if (unit.stats.ranH > longestCloseReach)
        delay += getDistanceDifferentTeam(team.point, team.slot[human], target.point,
                                          target.isTeam() ? target.slot[victim] : wallSlot) /
                 projectileSpeed;
    Blow blow;
    if (target.isTeam()) {
        const Unit& struck = target.unit(victim);
        blow = normalAttack(unit, team.slot[human], struck, frameIndex);
        if (unit.bonuses.vampire != 0 && blow.kind != HitKind::dodge)
            addBlood(team, human, blow.damage * unit.bonuses.vampire);
        if (unit.isHero && struck.isHero) {
            addAnger(team, tables.anger.attackHero, false);
            addAnger(target, tables.anger.beAttackedHero, true);
        } else {
            addAnger(target, tables.anger.beAttackedSoldier, true);
        }
        humanHurt(target, victim, blow.damage, delay, &team, blow.kind, true);
    } else {
        blow.damage = unit.stats.atkType == AttackKind::magic ? unit.stats.atkM : unit.stats.atkP;
        hurtWall(target, blow.damage);
    }
    tell(&BattleObserver::attack, team, human, target, victim, blowDelay);
    if (BattleStatistics::Team* counts = statisticsOf(team)) {
        counts->output = counts->output.value_or(0) + blow.damage;
        if (!unit.isHero && target.isTeam())
            counts->soldier = counts->soldier.value_or(0) + blow.damage;
    }
    rest(team, human);
}

// After a blow or an active skill the figure waits for its next turn, and a hero's attack order moves on.
void BattleField::rest(BattleTeam& team, int human)
{
    team.attackInterval[human] = 0;
    if (human == HumanSet::hero && ++team.atkIndex == team.atkOrder.size())
        team.atkIndex = team.loopStart;
}

void BattleField::hurtWall(BattleTeam& wall, double damage)
{
    wall.wallHp -= damage;
    wall.removeTag |= wall.wallHp <= 0;
    tell(&BattleObserver::updateWallHp, wall, damage);
}

// Immunity and shield take their part when the blow is struck, health is lost when it lands.
void BattleField::humanHurt(BattleTeam& team, int human, double damage, double delay, BattleTeam* attacker,
                            HitKind kind, bool physical)
{
    if ((physical ? team.nonPh : team.nonMh) > 0) {
        tell(&BattleObserver::immune, team);
        return;
    }
    const TimedAction hit{TimedAction::What::hit, kind, human, &team, attacker, absorbHurt(team, damage)};
    if (delay > 0)
        actions.add(delay, hit);
    else
        run(hit);
}

void BattleField::land(const TimedAction& hit)
{
    BattleTeam& team = *hit.team;
    dropBlood(team, hit.human, hit.damage, hit.kind);
    if (team.hp[hit.human] <= 0) {
        if (hit.attacker && !hit.attacker->invalid)
            addAnger(*hit.attacker, hit.human == HumanSet::hero ? tables.anger.killHero : tables.anger.killSoldier,
                     true);
        humanDead(team, hit.human);
    }
    allDead(team);
}

// A skill's damage to those figures of a team that it reaches: "team1" is the first block column, and "team2" the two
// towards lower columns, whichever way the team faces.
void BattleField::teamHurt(BattleTeam& team, double damage, TargetUnits units, HitKind kind)
{
    auto isReached = [&](int human) {
        const int slot = team.slot[human];
        switch (units) {
        case TargetUnits::hero:
            return human == (team.hasHero() ? HumanSet::hero : team.alive.first());
        case TargetUnits::team1:
            return team.direction == TeamDirection::back ? slot <= 5 : slot >= 11;
        case TargetUnits::team2:
            return slot <= 10;
        case TargetUnits::team:
            return true;
        }
        return false;
    };
    HumanSet reached;
    for (int human : team.alive)
        if (isReached(human))
            reached.add(human);
    for (int human : reached)
        humanHurt(team, human, damage, 0, nullptr, kind, false);
}

void BattleField::dropBlood(BattleTeam& team, int human, double damage, HitKind kind)
{
    damage = switches.noHurt ? 0 : std::max(damage, 0.0);
    team.hp[human] = std::max(team.hp[human] - damage, 0.0);
    tell(&BattleObserver::dropBlood, team, human, damage, kind);
}

// Health above the maximum, which bonuses can give, is kept.
void BattleField::addBlood(BattleTeam& team, int human, double health)
{
    health = std::max(health, 0.0);
    double& hp = team.hp[human];
    hp = std::max(hp, std::min(hp + health, team.unit(human).maxHp));
    tell(&BattleObserver::addBlood, team, human, health);
}

// A change of more than 10 counts as points, any other as a share of the maximum.
void BattleField::updateHp(BattleTeam& team, double value, bool heroOnly)
{
    for (int human : team.alive) {
        if (heroOnly && human != HumanSet::hero)
            continue;
        const double health = std::ceil(value) > 10 ? value : team.unit(human).maxHp * value;
        if (health > 0)
            addBlood(team, human, health);
        else
            dropBlood(team, human, -health, HitKind::plain);
    }
    if (value < 0)
        checkHumanDead(team);
}

// What the team's shield lets through.
double BattleField::absorbHurt(BattleTeam& team, double damage)
{
    if (team.absorbHurt <= 0)
        return damage;
    const double taken = std::min(team.absorbHurt, damage);
    team.absorbHurt -= taken;
    tell(&BattleObserver::absorb, team);
    if (team.absorbHurt <= 0)
        tell(&BattleObserver::endShield, team);
    return damage - taken;
}

void BattleField::checkHumanDead(BattleTeam& team)
{
    for (int human : team.alive)
        if (team.hp[human] <= 0)
            humanDead(team, human);
    allDead(team);
}

void BattleField::humanDead(BattleTeam& team, int human)
{
    const int slot = team.slot[human];
    removeHuman(team, human);
    coverPos(team, slot);
}

void BattleField::removeHuman(BattleTeam& team, int human)
{
    tell(&BattleObserver::deadRemove, team, human);
    team.removeHuman(human);
    if (team.covering.empty())
        takeCells(team, team.point);
    if (BattleStatistics::Team* counts = statisticsOf(team)) {
        if (human == HumanSet::hero)
            counts->heroDead = team.heroId;
        else
            counts->soldierDead = counts->soldierDead.value_or(0) + 1;
    }
}

void BattleField::allDead(BattleTeam& team)
{
    if (!team.alive.empty())
        return;
    team.removeTag = true;
    ++team.shakes;
}

// After a turn, or when it can move again, a team closes the gaps in its first block column and in the middle one.
void BattleField::checkAbleCover(BattleTeam& team)
{
    if (team.alive.soldiers().empty())
        return;
    auto closeGaps = [&](int column) {
        std::uint32_t taken = 0;
        for (int human : team.alive)
            taken |= (human == HumanSet::hero ? 0b111u << (team.slot[human] - 1) : 1u << team.slot[human]);
        for (int slot = column * 5 - 4; slot <= column * 5; ++slot)
            if (!(taken >> slot & 1))
                coverPos(team, slot);
    };
    closeGaps(team.firstRow);
    closeGaps(2);
}

// A soldier from behind moves up to a gap, and another one from behind takes the place that he left.
void BattleField::coverPos(BattleTeam& team, int slot)
{
    const bool isLast = team.direction == TeamDirection::back ? slot > 10 : slot < 6;
    if (!team.checkCover() || isLast || team.alive.soldiers().count() < fewestToCover)
        return;
    if (const int left = moveUp(team, slot))
        moveUp(team, left);
}

// The nearest soldier behind a place runs there. Answers the place that he left, or 0.
int BattleField::moveUp(BattleTeam& team, int slot)
{
    int mover = BattleTeam::nobody;
    double nearest = 0;
    for (int human : team.alive.soldiers().without(team.covering)) {
        const int behind = columnOf(team.slot[human]) - columnOf(slot);
        if (team.direction == TeamDirection::back ? behind <= 0 : behind >= 0)
            continue;
        const double distance = getDistanceInTeam(slot, team.slot[human]);
        if (mover == BattleTeam::nobody || distance < nearest) {
            mover = human;
            nearest = distance;
        }
    }
    if (mover == BattleTeam::nobody)
        return 0;
    const int left = team.slot[mover];
    const double seconds = nearest / soldierCoverSpeed;
    team.covering.add(mover);
    team.setIndex(mover, slot);
    actions.add(seconds, {.what = TimedAction::What::endCover, .human = mover, .team = &team});
    tell(&BattleObserver::coverPos, team, mover, seconds);
    return left;
}

// He stands where his place is now: the team may have turned while he ran.
void BattleField::endCover(BattleTeam& team, int human)
{
    team.covering.remove(human);
    tell(&BattleObserver::setIndex, team, human);
    takeCells(team, team.point);
}

}
