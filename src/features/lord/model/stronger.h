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

// The same for one whose reply names the lord's new power.
template <class Asked>
auto strongerBy(void (*rule)(Ledger&, const Asked&))
{
    return [rule](Ledger& me, const Asked& asked, const auto& got) {
        rule(me, asked);
        if (got.sword)
            me.mine<Lord>().sword = *got.sword;
    };
}

}
