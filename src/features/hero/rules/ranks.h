#pragma once

#include "bag/rules/items.h"
#include "hero/rules/attributes.h"

// A hero rises in rank when he wears the five items that his rank asks for. Most of them are composed of others.

namespace vq
{

// One rank of one hero, "H1_3": the items that it asks for, and all that the ranks up to it have added to him.
struct Rank : Attributes {
    static constexpr auto table = "hero_military";

    std::string pos_1, pos_2, pos_3, pos_4, pos_5;

    const std::string& item(int position) const;

    static void fields(auto& f)
    {
        for (const Attribute& attribute : attributeList)
            f((std::string(attribute.id) + "_all").c_str(), attribute.of);
        f("pos_1", &Rank::pos_1, needed);
        f("pos_2", &Rank::pos_2, needed);
        f("pos_3", &Rank::pos_3, needed);
        f("pos_4", &Rank::pos_4, needed);
        f("pos_5", &Rank::pos_5, needed);
    }
};

// A rank without a row asks for nothing and adds nothing.
const Rank& rankOf(Tables& tables, const Hero& hero);
int highestRank(Tables& tables);
// He wears all five, and there is a higher rank.
bool canRise(Tables& tables, const Hero& hero);
// The highest ranks are a secret: the last one that a hero of this rank has heard of.
int highestKnownRank(int rank);

// How a rank item is made. One without `need_item` can only be found.
struct Recipe {
    static constexpr auto table = "hero_mr";

    std::int64_t need_gold = 0;
    Items need_item;

    static void fields(auto& f)
    {
        f("need_gold", &Recipe::need_gold);
        f("need_item", &Recipe::need_item);
    }
};
// Null for what can't be composed.
const Recipe* recipeOf(Tables& tables, std::string_view item);

// What it takes to compose an item, through all layers: what the bag holds is used once, the rest is composed in turn.
struct ComposePlan {
    Items uses;    // of the bag
    Items missing; // what is neither there nor can be composed
    std::int64_t gold = 0;
    std::int64_t diamonds = 0; // that buy what is missing
    bool forSale = true;       // all of that has a price

    bool covered() const { return missing.empty(); }
};
ComposePlan planCompose(Tables& tables, const Bag& bag, const std::string& item, std::int64_t count = 1);

MitState slotState(Tables& tables, const Bag& bag, const Hero& hero, int position);
// The places that he can fill from the bag, all at once.
std::vector<int> wearableSlots(Tables& tables, const Bag& bag, const Hero& hero);

}
