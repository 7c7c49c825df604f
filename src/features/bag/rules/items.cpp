/*
 * Reads rows of the item and price tables for the trading rules. kindOf finds a row, contentsOf
 * and resourcesIn turn its effect into amounts, and useUp checks and takes the items before
 * anything is given for them. The rest are small sums for counts and prices.
 */
#include "bag/rules/items.h"

namespace vq
{

std::string_view ItemKind::fault() const
{
    const auto isAmount = [](const auto& entry) { return entry.second.is_number(); };
    const bool drawsOne = type == ItemType::MRRB || type == ItemType::GEM_BOX;
    // An empty effect must be refused separately, as all_of is true for an empty map.
    if (drawsOne && (effect.empty() || !std::ranges::all_of(effect, isAmount)))
        return "a surprise box needs amounts as its effect";
    if (const auto hero = effect.find("hero");
        type == ItemType::BOX && (hero == effect.end() || !hero->second.is_string()))
        return "a card needs its hero as its effect";
    return {};
}

std::int64_t ItemKind::gives(std::string_view what) const
{
    const auto found = effect.find(what);
    return found != effect.end() && found->second.is_number() ? found->second.get<std::int64_t>() : 0;
}

const ItemKind& kindOf(Ledger& me, std::string_view id)
{
    // Static, so that the returned reference stays valid; its default values name no effect and
    // allow no sale.
    static const ItemKind none;
    const ItemKind* kind = me.table<ItemKind>().find(id);
    return kind ? *kind : none;
}

Items contentsOf(const ItemKind& box, std::int64_t count)
{
    Items all;
    for (const auto& [id, each] : box.effect)
        if (each.is_number())
            all[id] = each.get<std::int64_t>() * count;
    return all;
}

Items resourcesIn(const ItemKind& pack)
{
    Items all;
    for (const char* letter : {"G", "W", "S", "I", "R", "D"})
        if (const std::int64_t amount = pack.gives(letter); amount > 0)
            all[letter] = amount;
    return all;
}

const ItemKind& useUp(Ledger& me, const std::string& id, std::int64_t count, std::initializer_list<ItemType> types)
{
    const ItemKind& kind = kindOf(me, id);
    // Type and upper limit are tested before the payment, so an item of the wrong type isn't used
    // up.
    me.require(std::ranges::find(types, kind.type) != types.end() && count <= mostAtOnce);
    me.pay({{id, 1}}, count);
    return kind;
}

std::int64_t mostToUse(std::int64_t held, std::int64_t each, std::int64_t room)
{
    // With 5 held, 100 each and room for 250, the answer is 2. Room below 100 gives 0, and an item
    // that fills up nothing is limited only by what is held.
    return each <= 0 ? held : std::clamp<std::int64_t>(room / each, 0, held);
}

std::int64_t wholeDiamonds(double exact)
{
    constexpr double hair = 1e-6; // 100 times 0.29 is a little less than 29
    // 28.999999 and a bit becomes 29, 2.7 becomes 2 and 0.3 becomes 1. Only a sum of zero or less
    // is free.
    return exact > 0 ? std::max<std::int64_t>(1, static_cast<std::int64_t>(exact + hair)) : 0;
}

std::int64_t ItemPrice::diamonds(std::int64_t count) const
{
    return wholeDiamonds(D_purchase * static_cast<double>(count));
}

std::string_view shortageText(std::string_view id)
{
    if (id == "D")
        return "msg_code_2";
    if (id == "G")
        return "msg_code_3";
    if (id == "P")
        return "lord_no_stamina";
    return "msg_code_8";
}

}
