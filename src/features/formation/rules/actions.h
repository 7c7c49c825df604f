#pragma once

#include "formation/rules/formation.h"
#include "session/rules/agreed.h"

// How formations are looked at and saved. A battle saves the one that it is begun with.

namespace vq::action
{

inline constexpr AgreedView<OfMode, FormationRecord> viewFormation{"AttackAction.viewFormation"};
inline constexpr Agreed<SetFormation, FormationSaved> setFormation{"AttackAction.setFormation", followTeams};
inline constexpr Agreed<SetLordSkill, SkillSlots> setLordSkill{"LordAction.setLordSkill"};
inline constexpr Agreed<BuySoldiers, SoldiersBought> buyPoolSoldiers{"AttackExpeditionAction.buySoldier"};

// The question depends on the kind of battle; see readEnemyFormation for the answer.
inline constexpr AgreedView<Value, Value> scoutEnemy{"AttackAction.enemyFormation"};

}
