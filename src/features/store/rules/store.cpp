#include "store/rules/store.h"

#include "bag/rules/items.h"
#include "core/log.h"

namespace vq
{

namespace
{

// Of something that costs so much now, which is this share of its usual price.
std::int64_t usualPriceOf(std::int64_t price, double share)
{
    return share > 0 ? std::llround(static_cast<double>(price) / share) : 0;
}

// Cards first, and coins where there are too few of them. Each counts only the refreshes that were paid with it.
Items refreshPrice(Ledger& me, const HeroStoreRule& rule, int forCards, int forCoins)
{
    const auto price = [](const std::vector<int>& prices, int paid) {
        return prices.empty() ? 0 : prices[std::size_t(std::clamp(paid, 0, int(prices.size()) - 1))];
    };
    const int cards = price(rule.first_num, forCards);
    if (me.count(rule.first_item) >= cards)
        return {{rule.first_item, cards}};
    return {{rule.second_item, price(rule.second_num, forCoins)}};
}

}

// ---- Daily deals. An offer is called after the deal and its price: "7_2".

Shelf DailyDeals::shelf(Ledger& me) const
{
    Shelf shelf{.renewal = double(next_ref_time)};
    for (const int way : {1, 2})
        for (const int id : list) {
            const DailyDeal* deal = me.table<DailyDeal>().find(std::to_string(id));
            if (!deal) // a server with newer tables may have more
                continue;
            const Items& price = deal->type_price[std::size_t(way) - 1];
            const std::int64_t diamonds = price.contains("D") ? price.at("D") : 0;
            const auto bought = buy_arr.find(id);
            shelf.offers.push_back({.id = fmt::format("{}_{}", id, way),
                                    .goods = {{deal->item, deal->num}},
                                    .price = price,
                                    .usualPrice = usualPriceOf(diamonds, way == 1 ? deal->count1 : deal->count2),
                                    .bought = bought != buy_arr.end() && bought->second.contains(way),
                                    .promptKey = fmt::format("daily_shop_promt_{}", way),
                                    .question = way == 1 ? "sale_question" : "fashion_buy_tips2"});
        }
    const int most = me.table<DailyStoreRule>().at("rule").store_free_refresh_num;
    shelf.refresh = {.used = free_reset, .left = std::max(0, most - free_reset)};
    return shelf;
}

StoreOrder DailyDeals::orderOf(const std::string& offer)
{
    const std::size_t cut = offer.find('_');
    return {.id = std::stoi(offer), .buy_type = std::stoi(offer.substr(cut + 1))};
}

void DailyDeals::take(const std::string& offer, const StoreBought&)
{
    const StoreOrder order = orderOf(offer);
    buy_arr[*order.id][*order.buy_type] = 1;
}

// ---- The hero shop

Shelf HeroGoods::shelf(Ledger& me) const
{
    Shelf shelf{.renewal = double(next_ref_time)};
    for (const bool upper : {true, false})
        for (const int id : list) {
            const HeroGood* good = me.table<HeroGood>().find(std::to_string(id));
            if (!good || (good->type == HeroGood::soulStones) != upper)
                continue;
            const bool forCoins = good->res_type != "D";
            shelf.offers.push_back({.id = std::to_string(id),
                                    .goods = {{good->item, good->num}},
                                    .price = {{good->res_type, good->price}},
                                    .bought = buy_arr.contains(id),
                                    .promptKey = forCoins ? "hero_SF_buy_no_promt" : "hero_buy_no_promt",
                                    .question = forCoins ? "hero_shop_tips4" : "sale_question"});
        }
    const HeroStoreRule& rule = me.table<HeroStoreRule>().at("rule");
    const int used = store_refresh_first_num + store_refresh_second_num;
    shelf.refresh = {.used = used, .left = std::max(0, rule.store_refresh_limit - used)};
    if (shelf.refresh->left > 0)
        shelf.refresh->price = refreshPrice(me, rule, store_refresh_first_num, store_refresh_second_num);
    return shelf;
}

StoreOrder HeroGoods::orderOf(const std::string& offer)
{
    return {.id = std::stoi(offer)};
}

void HeroGoods::take(const std::string& offer, const StoreBought&)
{
    buy_arr[std::stoi(offer)] = 1;
}

// ---- The mystery shop. An offer is called after its place on the shelf.

Shelf MysteryGoods::shelf(Ledger& me) const
{
    Shelf shelf{.renewal = double(end_time)};
    for (const Good& good : list) {
        const ItemPrice* usual =
            good.discount == 1 && good.res_type == "D" ? me.table<ItemPrice>().find(good.item) : nullptr;
        shelf.offers.push_back({.id = std::to_string(shelf.offers.size()),
                                .goods = {{good.item, good.num}},
                                .price = {{good.res_type, good.price}},
                                .usualPrice = usual ? usual->diamonds(good.num) : 0,
                                .bought = good.isSold(),
                                .promptKey = good.res_type == "D" ? "mys_buy_no_promt" : ""});
    }
    shelf.refresh = {.left = ref_times};
    if (ref_times > 0)
        shelf.refresh->price = {{"D", next_price}};
    shelf.refresh->promptKey = "mys_refresh_no_promt";
    return shelf;
}

StoreOrder MysteryGoods::orderOf(const std::string& offer)
{
    return {.index = std::stoi(offer)};
}

void MysteryGoods::take(const std::string& offer, const StoreBought&)
{
    if (const auto place = std::size_t(std::stoi(offer)); place < list.size())
        list[place].fn = 1;
}

// ---- The soul-stone shop. An offer is called after its slot.

Shelf SoulStoneSlots::shelf(Ledger& me) const
{
    const auto& purchases = me.table<SoulStonePurchase>();
    Shelf shelf{.renewal = double(next_ref_time)};
    for (const auto& [slot, row] : list) {
        const SoulStoneOffer* stone = me.table<SoulStoneOffer>().find(std::to_string(row));
        if (!stone) {
            printError("no soul stones stand in row {} of the table", row);
            continue;
        }
        const auto left = can_buy_arr.find(slot);
        const int bought = int(purchases.size()) - (left == can_buy_arr.end() ? 0 : left->second);
        const SoulStonePurchase* next = purchases.find(std::to_string(bought + 1));
        const auto price = price_arr.find(slot);
        shelf.offers.push_back({.id = slot,
                                .goods = {{stone->item, next ? next->item_num : 0}},
                                .price = {{"D", price == price_arr.end() ? 0 : price->second}},
                                .bought = bought,
                                .limit = int(purchases.size()),
                                .isSingle = true,
                                .promptKey = "soul_stone_store_buy_no_promt"});
    }
    return shelf;
}

StoreOrder SoulStoneSlots::orderOf(const std::string& offer)
{
    return {.type = offer};
}

void SoulStoneSlots::take(const std::string& offer, const StoreBought& bought)
{
    can_buy_arr[offer] = bought.can_buy_num.value_or(can_buy_arr[offer] - 1);
    price_arr[offer] = bought.next_diamond.value_or(0);
}

}
