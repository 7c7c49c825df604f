/*
 * Ties the requests about surprise boxes, and the push about their state, to the types they carry.
 * Opening a box brings its change of the ledger along, while the payment for more helps is a rule
 * that MisteryBoxMgr adds.
 */
#pragma once

#include "session/rules/agreed.h"
#include "surprise/rules/boxes.h"

// What can be done with surprise boxes, and what their owner hears.

namespace vq::action
{

inline constexpr AgreedView<NoParams, SurpriseBoxes> viewSurpriseBoxes{"FeedAction.viewSurpriseBox"};
inline constexpr Agreed<OfBox> helpSurpriseBox{"FeedAction.helpSurpriseBox"};
inline constexpr Agreed<NoParams, HelpsBought> buySurpriseHelp{"FeedAction.buySurpriseHelp"};
// Grants what the answer lists rather than reckoning the goods here.
inline constexpr Agreed<OfBox, BoxGoods> openSurpriseBox{
    "FeedAction.getSurpriseBox", [](Ledger& me, const OfBox&, const BoxGoods& got) { me.grant(got.item_list); }};

}

namespace vq::push
{

inline constexpr AgreedPush<BoxStatus> surpriseBox{SOCKET_STP::MYSTERY_BOX_STATUS};

}
