/*
 * Declares the requests about account links: one fetches BindInfo, the others send a Binding and
 * carry its change into the player's Ledger.
 */
#pragma once

#include "session/rules/agreed.h"
#include "setting/rules/binding.h"

// How accounts of other networks are linked to the player's.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, BindInfo> viewBinding{"UserAction.MbAccountsBindingView"};
// Only the type decides which entry is set; bind_uid and the token don't enter into it.
inline constexpr Agreed<Binding> bindAccount{"UserAction.MbAccountsBinding",
                                             [](Ledger& me, const Binding& account) { setBound(me, account, true); }};
inline constexpr Agreed<Binding> unbindAccount{
    "UserAction.MbAccountsUnbinding", [](Ledger& me, const Binding& account) { setBound(me, account, false); }};

}
