#pragma once

#include "fairy/rules/actions.h"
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

    const Request<action::callFairy> fairyCall;
    const Request<action::buyKingCall> buyKingCall;
    const Request<action::collectFairy> collectFairyOne;
    const Request<action::collectFairies> collectFairy;
    const Request<action::lockFairy> lockFairy{*this};
    const Request<action::unlockFairy> unlockFairy{*this};
    const Request<action::openFairyCells> unlockStoreSpace;
    const Request<action::combineFairies> spriteCombine;
    const Request<action::wearFairy> setHeroFairy;
    const Request<action::takeOffFairy> unSetHeroFairy;
    const Request<action::moveFairy> changeFairyPosition{*this};
    const Request<action::exchangeFairy> exchangeFairy;
    // Gives these orders one after the other. A refusal is told once, and ends them.
    void combine(std::vector<CombineFairies> orders);

    // ---- The windows

    void openSummonSpriteView();
    void openExchangeSpriteView();
    // Shows the hero that is named, or the best.
    void openWarehouseSpriteView(const std::string& hero = {});

private:
    void collect(Ledger& me, const FairyNews& news);
    void whenKnown(std::function<void()> step);

    const Request<action::viewFairies> openFairyView_;
    FairyExchange exchange_{*this};
    std::vector<Fairy> gone_;
    bool known_ = false;
};

}
