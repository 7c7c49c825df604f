#pragma once

#include "game/server_action.h"
#include "island/rules/actions.h"
#include "shop/model/shop.h"

namespace vq
{

// What the islands pay beside the loot: the day's chests and tasks, the reward for medals, the shop for their coins,
// the ranking. And the protection that diamonds buy.
class IslandPrizesMgr final : public MgrBase
{
public:
    static constexpr const char* key = "islandPrizes";
    static constexpr const char *shopView = "app.View.resIsland.WorldShopView",
                                *yieldView = "app.View.resIsland.IslandRewardView",
                                *rankingView = "app.View.resIsland.IslandRankView";
    explicit IslandPrizesMgr(Game& its);
    void onLogin(const LoginBlocks&, Hold) override;

    MedalReward forMedals;
    ExchangeShop shop;
    // Something has ripened on the player's points that he could fetch.
    Observable<bool> yieldWaits{false};

    const Request<action::takeIslandPrize> takeDaily;
    const Request<action::takeIslandTask> takeTask;
    const Request<action::viewMedalReward> viewForMedals{*this, {.silent = true}};
    const Request<action::viewYield> viewYield;
    const Request<action::buySafeTime> buySafeTime;
    const Request<action::rankIslanders> ranking{*this};

private:
    void showCoach();
    void lookForYield();
};

}
