/*
 * Runs the store's four shops through one template that differs by its Goods. Each keeps the last
 * state told by the server and turns it into a shelf with place, which is what views see. A
 * request has a rule, which books its cost and gain in the ledger, and a done step, which updates
 * the goods and the shelf. Purchases change the kept goods in part; view and refresh replace them.
 */
#include "store/model/store_mgr.h"

#include "bag/model/gained.h"

namespace vq
{

namespace
{

// What the server says that it gave counts, where it says so.
ShopOffer delivered(ShopOffer offer, const StoreBought& bought)
{
    if (!bought.item_list.empty())
        offer.goods = bought.item_list;
    return offer;
}

// The refresh may be a new day's first, and was paid as such: the answer says how many the day has had.
void turnDay(HeroGoods& goods, const HeroGoods& told)
{
    // A count that didn't grow means a new day. After 3 refreshes, an answer of 4 is the same day,
    // but 1 was the first of the next, so the old counts go to zero and the first price is paid.
    if (told.refreshes() <= goods.refreshes())
        goods.store_refresh_first_num = goods.store_refresh_second_num = 0;
}

// Others are free or cost diamonds, of which every answer tells.
void turnDay(auto&, const auto&) {}

std::int64_t& endOf(auto& goods)
{
    return goods.next_ref_time;
}

std::int64_t& endOf(MysteryGoods& goods)
{
    return goods.end_time;
}

}

template <class Goods>
StoreShop<Goods>::StoreShop(MgrBase& manager, std::function<void(const StoreBought&)> sold)
    : Shop(Goods::shop), manager_(manager), view_(manager, {.done =
                                                                [this](auto&, auto& told) {
                                                                    goods_ = told;
                                                                    place();
                                                                }}),
      refresh_(manager, {.rule =
                             [this](Ledger& me, auto&, auto& told) {
                                 // The price stands on the shelf from before the answer, so it is
                                 // worked out on a copy of the old goods.
                                 Goods before = goods_;
                                 turnDay(before, told);
                                 payRefresh(me, before.shelf(me));
                             },
                         .done =
                             [this](auto&, auto& told) {
                                 const std::int64_t end = endOf(goods_);
                                 goods_ = told;
                                 if (endOf(goods_) == 0) // not told, so it stays as it was
                                     endOf(goods_) = end;
                                 place();
                             }}),
      buy_(manager,
           {.rule = [](Ledger& me, auto& order, auto& bought) { buyOffer(me, delivered(order.offer, bought), 1); },
            .done =
                [this, sold = std::move(sold)](auto& order, auto& bought) {
                    // The shelf is placed before the rewards appear, so the offer already counts
                    // as bought behind them.
                    goods_.take(order, bought);
                    place();
                    showRewards(manager_.game, {delivered(order.offer, bought).goods});
                    if (sold)
                        sold(bought);
                }})
{
}

template <class Goods>
void StoreShop<Goods>::load()
{
    view_();
}

template <class Goods>
void StoreShop<Goods>::refresh()
{
    refresh_();
}

template <class Goods>
void StoreShop<Goods>::buy(const ShopOffer& offer, int)
{
    // The count is ignored, as an order stands for a single purchase.
    buy_(orderFor(offer));
}

template <class Goods>
void StoreShop<Goods>::place()
{
    // Writing the shelf is what tells the views, so each change of goods_ has to be followed by
    // this.
    shelf = goods_.shelf(manager_.game.books);
}

// The mystery shop alone passes a callback, which announces its purchases as an event.
StoreMgr::StoreMgr(Game& its)
    : MgrBase(its, "app.Mgr.MisteryShopMgr"), deals(*this), heroes(*this), soulStones(*this),
      mystery(*this, [this](const StoreBought& bought) {
          game.events.dispatchEvent({BUY_MYS_ITEM, {{"data", writeRecord(bought)}}});
      })
{
}

}
