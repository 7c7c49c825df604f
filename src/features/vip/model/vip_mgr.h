#pragma once

#include "game/server_action.h"
#include "vip/rules/actions.h"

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
    const Request<action::useVipTime> activateVip;
    const Request<action::useVipPoints> addVipPoint;
    // Ask anew for his VIP time, for his SVIP level, and for the gifts and draws.
    const Request<action::viewVipTime> initVip{*this, {.silent = true}};
    const Request<action::viewSvip> initSVip{*this, {.silent = true}};
    const Request<action::viewVipGifts> requestVipGiftData{*this, {.silent = true}};

    const Request<action::takeVipGift> getVipGift;
    const Request<action::takeSvipReward> getSVipReward;
    const Request<action::viewVipCards> getVipLotteryItems{*this};
    const Request<action::drawVipCard> getVipLotteryItem{*this};

    // All items of VIP time or of points, the larger ones first.
    std::vector<std::string> itemsOf(ItemType type) const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void followTime(std::int64_t until);
    void followGifts();

    Owner untilEnd_, untilGiftEnds_;
    bool runs_ = false; // VIP time
};

}
