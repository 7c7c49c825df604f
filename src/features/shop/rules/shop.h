#pragma once

#include "session/rules/ledger.h"

#include <optional>

// Shops where earned coins are exchanged for goods. They differ in a row, a table of goods, and their names on the
// wire.

namespace vq
{

// A shop, by a key such as "DUNGEONSTORE".
struct ShopRow {
    static constexpr auto table = "store_show";

    // In the list of shops.
    std::string entrance_id; // the feature that it belongs to
    int open = 0;            // 1: it is listed
    std::string panel_key;   // its name there
    std::string describe_key;
    std::vector<std::string> reward, coin_type; // some of its goods, and all that it takes
    std::string route;                          // leads into it

    // The shop itself.
    std::string title = "word_Shop";
    std::string goods; // the table of them
    std::string coin;
    std::vector<int> renews{0};     // the hours at which what was bought can be bought again; none: never
    std::map<int, int> drawn;       // how many goods of each type stand there at a time; without it all do
    std::vector<int> refresh_price; // in its coin, for the first new set of goods in a day, the second, ...

    // What the player sees of his money there.
    std::vector<std::string> purses() const { return coin.empty() ? coin_type : std::vector{coin}; }

    static void fields(auto& f)
    {
        f("entrance_id", &ShopRow::entrance_id);
        f("open", &ShopRow::open);
        f("panel_key", &ShopRow::panel_key);
        f("describe_key", &ShopRow::describe_key);
        f("reward", &ShopRow::reward);
        f("coin_type", &ShopRow::coin_type);
        f("route", &ShopRow::route);
        f("title", &ShopRow::title);
        f("goods", &ShopRow::goods);
        f("coin", &ShopRow::coin);
        f("renews", &ShopRow::renews);
        f("drawn", &ShopRow::drawn);
        f("refresh_price", &ShopRow::refresh_price);
    }
};

// A row of a shop's goods, by number.
struct ShopGood {
    std::string item;
    int num = 1; // pieces in one purchase
    int price = 0;
    int limit_num = 1;              // purchases until the shop renews
    int type = 1;                   // the group that it is drawn from
    int lord_lv = 1;                // he sees it before, but can't buy it
    std::array<int, 2> lvs{1, 999}; // the lord's levels at which it is drawn
    int need_rank = 0;              // in the ranking of the shop's feature; 0: none

    static void fields(auto& f)
    {
        f("item", &ShopGood::item, needed);
        f("num", &ShopGood::num);
        f("price", &ShopGood::price, needed);
        f("limit_num", &ShopGood::limit_num);
        f("type", &ShopGood::type);
        f("lord_lv", &ShopGood::lord_lv);
        f("lvs", &ShopGood::lvs);
        f("need_rank", &ShopGood::need_rank);
    }
};

// What has to hold before somebody can buy something: a text with its number.
struct ShopNeed {
    std::string text;
    int num = 0;
};

// How a shop speaks with its server. The feature's rules have one, and both sides use it:
//
//     inline constexpr ShopWire towerShop{.shop = "DUNGEONSTORE",
//                                         .view = "DnfAction.viewShop",
//                                         .buy = "DnfAction.buyItem",
//                                         .refresh = "DnfAction.resetShop",
//                                         .coins = "score"};
//
//     ExchangeShop shop{*this, towerShop};  // in the feature's manager; shop.open() leads into it
//     addShop(actions, towerShop);          // on the server
struct ShopWire {
    const char* shop; // its row
    const char* view; // the actions
    const char* buy;
    const char* refresh = nullptr;   // for its coins
    const char* renewal = nullptr;   // when the time is up, where that isn't `view`
    const char* coins = nullptr;     // the field that says how many of them the player has
    const char* coinsLeft = nullptr; // the same after a purchase; that answer then counts the purchases, too
    bool tellsGoods = false;         // that answer even says what was given
    bool byItem = false;             // goods go by their item, not by their number
    int page = 0;                    // tells shops apart that share their actions

    // What the player lacks for a good, beyond what is the same in all shops.
    std::optional<ShopNeed> (*need)(Ledger& me, const ShopGood& good) = nullptr;
};

// ---- What a shop shows, whatever it is

struct ShopOffer {
    std::string id; // says what is sold and for how much: when that changes, this offer is over and there is another
    std::map<std::string, Value> order; // what its purchase sends
    Items goods, price;
    std::int64_t usualPrice = 0; // struck through where it is higher
    int bought = 0, limit = 1;
    std::optional<ShopNeed> need; // that isn't met
    std::string gives;            // what it does, where that isn't well known
    bool inNumbers = false;       // he may have several at once, and is asked how many
    std::string promptKey;        // under which he may waive the question; without one he isn't asked

    int left() const { return std::max(0, limit - bought); }
};

// New goods at once, for a price.
struct ShopRefresh {
    int used = 0, left = 0;
    Items price; // of the next one; none for a free one
    std::string promptKey = "shop_refresh_prompt_key";
};

struct Shelf {
    std::vector<ShopOffer> offers; // in the order in which they stand; none once the shop has closed
    double renewal = 0;            // the moment at which they change; 0 when they don't
    double closes = 0;             // or the one at which the shop closes for good
    std::optional<ShopRefresh> refresh;

    bool has(const ShopOffer& offer) const;
};

// What buying so many of them changes, and what new goods do.
void buyOffer(Ledger& me, const ShopOffer& offer, int count);
void payRefresh(Ledger& me, const Shelf& shelf);

// ---- Shops that have a table of goods

// A player's dealings with one.
struct ShopDealings {
    std::optional<std::vector<std::string>> stands; // the numbers of its goods, in their order; without it, all
    std::map<std::string, int> bought;              // since they were renewed, by number
    std::int64_t renewal = 0;                       // the moment of the next time
    int refreshes = 0;                              // today

    static void fields(auto& f)
    {
        f("stands", &ShopDealings::stands);
        f("bought", &ShopDealings::bought);
        f("renewal", &ShopDealings::renewal);
        f("refreshes", &ShopDealings::refreshes);
    }
};

Shelf shelfOf(Ledger& me, const ShopWire& wire, const ShopDealings& dealings);
// Takes over what an answer tells of them. The rest stays as it was.
void readDealings(Ledger& me, const ShopWire& wire, const Value& answer, ShopDealings& dealings);
Value writeDealings(Ledger& me, const ShopWire& wire, const ShopDealings& dealings);
// Takes over what a field of an answer says of the player's coins.
void takeCoins(Ledger& me, const ShopWire& wire, const char* field, const Value& answer);

// What the answer to a purchase tells of it.
struct ShopReceipt {
    std::optional<std::string> item; // what was given, and so many pieces of it
    std::int64_t itemnum = 0;
    std::optional<int> buy_num; // purchases by now

    // What was given; where the answer doesn't say that, what was offered.
    Items goods(const ShopOffer& offer, int count) const;

    static void fields(auto& f)
    {
        f("item", &ShopReceipt::item);
        f("itemnum", &ShopReceipt::itemnum, within(0, mostOfAnything));
        f("buy_num", &ShopReceipt::buy_num, within(0, 1'000'000));
    }
};

}
