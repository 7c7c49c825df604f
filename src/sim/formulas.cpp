/*
 * Works out the damage of ordinary blows, hero skills and lord skills. All three set attack
 * against defence, let nothing below zero through from that difference, and scale it by bonuses
 * and a spread number. The random numbers are looked up by frame index instead of being drawn in
 * turn, so the order in which blows are computed doesn't shift them.
 */
#include "sim/formulas.h"

#include "sim/random.h"

#include <algorithm>
#include <cfloat>

// Everything here is agreed between client and server to the last bit: keep the order of operations.
static_assert(FLT_EVAL_METHOD == 0, "the fight needs plain doubles: on 32-bit x86 build with -mfpmath=sse -msse2");

namespace vq::sim
{

namespace
{
double byKind(AttackKind kind, double physical, double magic)
{
    return kind == AttackKind::physical ? physical : magic;
}
}

Blow normalAttack(const Unit& attacker, int slot, const Unit& target, int frameIndex)
{
    const SoldierStats &own = attacker.stats, &other = target.stats;
    const Bonuses &up = attacker.bonuses, &down = target.bonuses;

    // Every blow of a step rolls the same number.
    const double crit = std::max(own.crit - other.critR, 0.0), aegis = std::max(other.aegis - own.aegisR, 0.0),
                 dodge = std::max(other.hitR - own.hit, 0.0);
    // atkParams is the weight of a plain blow. With crit 30, aegis 20, dodge 10 and atkParams 140
    // the chances are 0.15, 0.1 and 0.05.
    const double total = crit + aegis + dodge + attacker.atkParams;
    const double critChance = crit / total + up.crit, aegisChance = aegis / total, dodgeChance = dodge / total;
    const double roll = getFixedRandom(frameIndex);
    HitKind kind = HitKind::plain;
    double outcome = 1;
    // The chances are laid end to end, so a crit bonus of 0.1 on top of 0.15 moves aegis up to
    // 0.25 to 0.35 and takes its room from plain blows.
    if (roll <= critChance) {
        kind = HitKind::crit;
        outcome = 1.5 + up.critDmg;
    } else if (roll <= critChance + aegisChance) {
        kind = HitKind::aegis;
        outcome = 0.5;
    } else if (roll <= critChance + aegisChance + dodgeChance) {
        return {0, HitKind::dodge};
    }

    const AttackKind of = own.atkType;
    // The bonus raises only the figure's own attack; the lord's share is added afterwards,
    // unscaled.
    const double attack = byKind(of, own.atkP, own.atkM) * (1 + byKind(of, up.atkP, up.atkM)) +
                          byKind(of, attacker.lord.atkP, attacker.lord.atkM);
    // The target's own defence counts only as far as a bonus raises it.
    double defence = byKind(of, other.defP, other.defM) * byKind(of, down.defP, down.defM) +
                     byKind(of, target.lord.defP, target.lord.defM);

    double typeFactor = 1, heroFactor = 1, flat = 0;
    if (attacker.isHero) {
        flat = own.lv * (target.isHero ? 10.0 : 3.0);
    } else if (target.isHero) {
        // A soldier's blow ignores the hero's defence altogether and is scaled by dmgrateHero
        // instead.
        heroFactor = own.dmgrateHero;
        defence = 0;
    } else {
        // Troop types matter only between soldiers: dmgAdd is looked up by the target's type,
        // dmgRdu by the attacker's.
        typeFactor = 1 + attacker.dmgAdd[target.type] - target.dmgRdu[attacker.type];
        flat = own.dmgelse;
    }

    const double damageFactor = 1 + up.dmg + (own.range == 1 ? down.meleeDmg : own.range == 2 ? down.distDmg : 0);
    const double taken = byKind(of, down.ph, down.mh);
    const double base = std::max(attack - defence, 0.0);
    // The slot shifts the index, so figures of one block differ in spread although they share the
    // roll above.
    const double spread = getFixedRand9_11(frameIndex + slot);
    // The flat part escapes defence and bonuses but not spread and outcome: a base of 200, factor
    // 1.1, flat 60 and a crit of 1.5 give (220 + 60) * 1.5 = 420 at spread 1.
    const double damage = ((base * (damageFactor + taken) * typeFactor) * heroFactor + flat) * spread * outcome;
    return {std::max(damage, 0.0), kind};
}

Blow skillAttack(const SkillEffect& effect, const Unit& caster, const Bonuses& target, double defence, int frameIndex)
{
    const AttackKind of = effect.atkType;
    double attack = byKind(of, caster.stats.atkP, caster.stats.atkM);
    attack *= 1 + byKind(of, caster.bonuses.atkP, caster.bonuses.atkM);
    attack += byKind(of, caster.lord.atkP, caster.lord.atkM);
    // Unlike in normalAttack, the defence counts in full here and a bonus adds to it.
    defence *= 1 + byKind(of, target.defP, target.defM);
    const double taken = 1 + byKind(of, target.ph, target.mh);
    const double surplus = std::max(attack - defence, 0.0);
    const double damage = surplus * effect.dmgR * getFixedRand9_11(frameIndex) * taken;
    // The roll for a heavy blow is a spread number, too, so rates below 0.904 never fire.
    if (getFixedRand9_11(frameIndex + 1) <= effect.doubleRate)
        return {std::max(*effect.dmgBase + damage * effect.dmgMultiple, 0.0), HitKind::crit};
    // dmgBase must be set, as applySkill checks. It is added last, so neither defence, spread nor
    // dmgMultiple touches it.
    return {std::max(*effect.dmgBase + damage, 0.0), HitKind::plain};
}

double lordAttack(const LordEffect& effect, const LordProperty& lord, const Bonuses& target, double defence,
                  bool inPremiseState, int frameIndex)
{
    const AttackKind of = effect.atkType;
    // The premise state strengthens only the part that depends on attack, not dmgBase, which
    // counts as 0 when it is absent.
    const double factor = inPremiseState ? 1 + effect.h : 1;
    const double gap = byKind(of, lord.atkP, lord.atkM) - defence * (1 + byKind(of, target.defP, target.defM));
    return effect.dmgBase.value_or(0) + std::max(gap, 0.0) * effect.dmgR * getFixedRand9_11(frameIndex) * factor;
}

}
