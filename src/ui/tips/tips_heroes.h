#pragma once

#include "hero/rules/hero.h"
#include "ui/tips/tips.h"

namespace vq
{

// Who can have a skill: a hero, the lord, or the soldiers of a legion.
enum class SkillOwner { hero, lord, legion };

// A skill at one level, and what the next one brings.
struct SkillTips {
    std::string id; // "SK501_H1" of a hero, "SK3" of the lord
    int lv = 1;
    SkillOwner owner = SkillOwner::hero;
    std::string missing;          // what the player still has to do for it
    std::function<void()> unlock; // what the button for that does; without it there is none
    bool canUnlock = true;
};
void explain(QEIconTips& tips, const SkillTips& skill);

// What a skill does at a level, a line for each thing; nothing when it has no such level.
std::vector<std::string> skillEffects(const std::string& id, int lv, SkillOwner owner);

// One of the player's heroes with his soldiers.
struct HeroTips {
    const Hero& hero;
};
void explain(QEIconTips& tips, const HeroTips& its);

// How much of the lord's strength a hero takes over.
struct HeroShareTips {
    std::string id;
};
void explain(QEIconTips& tips, const HeroShareTips& hero);

// The soldiers in a box.
struct SoldierBoxTips {
    std::string id;
    std::map<std::string, std::int64_t> soldiers;
};
void explain(QEIconTips& tips, const SoldierBoxTips& box);

}
