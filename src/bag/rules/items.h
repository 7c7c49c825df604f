#pragma once

#include "core/bindable_array.h"
#include "core/enums.h"
#include "core/record.h"

namespace vq
{

// Items, currencies or both, by id: a price, a reward, what a box holds.
using Items = std::map<std::string, std::int64_t>;

// What all items of an id have in common. Their texts have the keys item_name_ID and item_desc_ID.
struct ItemKind {
    static constexpr auto table = "item";

    ItemType type{};
    int quality = 0;      // 1 to 6: white, green, blue, violet, orange, red
    std::string iconName; // of its picture, when that isn't the id

    static void fields(auto& f)
    {
        f("type", &ItemKind::type, needed);
        f("quality", &ItemKind::quality, needed);
        f("iconName", &ItemKind::iconName);
    }
};

// Gold, diamonds, wood, stone, iron and rice are in the purse, not in the bag.
bool isCurrency(std::string_view id);

// The text that tells a player what he is short of.
std::string_view shortageText(std::string_view id);

// A piece of the lord's equipment.
struct Equipment {
    std::string id;
    int streng = 0; // how often it was strengthened

    static void fields(auto& f)
    {
        f("id", &Equipment::id, needed);
        f("streng", &Equipment::streng);
    }
};

struct Bag {
    static constexpr auto block = "bagView";

    BindableArray<std::int64_t> item_list; // counts by item id
    BindableArray<Equipment> equip;        // each piece under a key of its own

    static void fields(auto& f)
    {
        f("item_list", &Bag::item_list);
        f("equip", &Bag::equip);
    }
};

}
