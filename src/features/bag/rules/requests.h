#pragma once

#include "bag/rules/items.h"

// What the client sends about items and what it gets back, as both sides read it.

namespace vq
{

// So many of one item, to open, to use or to buy.
struct ItemAmount {
    std::string item_id;
    std::int64_t item_num = 1;

    static void fields(auto& f)
    {
        f("item_id", &ItemAmount::item_id, needed);
        f("item_num", &ItemAmount::item_num);
    }
};

// The same for "ItemAction.useItem", which calls the count otherwise.
struct UseItem {
    std::string item_id;
    std::int64_t num_item = 1;

    static void fields(auto& f)
    {
        f("item_id", &UseItem::item_id, needed);
        f("num_item", &UseItem::num_item);
    }
};

// So many of one item that gives stamina.
struct GainStamina {
    std::string item_id;
    std::int64_t item_num = 1;
    int type = 0; // 0 uses it up, 1 buys it for diamonds

    static void fields(auto& f)
    {
        f("item_id", &GainStamina::item_id, needed);
        f("item_num", &GainStamina::item_num);
        f("type", &GainStamina::type);
    }
};

// So many of one item, or one piece of equipment by its own key.
struct SellItem {
    std::string item_id;
    std::int64_t item_num = 1;
    std::optional<std::string> equip_idu;

    static void fields(auto& f)
    {
        f("item_id", &SellItem::item_id, needed);
        f("item_num", &SellItem::item_num);
        f("equip_idu", &SellItem::equip_idu);
    }
};

// Things that are sold together: how many of each, by item id.
struct SellItems {
    Items item_json;
    static void fields(auto& f) { f("item_json", &SellItems::item_json, needed); }
};
struct ResolveEquip {
    Items item;
    static void fields(auto& f) { f("item", &ResolveEquip::item, needed); }
};
// One thing so many times, or several at once.
struct BuyItems {
    std::optional<std::string> item_id;
    std::optional<std::int64_t> item_num;
    std::optional<Items> item;

    Items goods() const { return item && !item->empty() ? *item : Items{{item_id.value_or(""), item_num.value_or(1)}}; }

    static void fields(auto& f)
    {
        f("item_id", &BuyItems::item_id);
        f("item_num", &BuyItems::item_num);
        f("item", &BuyItems::item);
    }
};

// What the server has drawn from a box.
struct Gained {
    Items reward_list;
    std::string hero_idu; // of a hero's card; if that hero was here already, reward_list makes up for it

    static void fields(auto& f)
    {
        f("reward_list", &Gained::reward_list, within(0, mostOfAnything));
        f("hero_idu", &Gained::hero_idu, orZero);
    }
};

}
