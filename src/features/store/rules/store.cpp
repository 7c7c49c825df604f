/*
 * Turns what each of the four shops knows of itself into a Shelf, and records a purchase in it.
 * Each shelf function puts into an offer's order just the fields that the matching take reads
 * back, so the two must change together. orderFor carries them from one to the other. Ids, prices
 * and counts come from the state and the tables alone, and a Shelf is built anew at each call.
 */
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
    // A price of 80 at a share of 0.8 was usually 100. A share of 0 would divide by zero, so it
    // gives 0.
    return share > 0 ? std::llround(static_cast<double>(price) / share) : 0;
}

// Cards first, and coins where there are too few of them. Each counts only the refreshes that were paid with it.
Items refreshPrice(Ledger& me, const HeroStoreRule& rule, int forCards, int forCoins)
{
    const auto price = [](const std::vector<int>& prices, int paid) {
        // The last price holds for all later refreshes: with prices 10, 20, 30 the first costs 10,
        // the third 30 and the eighth 30 too. An empty list costs 0.
        return prices.empty() ? 0 : prices[std::size_t(std::clamp(paid, 0, int(prices.size()) - 1))];
    };
    const int cards = price(rule.first_num, forCards);
    // Having exactly enough cards is enough. The coin price follows the count of coin refreshes,
    // so those paid with cards don't raise it.
    if (me.count(rule.first_item) >= cards)
        return {{rule.first_item, cards}};
    return {{rule.second_item, price(rule.second_num, forCoins)}};
}

}

StoreOrder orderFor(const ShopOffer& offer)
{
    // The order is read from the offer's record, then the whole offer is attached for the rule
    // that books the purchase here.
    auto order = readRecord<StoreOrder>(offer.order);
    order.offer = offer;
    return order;
}

// ---- Daily deals

Shelf DailyDeals::shelf(Ledger& me) const
{
    Shelf shelf{.renewal = double(next_ref_time)};
    // Each deal stands twice, first all at price 1, then all at price 2. Deal 7 becomes "7_1" and
    // "7_2", which are bought separately.
    for (const int way : {1, 2})
        for (const int id : list) {
            const DailyDeal* deal = me.table<DailyDeal>().find(std::to_string(id));
            if (!deal) // a server with newer tables may have more
                continue;
            // Ways count from 1, the prices in the table from 0.
            const Items& price = deal->type_price[std::size_t(way) - 1];
            // The usual price is told in diamonds, so a price without them gives 0.
            const std::int64_t diamonds = price.contains("D") ? price.at("D") : 0;
            // Being in the map is what marks a price as used; the value beside it isn't looked at.
            const auto bought = buy_arr.find(id);
            shelf.offers.push_back({.id = fmt::format("{}_{}", id, way),
                                    .order = {{"id", id}, {"buy_type", way}},
                                    .goods = {{deal->item, deal->num}},
                                    .price = price,
                                    .usualPrice = usualPriceOf(diamonds, way == 1 ? deal->count1 : deal->count2),
                                    .bought = bought != buy_arr.end() && bought->second.contains(way),
                                    .promptKey = fmt::format("daily_shop_promt_{}", way)});
        }
    const int most = me.table<DailyStoreRule>().at("rule").store_free_refresh_num;
    // No price is set, so this refresh is free. If the table allows fewer than were used, none are
    // left rather than a negative number.
    shelf.refresh = {.used = free_reset, .left = std::max(0, most - free_reset)};
    return shelf;
}

void DailyDeals::take(const StoreOrder& order, const StoreBought&)
{
    buy_arr[*order.id][*order.buy_type] = 1;
}

// ---- The hero shop

Shelf HeroGoods::shelf(Ledger& me) const
{
    Shelf shelf{.renewal = double(next_ref_time)};
    // Two passes put the soul stones first and the other types, rare stones among them, after
    // them, each group in the list's order.
    for (const bool upper : {true, false})
        for (const int id : list) {
            const HeroGood* good = me.table<HeroGood>().find(std::to_string(id));
            if (!good || (good->type == HeroGood::soulStones) != upper)
                continue;
            shelf.offers.push_back({.id = std::to_string(id),
                                    .order = {{"id", id}},
                                    .goods = {{good->item, good->num}},
                                    .price = {{good->res_type, good->price}},
                                    .bought = buy_arr.contains(id),
                                    .promptKey = good->res_type == "D" ? "hero_buy_no_promt" : "hero_SF_buy_no_promt"});
        }
    const HeroStoreRule& rule = me.table<HeroStoreRule>().at("rule");
    shelf.refresh = {.used = refreshes(), .left = std::max(0, rule.store_refresh_limit - refreshes())};
    // Without refreshes left there is no price to ask for, and the counts aren't looked up in the
    // price lists.
    if (shelf.refresh->left > 0)
        shelf.refresh->price = refreshPrice(me, rule, store_refresh_first_num, store_refresh_second_num);
    return shelf;
}

void HeroGoods::take(const StoreOrder& order, const StoreBought&)
{
    buy_arr[*order.id] = 1;
}

// ---- The mystery shop

Shelf MysteryGoods::shelf(Ledger& me) const
{
    Shelf shelf{.renewal = double(end_time)};
    for (const Good& good : list) {
        // A usual price is looked up just for goods marked as cheaper and sold for diamonds; all
        // others get 0.
        const ItemPrice* usual =
            good.discount == 1 && good.res_type == "D" ? me.table<ItemPrice>().find(good.item) : nullptr;
        // No good is skipped here, so the place on the shelf is also the index in the list, and
        // that is what the order sends. The id adds the goods and price to the place, so new goods
        // in the same place get another id.
        const int place = int(shelf.offers.size());
        shelf.offers.push_back(
            {.id = fmt::format("{}_{}_{}_{}{}", place, good.item, good.num, good.price, good.res_type),
             .order = {{"index", place}},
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

void MysteryGoods::take(const StoreOrder& order, const StoreBought&)
{
    // A place outside the list is ignored; a negative one becomes huge in the cast and fails the
    // same test. The 1 makes isSold true.
    if (const auto place = std::size_t(*order.index); place < list.size())
        list[place].fn = 1;
}

// ---- The soul-stone shop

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
        // Counts purchases back from those left: with 10 rows and 7 left, 3 were made and row "4"
        // comes next. A slot without an entry counts as used up, so no next row is found and the
        // number of stones is 0.
        const int bought = int(purchases.size()) - (left == can_buy_arr.end() ? 0 : left->second);
        const SoulStonePurchase* next = purchases.find(std::to_string(bought + 1));
        const auto known = price_arr.find(slot);
        const int price = known == price_arr.end() ? 0 : known->second;
        shelf.offers.push_back({.id = fmt::format("{}_{}_{}", slot, stone->item, price),
                                .order = {{"type", slot}},
                                .goods = {{stone->item, next ? next->item_num : 0}},
                                .price = {{"D", price}},
                                .bought = bought,
                                .limit = int(purchases.size()),
                                .promptKey = "soul_stone_store_buy_no_promt"});
    }
    return shelf;
}

void SoulStoneSlots::take(const StoreOrder& order, const StoreBought& bought)
{
    int& left = can_buy_arr[*order.type];
    // The server's count wins where it is told; otherwise one purchase is taken off. A price that
    // isn't told becomes 0.
    left = bought.can_buy_num.value_or(left - 1);
    price_arr[*order.type] = bought.next_diamond.value_or(0);
}

}
