/*
 * Runs four shops for each player, all on one pattern. The template add ties a view, a purchase
 * and, where the goods name one, a refresh to a member of the player's Store block. A view goes
 * through the lookAt overload for those goods, which draws new stock by lot once the old stock's
 * time is up; a refresh goes through it twice, the second time to force other goods. A purchase
 * skips lookAt and works on the stock as last stored, then afterPurchase makes the answer and the
 * goods record what was taken.
 */
#include "store/rules/store.h"

#include "core/days.h"
#include "hero/rules/growth.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/shops.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

// What stands in the store for one player.
struct Store {
    static constexpr auto block = "store";

    DailyDeals deals;
    HeroGoods heroes;
    SoulStoneSlots soulStones;
    MysteryGoods mystery;

    static void fields(auto& f)
    {
        f("deals", &Store::deals);
        f("heroes", &Store::heroes);
        f("soulStones", &Store::soulStones);
        f("mystery", &Store::mystery);
    }
};

// ---- The mystery shop's tables

struct MysteryRule {
    static constexpr auto table = "f_store_general";

    int a = 0, b = 0, price_max = 0; // a refresh costs a, and b more than the one before, up to the most
    int refresh_num = 0;             // a day
    std::map<int, std::string> refresh_time;

    // used counts the refreshes already made, so the first costs a. With a = 20, b = 10 and
    // price_max = 45 the prices run 20, 30, 40, 45, 45.
    int price(int used) const { return std::min(price_max, a + b * used); }

    static void fields(auto& f)
    {
        f("a", &MysteryRule::a, needed);
        f("b", &MysteryRule::b, needed);
        f("price_max", &MysteryRule::price_max, needed);
        f("refresh_num", &MysteryRule::refresh_num, needed);
        f("refresh_time", &MysteryRule::refresh_time, needed);
    }
};

// What the merchant brings to lords of these levels: so many goods of each group.
struct MysterySection {
    static constexpr auto table = "f_store_section";

    int lord_lv_min = 1, lord_lv_max = 999;
    std::map<int, int> groups;

    static void fields(auto& f)
    {
        f("lord_lv_min", &MysterySection::lord_lv_min, needed);
        f("lord_lv_max", &MysterySection::lord_lv_max, needed);
        f("groups", &MysterySection::groups, needed);
    }
};

// A row is a Good plus where it belongs. lookAt copies only the Good part into the player's stock,
// so section and group serve the choice and are not kept.
struct MysteryItem : MysteryGoods::Good {
    static constexpr auto table = "f_store_item";

    int section = 1, group = 1;

    static void fields(auto& f)
    {
        Good::fields(f);
        f("section", &MysteryItem::section, needed);
        f("group", &MysteryItem::group, needed);
    }
};

// "04:00:00" and the like.
std::vector<int> hoursOf(const auto& times)
{
    std::vector<int> hours;
    // std::stoi stops at the colon, so "04:30:00" gives 4 and the minutes are dropped.
    for (const std::string& time : times)
        hours.push_back(std::stoi(time));
    return hours;
}

// ---- What stands on the shelves. Each is called when the player looks, and `other` when he wants other goods.

DailyDeals& lookAt(Call& call, DailyDeals& deals, bool other = false)
{
    // Comes before the early return, so that a new day clears the counts even while the goods
    // stay. A new list alone does not forget the purchases.
    if (isNewDay(call, deals.day))
        deals.free_reset = 0, deals.buy_arr.clear();
    if (!other && deals.next_ref_time > call.now())
        return deals;
    if (!other) {
        std::vector<int> hours;
        // A step of 6 gives the hours 0, 6, 12 and 18. The step must be above zero for the loop to
        // end.
        for (int hour = 0; hour < 24; hour += call.table<DailyStoreRule>().at("rule").store_refresh_time)
            hours.push_back(hour);
        deals.next_ref_time = nextRenewal(hours, call.now());
    }
    deals.list.clear();
    for (const auto& [type, places] : {std::pair{1, 2}, {2, 1}, {3, 2}}) {
        std::vector<int> fitting;
        for (const auto& [id, deal] : call.table<DailyDeal>())
            if (deal.type == type)
                fitting.push_back(std::stoi(id));
        leaveByLot(fitting, places);
        deals.list.insert(deals.list.end(), fitting.begin(), fitting.end());
    }
    return deals;
}

