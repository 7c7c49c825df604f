#pragma once

#include "core/observable.h"
#include "game/server_action.h"
#include "shop/rules/shop.h"

namespace vq
{

// A shop as its page sees it. Most are an ExchangeShop; one that is different in more than its row derives from this.
class Shop
{
public:
    explicit Shop(std::string key) : key_(std::move(key)) {}
    virtual ~Shop() = default;
    Shop(const Shop&) = delete;

    // Its row in the table of shops.
    const std::string& key() const { return key_; }
    Observable<Shelf> shelf;
    // What the player sees of his money there, where its row can't say.
    virtual std::vector<std::string> coins() const { return {}; }

    // Asks for what stands there now.
    virtual void load() = 0;
    // The player has agreed and can pay.
    virtual void buy(const ShopOffer& offer, int count) = 0;
    virtual void refresh() {}

private:
    std::string key_;
};

// What buying sends, and what it is about.
struct ShopPurchase : std::map<std::string, Value> {
    ShopPurchase(const ShopOffer& what, int howMany = 1) : map(what.order), offer(what), count(howMany) {}

    ShopOffer offer;
    int count;
};

// What the page is opened with: a window of its own or one in a TabbedWindow, which lets it load the goods by itself.
struct ShopArgs {
    Shop* shop = nullptr;
    bool load = false;
    std::string aside; // the path of a view that stands at the left of the goods
};

// One that sells a table of goods for earned coins.
class ExchangeShop final : public Shop
{
public:
    // `window` is the path under which the page stands when it is opened by itself.
    ExchangeShop(MgrBase& manager, const ShopWire& wire, std::string window);

    // Opens it once its goods are known.
    void open();

    void load() override;
    void buy(const ShopOffer& offer, int count) override;
    void refresh() override;

private:
    ServerAction<NoParams, Value>::How look();
    ShopDealings refreshedFrom(Ledger& me, const Value& answer) const;
    void take(const Value& answer);
    void bought(const ShopPurchase& order, const ShopReceipt& told);

    MgrBase& manager_;
    const ShopWire& wire_;
    std::string window_;
    ShopDealings dealings_;
    const ServerAction<NoParams, Value> view_, renew_, refresh_;
    const ServerAction<ShopPurchase, Value> buy_;
};

}
