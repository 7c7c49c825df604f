#pragma once

#include "session/rules/agreed.h"
#include "vip/rules/vip.h"

// What the player can ask for as a VIP. His standing is the server's to count.

namespace vq::action
{

inline constexpr Agreed<UseVipItem, VipStanding> useVipTime{"FeedAction.activateVip", useVipItem<ItemType::VIPA>};
inline constexpr Agreed<UseVipItem, VipStanding> useVipPoints{"FeedAction.addVipPoint", useVipItem<ItemType::VIPC>};

inline constexpr AgreedView<NoParams, VipTime> viewVipTime{
    "FeedAction.vipView", [](Ledger& me, const NoParams&, const VipTime& left) { takeOverTime(me, left); }};
inline constexpr AgreedView<NoParams, SvipStanding> viewSvip{
    "FeedAction.svipView", [](Ledger& me, const NoParams&, const SvipStanding& told) { takeOverSvip(me, told); }};
inline constexpr AgreedView<NoParams, VipGiftsTold> viewVipGifts{
    "FeedAction.vipLevelGiftView",
    [](Ledger& me, const NoParams&, const VipGiftsTold& told) { takeOverGifts(me, told); }};

inline constexpr Agreed<OfLevel, VipGiftContent> takeVipGift{"FeedAction.getVipGift", vq::takeVipGift};
inline constexpr Agreed<OfLevel, Claimed> takeSvipReward{"FeedAction.getSvipReward", vq::takeSvipReward};

// The nine cards of today, and what a draw has won.
inline constexpr AgreedView<LotteryKind, std::vector<LotteryPrize>> viewVipCards{"FeedAction.vipLotteryView"};
inline constexpr Agreed<LotteryKind, VipGiftContent> drawVipCard{"FeedAction.vipLottery", takeLotteryPrize};

}
