#pragma once

#include "lord/rules/attributes.h"
#include "session/rules/ledger.h"

// How strong the lord is, and what his army has of it.

namespace vq
{

// What a lord of this level has without anything.
LordAttributes baseAttributes(Tables& tables, int level);
// What his gear adds. Each kind of gear is one line among `gear` in power.cpp.
LordAttributes getLordAddAttr(Ledger& me);
// The part of it that the pieces in his slots add.
LordAttributes equipmentBonus(Ledger& me);
// What he has without anything, and all that his gear adds.
LordAttributes lordAttributes(Ledger& me);

// What a hero or a soldier gets on top from his lord.
struct UnitBonus {
    double atk_p = 0, atk_m = 0, def_p = 0, def_m = 0, hp = 0;

    static void fields(auto& f)
    {
        f("atk_p", &UnitBonus::atk_p);
        f("atk_m", &UnitBonus::atk_m);
        f("def_p", &UnitBonus::def_p);
        f("def_m", &UnitBonus::def_m);
        f("hp", &UnitBonus::hp);
    }
};
// In whole numbers, by the shares in the hero's row (`hero_coe`).
UnitBonus heroBonus(const LordAttributes& lord, const std::map<std::string, double, std::less<>>& shares);
// Unrounded. Soldier "S7" is of type 2: the types go round from 1 to 5.
inline constexpr int soldierTypes = 5;
UnitBonus soldierBonus(Tables& tables, const LordAttributes& lord, int soldierType);

// The player's combat power. Each thing that counts is one line among `strengths` in power.cpp. The server works it
// out after every request and tells it when it has changed.
std::int64_t swordOf(Ledger& me);

// The lord as a battle's start data has him, with those of these skills that he knows.
Value battleLord(Ledger& me, const std::vector<std::string>& skills);

}