HeroGoods& lookAt(Call& call, HeroGoods& goods, bool other = false)
{
    // Four soul stones for coins, and below them as many other things: one of a rarer hero, and what makes heroes
    // stronger.
    constexpr std::pair<int, int> groups[]{{HeroGood::soulStones, 4}, {HeroGood::rareStones, 1}, {HeroGood::others, 3}};
    if (isNewDay(call, goods.day))
        goods.store_refresh_first_num = goods.store_refresh_second_num = 0;
    // A refresh asked for by the player gets past this check and leaves next_ref_time alone, so
    // the regular renewal still comes when it was due.
    if (!other && goods.next_ref_time > call.now())
        return goods;
    if (!other)
        goods.next_ref_time = nextRenewal(hoursOf(call.table<HeroStoreRule>().at("rule").refresh_time), call.now());
    goods.list.clear();
    goods.buy_arr.clear();
    const int level = call.mine<Lord>().lv;
    for (const auto& [type, places] : groups) {
        std::vector<int> fitting;
        std::set<std::string> items; // some stand in the table more than once
        // The insert stands last in the condition, so a row that fails on type or level does not
        // use up its item for a later row.
        for (const auto& [id, good] : call.table<HeroGood>())
            if (good.type == type && good.lvs[0] <= level && level <= good.lvs[1] && items.insert(good.item).second)
                fitting.push_back(std::stoi(id));
        leaveByLot(fitting, places);
        goods.list.insert(goods.list.end(), fitting.begin(), fitting.end());
    }
    return goods;
}

// The rarer the hero, the dearer his stones.
std::size_t rarityOf(Call& call, const SoulStoneOffer& offer)
{
    const std::string hero = offer.item.substr(0, offer.item.size() - 1);
    // Gives an index into the prices: quality 1 is 0, 3 and above are 2, and anything below 1
    // counts as 1.
    return std::size_t(std::clamp(call.table<HeroKind>().at(hero).quality, 1, 3)) - 1;
}

SoulStoneSlots& lookAt(Call& call, SoulStoneSlots& stones, bool = false)
{
    if (stones.next_ref_time > call.now())
        return stones;
    const auto& purchases = call.table<SoulStonePurchase>();
    stones = {.next_ref_time = nextDayStart(double(call.now()))};
    for (const std::size_t rarity : {0, 1, 2}) {
        std::vector<int> fitting;
        for (const auto& [id, offer] : call.table<SoulStoneOffer>())
            if (rarityOf(call, offer) == rarity &&
                isOpenHero(call.tables(), offer.item.substr(0, offer.item.size() - 1)))
                fitting.push_back(std::stoi(id));
        leaveByLot(fitting, 1);
        for (const int row : fitting) {
            // Slots are numbered by what was found: if no hero of the first rarity is open, the
            // second rarity stands in slot 1. The rarity must therefore be read from the row, not
            // from the slot.
            const std::string slot = std::to_string(stones.list.size() + 1);
            stones.list[slot] = row;
            stones.can_buy_arr[slot] = int(purchases.size());
            stones.price_arr[slot] = purchases.at("1").price[rarity];
        }
    }
    return stones;
}

MysteryGoods& lookAt(Call& call, MysteryGoods& goods, bool other = false)
{
    const MysteryRule& rule = call.table<MysteryRule>().at("rule");
    if (isNewDay(call, goods.day))
        goods.ref_times = rule.refresh_num, goods.next_price = rule.price(0);
    if (!other && goods.end_time > call.now())
        return goods;
    if (!other)
        goods.end_time = nextRenewal(hoursOf(std::views::values(rule.refresh_time)), call.now());
    goods.list.clear();
    const int level = call.mine<Lord>().lv;
    for (const auto& [section, row] : call.table<MysterySection>()) {
        if (level < row.lord_lv_min || level > row.lord_lv_max)
            continue;
        for (const auto& [group, places] : row.groups) {
            std::vector<MysteryGoods::Good> fitting;
            for (const auto& [id, item] : call.table<MysteryItem>())
                if (std::to_string(item.section) == section && item.group == group)
                    fitting.push_back(item);
            leaveByLot(fitting, places);
            goods.list.insert(goods.list.end(), fitting.begin(), fitting.end());
        }
        // The first section that fits the level is the only one used, so ranges that overlap do
        // not add their goods together.
        break;
    }
    return goods;
}

// ---- What a purchase and a refresh are followed by

