#pragma once

#include "expedition/rules/expedition.h"
#include "session/rules/agreed.h"

// What can be done on the two trails. Their battles begin and end as all battles do.

namespace vq::action
{

inline constexpr AgreedView<NoParams, ExpeditionInfo> viewExpedition{
    "AttackExpeditionAction.view",
    [](Ledger& me, const NoParams&, const ExpeditionInfo& told) { me.setHeld("EPG", told.ed_gold); }};
inline constexpr Agreed<NoParams> resetExpedition{"AttackExpeditionAction.reset"};
inline constexpr Agreed<ExpeditionChest, Claimed> openExpeditionChest{
    "AttackExpeditionAction.openBox",
    [](Ledger& me, const ExpeditionChest&, const Claimed& found) { me.grant(found.reward_list); }};

inline constexpr AgreedView<NoParams, AncientInfo> viewRuins{"AttackExpeditionAction.themeView"};
inline constexpr Agreed<NoParams, Claimed> openRuinsChest{"AttackExpeditionAction.themeOpenBox"};

}
