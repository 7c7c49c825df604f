#pragma once

#include "game/server_action.h"
#include "island/rules/day.h"
#include "island/rules/island.h"
#include "island/rules/ranking.h"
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

    const ServerAction<TakeDaily, Claimed> takeDaily;
    const ServerAction<OfIslandTask, Claimed> takeTask;
    const ServerAction<DailyOf> viewForMedals;
    const ServerAction<NoParams, IslandYield> viewYield;
    const ServerAction<NoParams> buySafeTime;
    const ServerAction<IslandRankPage, IslandRanking> ranking;

private:
    void showCoach();
    void lookForYield();
};

}
