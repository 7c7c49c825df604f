#pragma once

#include "session/rules/agreed.h"

// The steps of a battle. Which parameters travel is in the row of its kind: battle_order.h writes and reads them. The
// simulation reads what a fight starts from, and each kind tells more of its end than BattleServerResult has, so all of
// it stays as it comes.

namespace vq::action
{

inline constexpr Agreed<Value, Value> beginBattle{"AttackAction.attackPreInfo"};
inline constexpr Agreed<Value, Value> endBattle{"AttackAction.attack"};
inline constexpr AgreedView<Value, Value> viewStoredBattle{"AttackAction.playBack"};

}
