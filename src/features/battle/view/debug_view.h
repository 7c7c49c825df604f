#pragma once

#include "sim/battle.h"

namespace vq
{

class BattleMainView;
class BattleSetMgr;

// The fight's switches as developers have set them.
sim::BattleSwitches debugSwitches(const BattleSetMgr& set);

// Lays the developers' tools over a battle.
void addDebugView(BattleMainView& main);

}