StoreBought afterPurchase(Call&, const DailyDeals&, const ShopOffer&)
{
    return {};
}

StoreBought afterPurchase(Call&, const HeroGoods&, const ShopOffer& offer)
{
    return {.item_list = offer.goods};
}

StoreBought afterPurchase(Call& call, const SoulStoneSlots& stones, const ShopOffer& offer)
{
    const int row = stones.list.at(offer.order.at("type"));
    const std::size_t rarity = rarityOf(call, call.table<SoulStoneOffer>().at(std::to_string(row)));
    // bought is the number before this purchase. At the first one it is still 0, so the price to
    // show next is in row 2; past the last row the price is told as 0.
    const SoulStonePurchase* next = call.table<SoulStonePurchase>().find(std::to_string(offer.bought + 2));
    return {.item_list = offer.goods, .can_buy_num = offer.left() - 1, .next_diamond = next ? next->price[rarity] : 0};
}

StoreBought afterPurchase(Call& call, const MysteryGoods&, const ShopOffer&)
{
    call.note("mystery_shop", "");
    return {};
}

void countRefresh(Call&, DailyDeals& deals, const Items&)
{
    ++deals.free_reset;
}

void countRefresh(Call& call, HeroGoods& goods, const Items& paid)
{
    // What was paid tells which of the two counts goes up: first_item the first, anything else the
    // second.
    const bool forCards = paid.contains(call.table<HeroStoreRule>().at("rule").first_item);
    ++(forCards ? goods.store_refresh_first_num : goods.store_refresh_second_num);
}

void countRefresh(Call& call, MysteryGoods& goods, const Items&)
{
    const MysteryRule& rule = call.table<MysteryRule>().at("rule");
    --goods.ref_times;
    // Needs ref_times already lowered. With 5 refreshes a day, the first leaves 4, so one is used
    // and the next costs a + b, if price_max allows.
    goods.next_price = rule.price(rule.refresh_num - goods.ref_times);
}

// The refresh branch in add is a plain if and is compiled for all four kinds of goods, so this
// overload must exist even though it does nothing.
void countRefresh(Call&, SoulStoneSlots&, const Items&) {}

// Goods change only when the player looks at the shop, so that a purchase takes what he has seen.
template <class Goods>
void add(Actions& actions, Goods Store::*place)
{
    const auto enter = [place](Call& call) -> Goods& {
        call.require(isFeatureOpen(call, Goods::shop), "shop_locked");
        return call.mine<Store>().*place;
    };
    actions.on(Goods::view, [enter](Call& call) { return lookAt(call, enter(call)); });
    actions.on(Goods::buy, [enter](Call& call, const StoreOrder& order) {
        Goods& goods = enter(call);
        const Shelf shelf = goods.shelf(call);
        // The order is compared as a written record with the one each offer carries, so an order
        // that matches no offer is refused as sold out.
        const auto offer = std::ranges::find_if(
            shelf.offers, [&](const ShopOffer& it) { return writeRecord(order) == Value(it.order); });
        call.require(offer != shelf.offers.end(), "shop_sold_out");
        buyOffer(call, *offer, 1);
        // Must run before take, which needs the answer made here.
        const StoreBought bought = afterPurchase(call, goods, *offer);
        goods.take(order, bought);
        return bought;
    });
    if (*Goods::refresh.name)
        actions.on(Goods::refresh, [enter](Call& call) {
            // Looking first brings the day's counts and prices up to date before the shelf names a
            // price. The shelf is a value of its own, so countRefresh still gets the price that
            // was paid.
            Goods& goods = lookAt(call, enter(call));
            const Shelf shelf = goods.shelf(call);
            payRefresh(call, shelf);
            countRefresh(call, goods, shelf.refresh->price);
            return lookAt(call, goods, true);
        });
}

}

void addStore(Actions& actions)
{
    add(actions, &Store::deals);
    add(actions, &Store::heroes);
    add(actions, &Store::soulStones);
    add(actions, &Store::mystery);

    // Has something of all that the store takes.
    actions.prepared("shopper", [](Call& call) {
        call.begin("lord60");
        // Gives up the cards already held, so that the grant below leaves exactly 3.
        call.pay({{"FCARD", call.count("FCARD")}});
        call.grant({{"D", 20000}, {"SF", 6000}, {"FCARD", 3}, {"FS3", 60}});
    });
}

}
