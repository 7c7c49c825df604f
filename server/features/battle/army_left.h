#pragma once

#include "server/features/battle/battles.h"

// On the expeditions nobody heals: what an army has left is kept from battle to battle.

namespace vq::server
{

struct ArmyLeft {
    HeroStates heroes; // wounds and rage, of those who have fought
    int soldiers = 0;  // who still follow him, whatever their kind

    bool hasFallen(const std::string& hero) const;

    static void fields(auto& f)
    {
        f("heroes", &ArmyLeft::heroes);
        f("soldiers", &ArmyLeft::soldiers);
    }
};
// The player's, in a mode whose soldiers come from a pool.
ArmyLeft& armyLeft(Call& call, FormationProxyType mode);

// The soldiers that he hires next go there: the order names no pool, so it is the one that he has seen last.
void lookAtPool(Call& call, FormationProxyType mode);

// Takes what a battle has cost him.
void wearDown(Call& call, FormationProxyType mode, const Fight& fight);

void addSoldierPools(Actions& actions);

}
