#pragma once

#include "shop/model/shop.h"
#include "store/rules/store.h"

namespace vq
{

inline constexpr const char* storeView = "app.View.store.StoreView"; // the window with all four

// One of the store's shops, with what its `Goods` tell of it.
template <class Goods>
class StoreShop final : public Shop
{
public:
    // `sold` follows a purchase.
    explicit StoreShop(MgrBase& manager, std::function<void(const StoreBought&)> sold = {});

    void load() override;
    void buy(const ShopOffer& offer, int count) override;
    void refresh() override;

private:
    void place();

    MgrBase& manager_;
    Goods goods_;
    const Request<Goods::view> view_;
    const Request<Goods::refresh> refresh_;
    const Request<Goods::buy> buy_;
};

// The four shops behind the store's door. Whether one is open its unlock row says: DAILYSTORE, HEROSTORE, STONESTORE,
// MESTERYSTORE.
class StoreMgr final : public MgrBase
{
public:
    static constexpr const char* key = "MisteryShopMgr";
    explicit StoreMgr(Game& its);

    // An event: something was bought in the mystery shop.
    static constexpr const char* BUY_MYS_ITEM = "MYS_SHOP_BUY_ITEM";

    StoreShop<DailyDeals> deals;
    StoreShop<HeroGoods> heroes;
    StoreShop<SoulStoneSlots> soulStones;
    StoreShop<MysteryGoods> mystery;
};

}
