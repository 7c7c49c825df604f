#pragma once

#include "bag/rules/items.h"
#include "hero/rules/hero.h"

// What the client sends about heroes and what it gets back, as both sides read it.

namespace vq
{

// Gives so many of an item to a hero.
struct FeedHero {
    std::string hero_idu;
    std::string item_id;
    std::int64_t item_num = 1;

    static void fields(auto& f)
    {
        f("hero_idu", &FeedHero::hero_idu, needed);
        f("item_id", &FeedHero::item_id, needed);
        f("item_num", &FeedHero::item_num);
    }
};

}
