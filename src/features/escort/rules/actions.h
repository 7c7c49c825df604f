/*
 * Ties each request about the escort to its name on the server, with what it sends and what it
 * brings back. Refreshing the box and buying gold bring EscortLoadNews, whose fields may be
 * absent, so their answers amend a load and can't stand for one.
 */
#pragma once

#include "escort/rules/escort.h"
#include "session/rules/agreed.h"

// What can be asked of the treasure's carts.

namespace vq::action
{

inline constexpr AgreedView<NoParams, EscortView> viewEscort{"EscortAction.view"};
inline constexpr AgreedView<NoParams, EscortLoad> viewEscortLoad{"EscortAction.escortView"};
inline constexpr Agreed<NoParams, EscortLoadNews> refreshEscortBox{"EscortAction.refreshBox"};
inline constexpr Agreed<EscortBox> buyEscortBox{"EscortAction.buyBox"};
inline constexpr Agreed<EscortGold, EscortLoadNews> buyEscortGold{"EscortAction.buyEscortGold"};
inline constexpr Agreed<OfEscortPlayer> inviteEscort{"EscortAction.inviteUser"};
inline constexpr AgreedView<OfEscortPlayer> viewEscortPrey{"EscortAction.robView"};
inline constexpr Agreed<NoParams> endEscortRest{"EscortAction.clearTime"};

}
