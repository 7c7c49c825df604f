#include "shop/model/shop.h"

#include "bag/model/gained.h"

namespace vq
{

ExchangeShop::ExchangeShop(MgrBase& manager, const ShopWire& wire, std::string window)
    : Shop(wire.shop), manager_(manager), wire_(wire), window_(std::move(window)),
      view_(manager, AgreedView<NoParams, Value>(wire.view), look()),
      renew_(manager, AgreedView<NoParams, Value>(wire.renewal ? wire.renewal : wire.view), look()),
      refresh_(manager, wire.refresh ? wire.refresh : "",
               {.rule =
                    [this](Ledger& me, auto&, auto& answer) {
                        payRefresh(me, shelfOf(me, wire_, refreshedFrom(me, answer)));
                        takeCoins(me, wire_, wire_.coins, answer);
                    },
                .done =
                    [this](auto&, auto& answer) {
                        ++dealings_.refreshes;
                        take(answer);
                    }}),
      buy_(manager, wire.buy,
           {.rule =
                [&wire](Ledger& me, auto& order, auto& answer) {
                    me.pay(order.offer.price, order.count);
                    me.grant(readWire<ShopReceipt>(answer, wire.shop).goods(order.offer, order.count));
                    takeCoins(me, wire, wire.coinsLeft, answer);
                },
            .done = [this](auto& order, auto& answer) { bought(order, readWire<ShopReceipt>(answer, wire_.shop)); }})
{
}

// It tells a balance, so it waits for whatever else may change that.
ServerAction<NoParams, Value>::How ExchangeShop::look()
{
    return {.rule = [this](Ledger& me, auto&, auto& answer) { takeCoins(me, wire_, wire_.coins, answer); },
            .done = [this](auto&, auto& answer) { take(answer); }};
}

void ExchangeShop::open()
{
    view_({}, manager_, [this](auto&) { manager_.openView(window_, ShopArgs{this}); });
}

void ExchangeShop::load()
{
    renew_();
}

void ExchangeShop::refresh()
{
    refresh_();
}

void ExchangeShop::buy(const ShopOffer& offer, int count)
{
    ShopPurchase order(offer, count);
    if (offer.inNumbers)
        order["buy_num"] = count;
    buy_(order);
}

// The state in which he paid for a refresh, as its price depends on how many he had today. The answer counts them with
// this one, which may be the first of a new day.
ShopDealings ExchangeShop::refreshedFrom(Ledger& me, const Value& answer) const
{
    ShopDealings dealings = dealings_;
    ++dealings.refreshes;
    readDealings(me, wire_, answer, dealings);
    dealings.refreshes = std::max(0, dealings.refreshes - 1);
    return dealings;
}

void ExchangeShop::take(const Value& answer)
{
    readDealings(manager_.game.books, wire_, answer, dealings_);
    shelf = shelfOf(manager_.game.books, wire_, dealings_);
}

void ExchangeShop::bought(const ShopPurchase& order, const ShopReceipt& told)
{
    int& purchases = dealings_.bought[order.offer.id];
    purchases = told.buy_num.value_or(purchases + order.count);
    shelf = shelfOf(manager_.game.books, wire_, dealings_);
    showRewards(manager_.game, {told.goods(order.offer, order.count)});
}

}
