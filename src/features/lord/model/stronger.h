#pragma once

#include "lord/rules/lord.h"
#include "session/rules/ledger.h"

// How the lord's managers make the rule of an action of a plain one.

namespace vq
{

// For an action that changes only what its parameters say.
template <class Asked>
auto by(void (*rule)(Ledger&, const Asked&))
{
    return [rule](Ledger& me, const Asked& asked, const auto&) { rule(me, asked); };
}

// Of a reply that may name the lord's new power.
void takeSword(Ledger& me, const auto& got)
{
    if (got.sword)
        me.mine<Lord>().sword = *got.sword;
}

// The same as `by` for an action with such a reply.
template <class Asked>
auto strongerBy(void (*rule)(Ledger&, const Asked&))
{
    return [rule](Ledger& me, const Asked& asked, const auto& got) {
        rule(me, asked);
        takeSword(me, got);
    };
}

}
