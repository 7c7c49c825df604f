#pragma once

#include "core/bindable_array.h"
#include "core/enums.h"
#include "session/rules/ledger.h"

namespace vq
{

// What all items of an id have in common. Their texts have the keys item_name_ID and item_desc_ID.
struct ItemKind {
    static constexpr auto table = "item";
    static constexpr int purse = 99; // the `pack` of currencies, which aren't kept in the bag

    ItemType type{};
    int quality = 0;      // 1 to 6: white, green, blue, violet, orange, red
    std::string iconName; // of its picture, when that isn't the id
    int pack = 0;         // where it lies: 1 equipment of the lord, 2 rank equipment, 3 materials, 4 all else
    int sort = 0;         // smaller ones come first
    bool quick_buy = false;
    bool useable = false;   // from the bag
    bool batch_use = false; // its owner is asked how many, also where its type is used one by one
    bool sell = false;
    std::vector<int> get_way;      // the ways to get it that are offered where it is missing
    std::vector<int> get_way_tips; // and those that its tip names
    std::map<std::string, Value, std::less<>> effect;
    Items resolve; // what taking one apart gives
    int need_herolv = 0;
    int add_fairy_exp = 0;

    // What is wrong with the row; empty if nothing is. A box needs an effect that says what is in it.
    std::string_view fault() const;
    // How much of something it does, such as "P" for stamina; 0 when that isn't its business.
    std::int64_t gives(std::string_view what) const;

    static void fields(auto& f)
    {
        f("type", &ItemKind::type, needed);
        f("quality", &ItemKind::quality, needed);
        f("iconName", &ItemKind::iconName);
        f("pack", &ItemKind::pack, needed);
        f("sort", &ItemKind::sort);
        f("quick_buy", &ItemKind::quick_buy);
        f("useable", &ItemKind::useable);
        f("batch_use", &ItemKind::batch_use);
        f("sell", &ItemKind::sell);
        f("get_way", &ItemKind::get_way);
        f("get_way_tips", &ItemKind::get_way_tips);
        f("effect", &ItemKind::effect);
        f("resolve", &ItemKind::resolve);
        f("need_herolv", &ItemKind::need_herolv);
        f("add_fairy_exp", &ItemKind::add_fairy_exp);
    }
};

// An id without a row is of a kind that can do nothing.
const ItemKind& kindOf(Ledger& me, std::string_view id);

// All that the row of a box lists, so many times. Of a hero's card this is what a player gets who has that hero.
Items contentsOf(const ItemKind& box, std::int64_t count);
// The currencies that one piece of a pack gives.
Items resourcesIn(const ItemKind& pack);

// The most pieces of an item that a player uses in one go.
inline constexpr std::int64_t mostAtOnce = 10'000;

// Takes so many of an item from the player who uses them, if they are of one of these types.
const ItemKind& useUp(Ledger& me, const std::string& id, std::int64_t count, std::initializer_list<ItemType> types);

// How many of an item its owner can use, when each fills up something that has room for so much.
std::int64_t mostToUse(std::int64_t held, std::int64_t each, std::int64_t room);

// What a sum of prices with fractions costs. Less than one diamond still costs one.
std::int64_t wholeDiamonds(double exact);

// What an item costs and brings.
struct ItemPrice {
    static constexpr auto table = "item_sell";

    double D_purchase = 0; // diamonds a piece
    int D_buy_num = 1;     // pieces that one step of a purchase adds
    int D_num_limit = 0;   // pieces in one purchase
    int G_purchase = 0;    // gold a piece
    std::int64_t sell = 0; // gold for a sold piece
    Items item_sell;       // or what it brings instead
    Items item_purchase;

    // Diamonds for so many.
    std::int64_t diamonds(std::int64_t count) const;
    // What selling one brings.
    Items sale() const { return item_sell.empty() ? Items{{"G", sell}} : item_sell; }

    static void fields(auto& f)
    {
        f("D_purchase", &ItemPrice::D_purchase);
        f("D_buy_num", &ItemPrice::D_buy_num);
        f("D_num_limit", &ItemPrice::D_num_limit);
        f("G_purchase", &ItemPrice::G_purchase);
        f("sell", &ItemPrice::sell);
        f("item_sell", &ItemPrice::item_sell);
        f("item_purchase", &ItemPrice::item_purchase);
    }
};

// What an item makes better for a while, in the city or on the island.
struct ItemBuff {
    static constexpr auto table = "item_buff";

    std::string type;                     // RESG production, ATC attack, DEF defence, ISD the island's defence
    int d_time = 0;                       // seconds
    std::map<std::string, double> effect; // those up to 1 are shares

    static void fields(auto& f)
    {
        f("type", &ItemBuff::type, needed);
        f("d_time", &ItemBuff::d_time, needed);
        f("effect", &ItemBuff::effect);
    }
};

// The text that tells a player what he is short of.
std::string_view shortageText(std::string_view id);

// The items that are counted. Pieces of equipment stand with the lord, each under a key of its own.
struct Bag {
    static constexpr auto block = "bagView";

    BindableArray<std::int64_t> item_list; // by item id

    static void fields(auto& f) { f("item_list", &Bag::item_list, within(0, mostOfAnything)); }
};

}
