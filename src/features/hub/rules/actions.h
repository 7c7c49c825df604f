/*
 * Ties each request and push about the king's boxes to its name and its types. Opening a box also
 * names takeBox, the rule that books its contents.
 */
#pragma once

#include "hub/rules/gifts.h"
#include "session/rules/agreed.h"

// What can be done with the king's boxes.

namespace vq::action
{

inline constexpr AgreedView<NoParams, KingBoxes> viewKingBoxes{"FeedAction.kingBoxView"};
inline constexpr Agreed<BoxId, PickedUp> pickUpKingBox{"FeedAction.pickUp"};
inline constexpr Agreed<BoxId, BoxContents> openKingBox{"FeedAction.getBox", takeBox};
inline constexpr Agreed<BoxId> abandonKingBox{"FeedAction.abandBox"};

}

namespace vq::push
{

inline constexpr AgreedPush<BoxNews> kingBox{SOCKET_STP::KING_BOX_STATUS, besideType};

}
