/*
 * Ties each server action of the factory to its parameters, its answer and the rule that changes
 * the ledger; viewFactory has no rule, as it brings the whole record.
 */
#pragma once

#include "factory/rules/factory.h"
#include "session/rules/agreed.h"

// What friends do for each other's diamond factories.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Factory> viewFactory{"FriendAction.giftView"};
inline constexpr Agreed<SendGifts> sendGifts{"FriendAction.sendGift", vq::sendGifts};
// What was in the gift is known from the answer alone, so the rule gets that and not the
// parameters.
inline constexpr Agreed<NoParams, GiftFound> collectGift{
    "FriendAction.getGift", [](Ledger& me, const NoParams&, const GiftFound& found) { vq::collectGift(me, found); }};
inline constexpr Agreed<OfCombination> combineParts{"FriendAction.combineDiamond", combine};
inline constexpr Agreed<NoParams, OfCombination> takeDiamonds{"FriendAction.getCombineDiamond", vq::takeDiamonds};

}
