#pragma once

#include "charge/rules/products.h"

// Packs that are sold for real money and for a short time: the flash sale, of which there is one, and the random boxes,
// of which each is to be had once.

namespace vq
{

// What the table of products says of them beside the usual.
struct OfferedPack : Product {
    std::int64_t item_diamond_value = 0; // of the things in it
    int need_svip_lv_min = 0, need_svip_lv_max = 99;
    int sort = 1; // of the texts that praise it

    static void fields(auto& f)
    {
        Product::fields(f);
        f("item_diamond_value", &OfferedPack::item_diamond_value);
        f("need_svip_lv_min", &OfferedPack::need_svip_lv_min);
        f("need_svip_lv_max", &OfferedPack::need_svip_lv_max);
        f("sort", &OfferedPack::sort);
    }
};
inline constexpr const char *flashPacks = "flash", *randomBoxes = "random"; // types of products

// How the basic information tells of them, while they run.
struct FlashTold {
    std::int64_t last_time = 0; // seconds left
    static void fields(auto& f) { f("last_time", &FlashTold::last_time, within(0, 1'000'000'000)); }
};
struct BoxesTold : FlashTold {
    std::map<int, int> box_list; // those that he has bought

    static void fields(auto& f)
    {
        FlashTold::fields(f);
        f("box_list", &BoxesTold::box_list);
    }
};
struct OffersTold {
    std::optional<FlashTold> panic_buying;
    std::optional<BoxesTold> rand_gift_data;

    static void fields(auto& f)
    {
        f("panic_buying", &OffersTold::panic_buying);
        f("rand_gift_data", &OffersTold::rand_gift_data);
    }
};

// The packs of a type for somebody with this SVIP level, the cheapest first, by the numbers of their products.
std::vector<std::pair<int, const OfferedPack*>> packsFor(Tables& tables, const char* type, int svip);

}
