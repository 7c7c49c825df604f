/*
 * Applies buffs to teams, lets them tick and takes them back. Each running buff is an entry in the
 * shared `buffs` list: addBuff puts it there, updateBuffs counts it down, and both hand it to
 * handleBuff, which does the work for start, tick and end alike. The start raises the team's
 * counters and bonuses, and the end lowers them again by the same amounts. Ending only marks an
 * entry; updateBuffs erases it later, so indices stay good while one buff ends or adds others.
 * Lasting bonuses skip the list.
 */
#include "sim/battle_field.h"

#include <algorithm>
#include <cmath>

namespace vq::sim
{

namespace
{

constexpr int stateLevel = 10; // a state buff takes hold below it

// With sign 0, as at a tick, nothing changes. The end has to pass the same heroOnly as the start,
// or the soldiers' bonuses would no longer balance.
void addBonuses(BattleTeam& team, const Bonuses& part, int sign, bool heroOnly)
{
    auto field = [&](const char*, double Bonuses::*bonus) {
        team.hero.bonuses.*bonus += part.*bonus * sign;
        if (!heroOnly)
            team.soldier.bonuses.*bonus += part.*bonus * sign;
    };
    Bonuses::fields(field);
}

bool freezes(BuffState state)
{
    return state == BuffState::stone || state == BuffState::ice;
}

void count(int& counter, int change)
{
    // Several buffs can hold one counter, so a ban is lifted only when the last of them ends.
    counter = std::max(counter + change, 0);
}

}

// How many of a buff run on the team.
int BattleField::getBuffStack(const BattleTeam& team, const BuffRow& row) const
{
    return static_cast<int>(std::count_if(buffs.begin(), buffs.end(), [&](const BuffTicker& buff) {
        // Rows are compared by address: two rows with equal contents count as different buffs.
        return buff.team == &team && buff.row == &row && !buff.ended;
    }));
}

void BattleField::addBuff(BattleTeam& team, const BuffRow& row, bool heroOnly)
{
    if ((!row.positive && team.inbuff > 0) || getBuffStack(team, row) >= row.stackLimit ||
        (row.type == BuffType::state && row.ppLv >= stateLevel))
        return;
    tell(&BattleObserver::addBuff, team, row, heroOnly);
    const double interval = row.interval.value_or(row.dTime);
    // The ticks are rounded up: a dTime of 5 with an interval of 2 gives 3 ticks and so about 6
    // seconds. Without an interval of its own the buff has one tick, which is its end.
    const BuffTicker buff{&team, &row, heroOnly, interval, interval, std::ceil(row.dTime / interval)};
    buffs.push_back(buff);
    handleBuff(buff, BuffMoment::start);
}

// A buff acts at once and then at every tick; the last one ends it. Those that a tick adds wait for the next step.
void BattleField::updateBuffs()
{
    bool someOver = false;
    for (std::size_t i = 0, known = buffs.size(); i < known; ++i) {
        BuffTicker& buff = buffs[i];
        // A buff whose team is gone is dropped without its end being handled.
        if (buff.ended || buff.team->invalid) {
            someOver = true;
            continue;
        }
        buff.left -= stepTime;
        if (buff.left > 0)
            continue;
        // What the last step overshot is not carried over: an interval of 1 second takes 31 steps,
        // which is 1.023 seconds.
        buff.left = buff.interval;
        buff.ended = --buff.times <= 0;
        // Handed on as a copy, because a buff added meanwhile may move the list's storage and
        // leave the reference dangling.
        handleBuff(BuffTicker(buff), buff.ended ? BuffMoment::end : BuffMoment::tick);
    }
    if (someOver)
        std::erase_if(buffs, [](const BuffTicker& buff) { return buff.ended || buff.team->invalid; });
}

void BattleField::endBuffs(BattleTeam& team, bool harmfulOnly)
{
    for (std::size_t i = 0; i < buffs.size(); ++i) {
        if (buffs[i].team != &team || buffs[i].ended || (harmfulOnly && buffs[i].row->positive))
            continue;
        // Marked before it is handled, so that it can't be ended twice and the stack reported to
        // the observer no longer includes it.
        buffs[i].ended = true;
        handleBuff(BuffTicker(buffs[i]), BuffMoment::end);
    }
}

void BattleField::handleBuff(const BuffTicker& buff, BuffMoment moment)
{
    BattleTeam& team = *buff.team;
    const BuffRow& row = *buff.row;
    const bool ends = moment == BuffMoment::end;
    const int sign = ends ? -1 : moment == BuffMoment::start ? 1 : 0;

    if (!row.move)
        count(team.noMoving, sign);
    if (row.breakAct && !ends)
        ++team.shakes;
    if (!row.skill) {
        count(team.noSkill, sign);
        tell(&BattleObserver::setSkillUnable, team, team.noSkill != 0, row.dTime);
        if (team.noSkill == 0)
            checkAbleCover(team);
        else
            ++team.shakes;
    }
    if (!row.attack)
        count(team.noAttacking, sign);
    if (row.inbuff) {
        count(team.inbuff, sign);
        if (!ends)
            endBuffs(team, true);
    }
    if (row.nonPh)
        count(team.nonPh, sign);
    if (row.nonMh)
        count(team.nonMh, sign);
    if (row.type == BuffType::state)
        handleState(buff, sign);
    if (ends && (!row.move || row.attackedReact) && team.checkCover())
        checkAbleCover(team);

    // Health and anger come at the start and at each tick but the last: 3 ticks give three
    // portions, the first at once.
    if (!ends && row.effect.hp != 0)
        updateHp(team, row.effect.hp, buff.heroOnly);
    if (!ends && row.effect.anger != 0)
        addAnger(team, row.effect.anger, false);
    if (moment == BuffMoment::start && team.hasHero())
        team.absorbHurt += team.hero.stats.atkM * row.effect.ab;
    addBonuses(team, row.effect, sign, buff.heroOnly);
    if (ends)
        tell(&BattleObserver::removeBuff, team, row, buff.heroOnly, getBuffStack(team, row));
}

void BattleField::handleState(const BuffTicker& buff, int sign)
{
    BattleTeam& team = *buff.team;
    const BuffState state = buff.row->state;
    if (freezes(state)) {
        count(team.noAction, sign);
        showFrozen(buff);
        if (team.noAction == 0)
            team.state = TeamState::stand;
    } else if (state == BuffState::sleep || state == BuffState::coma) {
        team.state = TeamState::stand;
    }
    team.buffState[static_cast<std::size_t>(state)] += sign;
}

void BattleField::showFrozen(const BuffTicker& buff)
{
    if (!observer || !freezes(buff.row->state))
        return;
    // When the last freeze is over everybody is released, even if that buff was for the hero only.
    for (int human : buff.team->alive)
        if (!buff.heroOnly || human == HumanSet::hero || buff.team->noAction == 0)
            tell(&BattleObserver::setPause, *buff.team, human, buff.team->noAction > 0);
}

// For the rest of the battle.
void BattleField::addPlusBuff(BattleTeam& team, const SkillEffect& effect, bool heroOnly)
{
    for (int human : team.alive)
        if (!heroOnly || human == HumanSet::hero)
            team.addHpLimit(human, effect.hp);
    addBonuses(team, effect, 1, heroOnly);
}

}
