/*
 * Works out which rank items a hero can wear, which can be composed, and what composing takes.
 * slotState looks first at what he wears, then at the bag, and only then asks planCompose, which
 * walks down the recipes. Hero and bag are only read; what a plan uses up is counted in the plan
 * itself.
 */
#include "hero/rules/ranks.h"

#include "core/levels.h"
#include "core/tables.h"

namespace vq
{

namespace
{

constexpr int deepestRecipe = 32; // more layers than this are a circle in the table

void compose(Tables& tables, const Bag& bag, const std::string& item, std::int64_t count, ComposePlan& plan, int depth)
{
    require(depth < deepestRecipe, "a rank item is made of itself");
    const Recipe* recipe = recipeOf(tables, item);
    if (!recipe) {
        plan.missing[item] += count;
        return;
    }
    plan.gold += recipe->need_gold * count;
    for (const auto& [part, each] : recipe->need_item) {
        // What other branches took is gone. With 3 in the bag and two branches that want 2 each,
        // the first takes 2, the second 1, and 1 is left to compose.
        const std::int64_t used = plan.uses.contains(part) ? plan.uses[part] : 0;
        const std::int64_t wanted = each * count, taken = std::min(wanted, bag.item_list.get(part) - used);
        if (taken > 0)
            plan.uses[part] += taken;
        if (taken < wanted)
            compose(tables, bag, part, wanted - taken, plan, depth + 1);
    }
}

}

const std::string& Rank::item(int position) const
{
    // Positions run from 1 to 5, and at() throws for others. The array holds pointers, so the
    // result refers into this row.
    return *std::array{&pos_1, &pos_2, &pos_3, &pos_4, &pos_5}.at(static_cast<std::size_t>(position - 1));
}

const Rank& rankOf(Tables& tables, const Hero& hero)
{
    // Static, since the caller gets a reference to it.
    static const Rank none;
    const Rank* rank = reachedRow(tables.get<Rank>(), hero.id, hero.military_lv);
    return rank ? *rank : none;
}

int highestRank(Tables& tables)
{
    return static_cast<int>(tables.get<MilitaryQuality>().size());
}

bool canRise(Tables& tables, const Hero& hero)
{
    for (int position = 1; position <= rankSlots; ++position)
        if (!hero.wears(position))
            return false;
    return hero.military_lv < highestRank(tables);
}

int highestKnownRank(int rank)
{
    // Highest first, as the first match wins: rank 10 gives 11, rank 8 gives 10, and rank 7 falls
    // through to 8.
    constexpr std::pair<int, int> heardOf[] = {{11, 12}, {9, 11}, {8, 10}};
    for (const auto& [from, highest] : heardOf)
        if (rank >= from)
            return highest;
    return 8;
}

const Recipe* recipeOf(Tables& tables, std::string_view item)
{
    const Recipe* recipe = tables.get<Recipe>().find(item);
    return recipe && !recipe->need_item.empty() ? recipe : nullptr;
}

ComposePlan planCompose(Tables& tables, const Bag& bag, const std::string& item, std::int64_t count)
{
    ComposePlan plan;
    compose(tables, bag, item, count, plan, 0);
    // The diamonds add up only what has a price, so they are the full cost only while forSale
    // holds.
    for (const auto& [part, lacking] : plan.missing)
        if (const ItemPrice* price = tables.get<ItemPrice>().find(part); price && price->D_purchase > 0)
            plan.diamonds += price->diamonds(lacking);
        else
            plan.forSale = false;
    return plan;
}

MitState slotState(Tables& tables, const Bag& bag, const Hero& hero, int position)
{
    if (hero.wears(position))
        return MitState::HAS_USER;
    const std::string& item = rankOf(tables, hero).item(position);
    const ItemKind* kind = tables.get<ItemKind>().find(item);
    // An item in the bag settles it, even when his level is too low; composing isn't considered
    // then.
    if (kind && bag.item_list.get(item) > 0)
        return kind->need_herolv > hero.lv ? MitState::Lv_DISABLED : MitState::CAN_USER;
    return planCompose(tables, bag, item).covered() ? MitState::NO_ITEM_BUT_COMPOSE : MitState::NO_ITEM;
}

// slotState judges a place alone, so the items that earlier places claim are counted here. With
// one in the bag for two places, only the first is listed.
std::vector<int> wearableSlots(Tables& tables, const Bag& bag, const Hero& hero)
{
    std::vector<int> positions;
    Items taken;
    const Rank& rank = rankOf(tables, hero);
    for (int position = 1; position <= rankSlots; ++position)
        if (const std::string& item = rank.item(position);
            slotState(tables, bag, hero, position) == MitState::CAN_USER && ++taken[item] <= bag.item_list.get(item))
            positions.push_back(position);
    return positions;
}

}
