#pragma once

#include "formation/rules/soldiers.h"
#include "server/features/battle/battles.h"

namespace vq::server
{

// Refuses more heroes than the player may place. The limit falls again when VIP time is over.
void requireRoom(Call& call, std::size_t heroes);
// Checks slots, heroes, their number and their soldiers, and keeps it.
void saveFormation(Call& call, const SetFormation& formation);

// Puts heroes on the slots of the first preset, each in his usual row and with the soldiers that suit him.
void prepareFormation(Call& call, const Placement& placed);

// The number of the one that he has saved last for a mode.
int formInUse(Call& call, FormationProxyType mode);

// The player's camp as one of his formations has it; while he has saved none for this mode, as his first preset has it.
// Refuses when nobody stands there either. Those of a pool bring what their battles have left of them (army_left.h).
BattleSide armyOf(Call& call, FormationProxyType mode, int form = 1, SoldierRule soldiers = SoldierRule::full);
// The same for teams that fight only once, and aren't saved.
BattleSide armyOf(Call& call, const SlotArrangement& teams);
// The power of those heroes of the caller's who stand in it.
std::int64_t powerIn(Call& call, const BattleSide& side);
// Gives heroes and soldiers so much more of what is named: 0.15 for 15 %.
void strengthen(BattleSide& side, const std::map<std::string, double>& shares);
// The same for both kinds of attack.
void strengthen(BattleSide& side, double more);

}
