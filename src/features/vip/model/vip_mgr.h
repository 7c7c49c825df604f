#pragma once

#include "bag/rules/requests.h"
#include "game/server_action.h"
#include "vip/rules/vip.h"

namespace vq
{

// The player's VIP time, points and level, what he gets for them, and his SVIP level. Whether VIP time runs and what it
// allows, the functions of the rules tell: checkVipEnabled(game.books), vipEffects(game.books).
class VipMgr final : public MgrBase
{
public:
    static constexpr const char* key = "vipMgr";
    explicit VipMgr(Game& its);

    // An event: the day's first visit was greeted. What else that brings waits behind the greeting.
    static constexpr const char* dayGreeted = "dayGreeted";

    // `until` is written once more when VIP time runs out, so whoever follows that hears of it.
    Vip vip;

    // Each uses one piece of an item, or buys it on the spot.
    const ServerAction<UseVipItem, VipStanding> activateVip, addVipPoint;
    // Ask anew for his VIP time, for his SVIP level, and for the gifts and draws.
    const ServerAction<NoParams, VipTime> initVip;
    const ServerAction<NoParams, SvipStanding> initSVip;
    const ServerAction<NoParams, VipGiftsTold> requestVipGiftData;

    const ServerAction<OfLevel, VipGiftContent> getVipGift;
    const ServerAction<OfLevel, SvipReward> getSVipReward;
    // The nine cards, and what a draw has won.
    const ServerAction<LotteryKind, std::vector<LotteryPrize>> getVipLotteryItems;
    const ServerAction<LotteryKind, VipGiftContent> getVipLotteryItem;

    // All items of VIP time or of points, the larger ones first.
    std::vector<std::string> itemsOf(ItemType type) const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void followTime(std::int64_t until);

    Owner untilEnd_;
};

}
