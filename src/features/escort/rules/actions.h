#pragma once

#include "escort/rules/escort.h"
#include "session/rules/agreed.h"

// What can be asked of the treasure's carts. Of what he could set out with, some answers bring a part anew.

namespace vq::action
{

inline constexpr Agreed<NoParams, EscortView> viewEscort{"EscortAction.view"};
inline constexpr Agreed<NoParams, EscortLoad> viewEscortLoad{"EscortAction.escortView"};
inline constexpr Agreed<NoParams, Value> refreshEscortBox{"EscortAction.refreshBox"};
inline constexpr Agreed<EscortBox> buyEscortBox{"EscortAction.buyBox"};
inline constexpr Agreed<EscortGold, Value> buyEscortGold{"EscortAction.buyEscortGold"};
inline constexpr Agreed<OfEscortPlayer> inviteEscort{"EscortAction.inviteUser"};
inline constexpr Agreed<OfEscortPlayer, Value> viewEscortPrey{"EscortAction.robView"};
inline constexpr Agreed<NoParams> endEscortRest{"EscortAction.clearTime"};

}
