#include "shop/rules/shop.h"

#include "lord/rules/lord.h"
#include "session/rules/session.h"

namespace vq
{

namespace
{

using Goods = Table<ShopGood>;

struct BoughtOfNumber {
    int id = 0;
    int b_num = 0;

    static void fields(auto& f)
    {
        f("id", &BoughtOfNumber::id, needed);
        f("b_num", &BoughtOfNumber::b_num, within(0, 1'000'000));
    }
};

struct BoughtOfItem {
    int buy_num = 0;
    static void fields(auto& f) { f("buy_num", &BoughtOfItem::buy_num, within(0, 1'000'000)); }
};
using BoughtItems = std::map<std::string, BoughtOfItem>;

struct ToldShop {
    std::optional<std::vector<BoughtOfNumber>> store_id_list;
    std::optional<Value> item_list;        // by item, and before that by page where a shop has one
    std::optional<std::int64_t> last_time; // seconds until it renews
    std::optional<int> r_num;

    static void fields(auto& f)
    {
        f("store_id_list", &ToldShop::store_id_list);
        f("item_list", &ToldShop::item_list);
        f("last_time", &ToldShop::last_time, orZero, within(0, 366 * 86400));
        f("r_num", &ToldShop::r_num, within(0, 1'000'000));
    }
};

const Goods& goodsOf(Ledger& me, const ShopWire& wire)
{
    return me.tables().get<ShopGood>(me.table<ShopRow>().at(wire.shop).goods);
}

std::optional<ShopNeed> needOf(Ledger& me, const ShopWire& wire, const ShopGood& good)
{
    if (me.mine<Lord>().lv < good.lord_lv)
        return ShopNeed{"word_rankOfLord", good.lord_lv};
    return wire.need ? wire.need(me, good) : std::nullopt;
}

}

bool Shelf::has(const ShopOffer& offer) const
{
    return std::ranges::any_of(offers, [&](const ShopOffer& it) { return it.id == offer.id && it.left() > 0; });
}

void buyOffer(Ledger& me, const ShopOffer& offer, int count)
{
    me.require(!offer.need);
    me.require(count > 0 && count <= offer.left(), "shop_sold_out");
    me.pay(offer.price, count);
    me.grant(offer.goods, count);
}

void payRefresh(Ledger& me, const Shelf& shelf)
{
    me.require(shelf.refresh && shelf.refresh->left > 0, "word_RFI");
    if (shelf.refresh)
        me.pay(shelf.refresh->price);
}

Shelf shelfOf(Ledger& me, const ShopWire& wire, const ShopDealings& dealings)
{
    const ShopRow& shop = me.table<ShopRow>().at(wire.shop);
    const Goods& goods = goodsOf(me, wire);
    Shelf shelf{.renewal = double(dealings.renewal)};
    const auto add = [&](const std::string& id, const ShopGood& good) {
        const auto bought = dealings.bought.find(id);
        std::map<std::string, Value> order{wire.byItem ? std::pair("itemid", good.item) : std::pair("id", id)};
        if (wire.page > 0)
            order["page"] = wire.page;
        shelf.offers.push_back({.id = id,
                                .order = std::move(order),
                                .goods = {{good.item, good.num}},
                                .price = {{shop.coin, good.price}},
                                .bought = bought == dealings.bought.end() ? 0 : bought->second,
                                .limit = good.limit_num,
                                .need = needOf(me, wire, good),
                                .inNumbers = wire.byItem});
    };
    if (dealings.stands) {
        for (const std::string& id : *dealings.stands)
            if (const ShopGood* good = goods.find(id)) // a server with newer tables may have more
                add(id, *good);
    } else {
        for (const auto& [id, good] : goods)
            add(id, good);
    }
    if (!shop.refresh_price.empty()) {
        const int most = int(shop.refresh_price.size()), used = std::min(dealings.refreshes, most);
        shelf.refresh = {used, most - used};
        if (used < most)
            shelf.refresh->price = {{shop.coin, shop.refresh_price[std::size_t(used)]}};
    }
    return shelf;
}

void readDealings(Ledger& me, const ShopWire& wire, const Value& answer, ShopDealings& dealings)
{
    const auto told = readWire<ToldShop>(answer, wire.shop);
    if (told.store_id_list) {
        auto& stands = dealings.stands.emplace();
        dealings.bought.clear();
        for (const BoughtOfNumber& good : *told.store_id_list) {
            stands.push_back(std::to_string(good.id));
            dealings.bought[stands.back()] = good.b_num;
        }
    }
    if (wire.byItem) {
        const Value all = told.item_list.value_or(Value::object());
        BoughtItems bought;
        if (wire.page == 0)
            bought = readWire<BoughtItems>(all, wire.shop);
        else // a good may stand on any page
            for (BoughtItems& page : readWire<std::vector<BoughtItems>>(all, wire.shop))
                bought.merge(page);
        dealings.bought.clear();
        for (const auto& [id, good] : goodsOf(me, wire))
            if (const auto it = bought.find(good.item); it != bought.end())
                dealings.bought[id] = it->second.buy_num;
    }
    if (told.last_time)
        dealings.renewal = me.now() + *told.last_time;
    dealings.refreshes = told.r_num.value_or(dealings.refreshes);
}

Value writeDealings(Ledger& me, const ShopWire& wire, const ShopDealings& dealings)
{
    ToldShop told{.last_time = std::max<std::int64_t>(0, dealings.renewal - me.now())};
    const Shelf shelf = shelfOf(me, wire, dealings);
    if (shelf.refresh)
        told.r_num = dealings.refreshes;
    if (wire.byItem) {
        BoughtItems bought;
        for (const ShopOffer& offer : shelf.offers)
            if (offer.bought > 0)
                bought[offer.goods.begin()->first].buy_num = offer.bought;
        told.item_list = writeRecord(bought);
        if (wire.page > 0)
            told.item_list = Value{{std::to_string(wire.page), std::move(*told.item_list)}};
    } else {
        told.store_id_list.emplace();
        for (const ShopOffer& offer : shelf.offers)
            told.store_id_list->push_back({std::stoi(offer.id), offer.bought});
    }
    Value answer = writeRecord(told);
    if (wire.coins)
        answer[wire.coins] = me.count(me.table<ShopRow>().at(wire.shop).coin);
    return answer;
}

void takeCoins(Ledger& me, const ShopWire& wire, const char* field, const Value& answer)
{
    if (field)
        me.setHeld(me.table<ShopRow>().at(wire.shop).coin, readField(answer, field, std::optional<std::int64_t>()));
}

Items ShopReceipt::goods(const ShopOffer& offer, int count) const
{
    if (item)
        return {{*item, itemnum}};
    Items all = offer.goods;
    for (auto& [id, num] : all)
        num *= count;
    return all;
}

}
