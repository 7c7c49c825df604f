#pragma once

#include "sim/battle_team.h"

#include <span>

namespace vq::sim
{

// What the display hears of a battle, while it happens. Teams stay where they are in memory as long as the battle, and
// their positions, facing, health and anger can be read at any time; a figure is told by its number in its team
// (HumanSet). Durations are seconds of battle time. Nothing that an observer does changes the fight: what it throws is
// thrown on when the step is done.
class BattleObserver
{
public:
    virtual ~BattleObserver() = default;

    // The battle.
    virtual void setArena() {}                     // the player's heroes use their ultimate skills by themselves
    virtual void updateUI() {}                     // about once a second: time, energy and health have changed
    virtual void setAttackingNum(int /*teams*/) {} // at every decision, for the noise of battle
    virtual void battleEnd() {}

    // Teams, monsters and walls.
    virtual void createTeam(const BattleTeam&) {}                        // with all its figures, where it stands
    virtual void showCountDown(const BattleTeam&, double /*seconds*/) {} // a monster or a wall that leaves by itself
    virtual void setPosition(const BattleTeam&, double /*seconds*/) {}   // walks to the next cell
    virtual void dispatchMeet(const BattleTeam&, const BattleTeam& /*target*/) {} // a fight begins
    virtual void dispatchSurround(const BattleTeam&) {} // goes round to an enemy in another row
    virtual void removeTeam(const BattleTeam&) {}       // and drops what its record says
    virtual void updateWallHp(const BattleTeam&, double /*damage*/) {}

    // Figures.
    virtual void setIndex(const BattleTeam&, int /*human*/) {} // takes its place in the block at once
    virtual void coverPos(const BattleTeam&, int /*human*/, double /*seconds*/) {} // runs there to close a gap
    // Strikes: its projectile or blow starts after `delay`. The target is a figure, or nobody for a wall.
    virtual void attack(const BattleTeam&, int /*human*/, const BattleTeam& /*target*/, int /*victim*/,
                        double /*delay*/)
    {
    }
    virtual void dropBlood(const BattleTeam&, int /*human*/, double /*damage*/, HitKind) {}
    virtual void addBlood(const BattleTeam&, int /*human*/, double /*health*/) {}
    virtual void deadRemove(const BattleTeam&, int /*human*/) {}
    virtual void setPause(const BattleTeam&, int /*human*/, bool /*frozen*/) {}

    // Skills and buffs.
    virtual void setAnger(const BattleTeam&) {}
    // The hero winds up. A skill of the player's, also a replayed one, is on its way at once: its wind-up is for the
    // display to show beforehand, while the battle rests.
    virtual void useSkill(const BattleTeam&, const Skill&, SkillCause) {}
    virtual void setNormalScale(const BattleTeam&) {} // the wind-up is over, or was broken off
    // The skill is on its way, and lands on all of them after so many seconds.
    virtual void showHeroEffect(const BattleTeam&, const Skill&, std::span<const BattleTeam* const> /*friends*/,
                                std::span<const BattleTeam* const> /*enemies*/, double /*seconds*/)
    {
    }
    virtual void showLordEffect(const LordSkillRow&, const BattleTeam& /*target*/, double /*seconds*/) {}
    virtual void showLordArea(const LordSkillRow&, const LordTarget&) {}
    virtual void fall(const BattleTeam&) {}
    virtual void shakeScreen() {}
    virtual void addBuff(const BattleTeam&, const BuffRow&, bool /*heroOnly*/) {}
    virtual void removeBuff(const BattleTeam&, const BuffRow&, bool /*heroOnly*/, int /*left*/) {}
    virtual void setSkillUnable(const BattleTeam&, bool /*unable*/, double /*seconds*/) {}
    virtual void immune(const BattleTeam&) {}    // a blow did nothing
    virtual void absorb(const BattleTeam&) {}    // the shield took a blow, or part of it
    virtual void endShield(const BattleTeam&) {} // and is used up
};

}
