/*
 * Works out what the activated parts of suits give, to the lord as plain sums and to his heroes as
 * shares of their own figures, and carries out the activation of a part. The `Pokedex` in the
 * ledger tells which parts are his, the tables what each is worth. Only `activatePart` changes the
 * collection, and it makes its checks before it pays.
 */
#include "wardrobe/rules/suits.h"

#include "bag/rules/trades.h"
#include "task/rules/measures.h"

namespace vq
{

bool Pokedex::has(const SuitPart& part) const
{
    const auto* parts = pokedex.find(part.suit_id);
    return parts && parts->contains(part.icon);
}

int Pokedex::getPartNum(const std::string& suit) const
{
    const auto* parts = pokedex.find(suit);
    return parts ? static_cast<int>(parts->size()) : 0;
}

std::vector<const SuitPart*> getItemBySuitId(Tables& tables, const std::string& suit)
{
    std::vector<const SuitPart*> parts;
    for (const auto& [id, part] : tables.get<SuitPart>())
        if (part.suit_id == suit)
            parts.push_back(&part);
    std::ranges::sort(parts, {}, &SuitPart::sort);
    return parts;
}

LordAttributes partsBonus(Tables& tables, const Pokedex& has, const std::string& suit)
{
    LordAttributes sum;
    for (const SuitPart* part : getItemBySuitId(tables, suit))
        if (has.has(*part))
            for (const auto& [name, of] : lordAttributeKinds)
                sum.*of += std::max<std::int64_t>(0, part->*of);
    return sum;
}

SetBonus setBonus(const Suit& suit, int parts)
{
    SetBonus sum;
    // The map runs from the lowest number up, so the loop can stop at the first step out of reach.
    // Steps add up: with bonuses from 2 and from 4 parts, three parts give the first and four give
    // both.
    for (const auto& [from, bonus] : suit.attribute) {
        if (from > parts)
            break;
        sum.lord_attribute = sum.lord_attribute + bonus.lord_attribute;
        for (const auto& [group, rates] : bonus.hero_attribute)
            sum.hero_attribute[group].add(rates);
    }
    return sum;
}

LordAttributes suitsBonus(Ledger& me)
{
    const Pokedex& has = me.mine<Pokedex>();
    LordAttributes sum;
    for (const auto& [id, parts] : has.pokedex)
        if (const Suit* suit = me.table<Suit>().find(id))
            sum = sum + partsBonus(me.tables(), has, id) + setBonus(*suit, has.getPartNum(id)).lord_attribute;
    return sum;
}

Attributes suitsShare(Ledger& me, const HeroKind& kind, const Attributes& own)
{
    constexpr double longestMeleeReach = 6;
    const HeroGroup group = kind.ran_h > longestMeleeReach ? rangedHeroes : meleeHeroes;
    Attributes share;
    for (const auto& [id, suit] : me.table<Suit>())
        share.add(setBonus(suit, me.mine<Pokedex>().getPartNum(id)).hero_attribute[group]);
    // Up to here the sum is a rate: 0.1 on an own figure of 500 becomes 50.
    for (const Attribute& attribute : attributeList)
        share.*attribute.of *= own.*attribute.of;
    return share;
}

bool canActivate(Ledger& me, const SuitPart& part)
{
    return part.suit_id == openSuit && !me.mine<Pokedex>().has(part) && canPay(me, part.need_item);
}

void activatePart(Ledger& me, const ActivatePart& order)
{
    Pokedex& has = me.mine<Pokedex>();
    const SuitPart& part = me.need(me.table<SuitPart>().find(order.part));
    requireOpen(me, "LORD_SUIT");
    me.require(part.suit_id == order.suit && order.suit == openSuit);
    me.require(!has.has(part), "suit_part_active");
    me.pay(part.need_item);
    // A copy, so the new part counts only once `set` puts the whole suit back.
    auto parts = has.pokedex.get(order.suit);
    parts[order.part] = 1;
    has.pokedex.set(order.suit, std::move(parts));
}

}
