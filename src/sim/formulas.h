#pragma once

#include "sim/battle_team.h"

namespace vq::sim
{

struct Blow {
    double damage = 0;
    HitKind kind = HitKind::plain;
};

// What one figure's blow does to another at a step. `slot` is the attacker's place in its block.
Blow normalAttack(const Unit& attacker, int slot, const Unit& target, int frameIndex);

// What a hero's skill does to figures with these bonuses and this defence.
Blow skillAttack(const SkillEffect& effect, const Unit& caster, const Bonuses& target, double defence, int frameIndex);

// What a lord's skill does.
double lordAttack(const LordEffect& effect, const LordProperty& lord, const Bonuses& target, double defence,
                  bool inPremiseState, int frameIndex);

}
