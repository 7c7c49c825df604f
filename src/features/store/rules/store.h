#pragma once

#include "session/rules/agreed.h"
#include "shop/rules/shop.h"

// The four shops of the store, each with its actions. What each tells of itself is also all that the server keeps of
// it, and both sides read the goods out of that with the same function.

namespace vq
{

// What a purchase names. Each shop has its own way.
struct StoreOrder {
    std::optional<int> id, buy_type; // a deal or a good by its row, and which of the deal's two prices
    std::optional<int> index;        // the place on the shelf, from 0
    std::optional<std::string> type; // a hero's slot

    ShopOffer offer; // what he has agreed to; it doesn't travel

    static void fields(auto& f)
    {
        f("id", &StoreOrder::id);
        f("buy_type", &StoreOrder::buy_type);
        f("index", &StoreOrder::index);
        f("type", &StoreOrder::type);
    }
};
StoreOrder orderFor(const ShopOffer& offer);

// What the server says of a purchase, as far as the shop needs that.
struct StoreBought {
    Items item_list;
    std::optional<int> can_buy_num, next_diamond; // purchases left, and what the next one costs

    static void fields(auto& f)
    {
        f("item_list", &StoreBought::item_list, within(0, mostOfAnything));
        f("can_buy_num", &StoreBought::can_buy_num);
        f("next_diamond", &StoreBought::next_diamond, within(0, 1'000'000'000));
    }
};

// Five deals at a time, each for diamonds, or for fewer with some clovers. A deal is to be had once a day at each of
// its prices.
struct DailyDeals {
    static constexpr auto shop = "DAILYSTORE";
    static constexpr Agreed<NoParams, DailyDeals> view{"ShopAction.dailyDealView"};
    static constexpr Agreed<StoreOrder, StoreBought> buy{"ShopAction.dailyDealBuy"};
    static constexpr Agreed<NoParams, DailyDeals> refresh{"ShopAction.dailyDealRefresh"};

    std::vector<int> list;
    std::map<int, std::map<int, Value>> buy_arr; // has the prices at which a deal was bought today
    std::int64_t next_ref_time = 0;
    int free_reset = 0; // refreshes used today
    std::int64_t day = -1;

    static void fields(auto& f)
    {
        f("list", &DailyDeals::list);
        f("buy_arr", &DailyDeals::buy_arr);
        f("next_ref_time", &DailyDeals::next_ref_time);
        f("free_reset", &DailyDeals::free_reset, within(0, 1'000'000));
        f("day", &DailyDeals::day, serverOnly);
    }

    Shelf shelf(Ledger& me) const;
    void take(const StoreOrder& order, const StoreBought& bought);
};

// Soul stones and whatever else heroes need, for soul coins or diamonds. Other goods come for a card, or for coins.
struct HeroGoods {
    static constexpr auto shop = "HEROSTORE";
    static constexpr Agreed<NoParams, HeroGoods> view{"ShopAction.heroStoreView"};
    static constexpr Agreed<StoreOrder, StoreBought> buy{"ShopAction.heroStoreBuy"};
    static constexpr Agreed<NoParams, HeroGoods> refresh{"ShopAction.heroStoreRefresh"};

    std::vector<int> list;
    std::map<int, Value> buy_arr; // has what was bought since the goods changed
    std::int64_t next_ref_time = 0;
    int store_refresh_first_num = 0, store_refresh_second_num = 0; // refreshes today for cards, and for coins
    std::int64_t day = -1;

    static void fields(auto& f)
    {
        f("list", &HeroGoods::list);
        f("buy_arr", &HeroGoods::buy_arr);
        f("next_ref_time", &HeroGoods::next_ref_time);
        f("store_refresh_first_num", &HeroGoods::store_refresh_first_num, within(0, 1'000'000));
        f("store_refresh_second_num", &HeroGoods::store_refresh_second_num, within(0, 1'000'000));
        f("day", &HeroGoods::day, serverOnly);
    }

    int refreshes() const { return store_refresh_first_num + store_refresh_second_num; }
    Shelf shelf(Ledger& me) const;
    void take(const StoreOrder& order, const StoreBought& bought);
};

// Whatever a travelling merchant has found for a lord of this level, some of it cheaper than anywhere.
struct MysteryGoods {
    static constexpr auto shop = "MESTERYSTORE";
    static constexpr Agreed<NoParams, MysteryGoods> view{"FeedAction.mysStore"};
    static constexpr Agreed<StoreOrder, StoreBought> buy{"FeedAction.buyMys"};
    static constexpr Agreed<NoParams, MysteryGoods> refresh{"FeedAction.refreshMysList"};

    struct Good {
        std::string item;
        int num = 1, price = 0;
        std::string res_type = "D";
        int discount = 0;        // 1: cheaper than usual
        std::optional<Value> fn; // anything but false: it was bought

        bool isSold() const { return fn && !fn->is_null() && *fn != false; }

        static void fields(auto& f)
        {
            f("item", &Good::item, needed);
            f("num", &Good::num, within(0, 1'000'000'000));
            f("price", &Good::price, within(0, 1'000'000'000));
            f("res_type", &Good::res_type);
            f("discount", &Good::discount);
            f("fn", &Good::fn);
        }
    };

    std::vector<Good> list;
    int ref_times = 0, next_price = 0; // refreshes left today, and what the next one costs
    std::int64_t end_time = 0;
    std::int64_t day = -1;

    static void fields(auto& f)
    {
        f("list", &MysteryGoods::list);
        f("ref_times", &MysteryGoods::ref_times, within(0, 1'000'000));
        f("next_price", &MysteryGoods::next_price, within(0, 1'000'000'000));
        f("end_time", &MysteryGoods::end_time);
        f("day", &MysteryGoods::day, serverOnly);
    }

    Shelf shelf(Ledger& me) const;
    void take(const StoreOrder& order, const StoreBought& bought);
};

// The soul stones of three heroes a day, as many as one can pay: each second purchase costs more.
struct SoulStoneSlots {
    static constexpr auto shop = "STONESTORE";
    static constexpr Agreed<NoParams, SoulStoneSlots> view{"ShopAction.soulStoneView"};
    static constexpr Agreed<StoreOrder, StoreBought> buy{"ShopAction.buySoulStone"};
    static constexpr Agreed<NoParams, SoulStoneSlots> refresh{""}; // it has none

    std::map<std::string, int> list;        // the row of each slot's hero
    std::map<std::string, int> can_buy_arr; // purchases left
    std::map<std::string, int> price_arr;   // of the next one
    std::int64_t next_ref_time = 0;

    static void fields(auto& f)
    {
        f("list", &SoulStoneSlots::list);
        f("can_buy_arr", &SoulStoneSlots::can_buy_arr, within(0, 1'000'000));
        f("price_arr", &SoulStoneSlots::price_arr, within(0, 1'000'000'000));
        f("next_ref_time", &SoulStoneSlots::next_ref_time);
    }

    Shelf shelf(Ledger& me) const;
    void take(const StoreOrder& order, const StoreBought& bought);
};

// ---- The tables

struct DailyDeal {
    static constexpr auto table = "daily_store_item";

    std::string item;
    int num = 1;
    int type = 1; // the group that it is drawn from
    std::array<Items, 2> type_price;
    double count1 = 1, count2 = 1; // what either price is of the usual one

    static void fields(auto& f)
    {
        f("item", &DailyDeal::item, needed);
        f("num", &DailyDeal::num, needed);
        f("type", &DailyDeal::type, needed);
        f("type_price", &DailyDeal::type_price, needed);
        f("count1", &DailyDeal::count1, needed);
        f("count2", &DailyDeal::count2, needed);
    }
};

struct DailyStoreRule {
    static constexpr auto table = "daily_store_rule";

    int store_free_refresh_num = 0; // a day
    int store_refresh_time = 24;    // hours between two sets of deals

    static void fields(auto& f)
    {
        f("store_free_refresh_num", &DailyStoreRule::store_free_refresh_num, needed);
        f("store_refresh_time", &DailyStoreRule::store_refresh_time, needed);
    }
};

struct HeroGood {
    static constexpr auto table = "hero_store_item";
    static constexpr int others = 1, soulStones = 2, rareStones = 3; // types; the second stand in the upper row

    std::string item;
    int num = 1, price = 0;
    std::string res_type = "SF";
    int type = 1;
    std::array<int, 2> lvs{1, 999}; // the lord's levels at which it is drawn

    static void fields(auto& f)
    {
        f("item", &HeroGood::item, needed);
        f("num", &HeroGood::num);
        f("price", &HeroGood::price, needed);
        f("res_type", &HeroGood::res_type);
        f("type", &HeroGood::type, needed);
        f("lvs", &HeroGood::lvs);
    }
};

struct HeroStoreRule {
    static constexpr auto table = "hero_store_rule";

    std::string first_item, second_item;    // pay for a refresh; the second where the first is missing
    std::vector<int> first_num, second_num; // so many of it for the first one a day, the second, ...
    int store_refresh_limit = 0;            // a day, with either
    std::vector<std::string> refresh_time;  // at which the goods change by themselves

    static void fields(auto& f)
    {
        f("store__refresh__first_item", &HeroStoreRule::first_item, needed);
        f("store__refresh__second_item", &HeroStoreRule::second_item, needed);
        f("store_refresh_first_num", &HeroStoreRule::first_num, needed);
        f("store_refresh_second_num", &HeroStoreRule::second_num, needed);
        f("store_refresh_limit", &HeroStoreRule::store_refresh_limit, needed);
        f("refresh_time", &HeroStoreRule::refresh_time, needed);
    }
};

struct SoulStoneOffer {
    static constexpr auto table = "f_stonestore_item";

    std::string item;

    static void fields(auto& f) { f("item", &SoulStoneOffer::item, needed); }
};

// A slot's first purchase of the day, its second, ...
struct SoulStonePurchase {
    static constexpr auto table = "f_stonestore_general";

    std::array<int, 3> price{}; // in diamonds, by the quality of the hero
    int item_num = 0;

    static void fields(auto& f)
    {
        f("price", &SoulStonePurchase::price, needed);
        f("item_num", &SoulStonePurchase::item_num, needed);
    }
};

}
