#pragma once

#include "peerage/rules/peerage.h"
#include "session/rules/agreed.h"

// What a lord can ask for as a peer.

namespace vq::action
{

inline constexpr AgreedView<NoParams, NobilityView> viewNobility{"LordAction.nobilityView"};
inline constexpr Agreed<ShowNobility> showNobility{"LordAction.showNobility"};
inline constexpr Agreed<NobilityShopping, PeerageGoods> buyAsPeer{"LordAction.nobilityShopping", vq::buyAsPeer};

}

namespace vq::push
{

// Its `type` says what it is about: a CommonRefresh, with more for some.
inline constexpr AgreedPush<Value> commonRefresh{SOCKET_STP::COM_REFRESH_INF};

}
