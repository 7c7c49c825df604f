#pragma once

#include "formation/rules/soldiers.h"
#include "server/features/battle/battles.h"

namespace vq::server
{

// Checks slots, heroes, their number and their soldiers, and keeps it.
void saveFormation(Call& call, const SetFormation& formation);

// The player's camp as one of his formations has it. Refuses when nobody stands there.
BattleSide armyOf(Call& call, FormationProxyType mode, int form, SoldierRule soldiers, int pool = 0);

}
