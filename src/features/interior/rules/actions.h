#pragma once

#include "interior/rules/interior.h"
#include "session/rules/agreed.h"

// What can be asked of the affairs of state.

namespace vq::action
{

inline constexpr AgreedRecord<RefreshInterior, Interior> viewInterior{"TaskAction.refreshInterior"};
// The same action, but the player pays for new affairs. So it is never sent again by itself, as `viewInterior` is when
// the list has changed before its answer comes.
inline constexpr Agreed<RefreshInterior, Interior> redrawInterior{
    viewInterior.name,
    [](Ledger& me, const RefreshInterior&, const Interior& drawn) { takeOver(me.mine<Interior>(), drawn); }};
inline constexpr Agreed<InteriorId> acceptInterior{"TaskAction.acceptInterior", vq::acceptInterior};
inline constexpr Agreed<InteriorId> speedInterior{"TaskAction.speedInterior", vq::speedInterior};
inline constexpr Agreed<InteriorId> claimInterior{"TaskAction.getInteriorReward", vq::claimInterior};

}
