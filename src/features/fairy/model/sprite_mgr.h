#pragma once

#include "fairy/rules/fairies.h"
#include "game/server_action.h"
#include "shop/model/shop.h"

namespace vq
{

class SpriteMgr;

// The exchange: fairies for fairy dust, one at a time. It never runs out of them.
class FairyExchange final : public Shop
{
public:
    explicit FairyExchange(SpriteMgr& fairies) : Shop("FAIRYSTORE"), fairies_(fairies) {}

    void load() override;
    void buy(const ShopOffer& offer, int count) override;

private:
    SpriteMgr& fairies_;
};

// The player's fairies, and all that he can do with them.
class SpriteMgr final : public MgrBase
{
public:
    static constexpr const char *key = "SpriteMgr", *summonView = "app.View.Sprite.SummonSpriteView",
                                *warehouseView = "app.View.Sprite.WarehouseSpriteView",
                                *exchangeView = "app.View.Sprite.ExchangeSpriteView";
    explicit SpriteMgr(Game& its);

    // Known once a window of the fairies has been asked for.
    Fairies fairies;
    // Those who have just left the list of the waiting, in its order.
    Signal<const std::vector<Fairy>&> collected;

    // ---- What he can ask for

    const ServerAction<CallFairy, FairyNews> fairyCall;
    const ServerAction<NoParams, FairyNews> buyKingCall;
    const ServerAction<OfFairy, FairyNews> collectFairyOne;
    const ServerAction<NoParams, FairyNews> collectFairy;
    const ServerAction<OfFairy> lockFairy, unlockFairy;
    const ServerAction<OpenCells, FairyNews> unlockStoreSpace;
    const ServerAction<CombineFairies, FairyNews> spriteCombine;
    const ServerAction<FairyOfHero, FairyNews> setHeroFairy, unSetHeroFairy;
    const ServerAction<MoveFairy> changeFairyPostion;
    const ServerAction<ExchangeFairy, FairyNews> exchangeFairy;

    // ---- The windows

    void openSummonSpriteView();
    void openExchangeSpriteView();
    // Shows the hero that is named, or the best.
    void openWarehouseSpriteView(const std::string& hero = {});

private:
    void collect(Ledger& me, const FairyNews& news);
    void whenKnown(std::function<void()> step);

    const ServerAction<NoParams, FairyNews> openFairyView_;
    FairyExchange exchange_{*this};
    std::vector<Fairy> gone_;
    bool known_ = false;
};

}
