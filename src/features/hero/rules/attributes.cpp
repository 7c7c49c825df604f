/*
 * Adds up a hero's attributes from the tables and weighs them into his combat power. ownAttributes
 * joins kind, growth, converted points and rank; wornAttributes joins rank items and fairies;
 * heroPower takes both and adds his skills. The loops run over attributeList, so an attribute
 * missing there would be left out of every sum.
 */
#include "hero/rules/attributes.h"

#include "core/tables.h"
#include "hero/rules/ranks.h"

namespace vq
{

namespace
{

// What one point of strength, intellect, defence, constitution or command gives.
struct PointWorth {
    static constexpr auto table = "hero_attribute";
    Attributes attribute_hero, attribute_soldier;

    static void fields(auto& f)
    {
        f("attribute_hero", &PointWorth::attribute_hero);
        f("attribute_soldier", &PointWorth::attribute_soldier);
    }
};

struct FairyLevel {
    Attributes attribute;
    static void fields(auto& f) { f("attribute", &FairyLevel::attribute); }
};

// Converts points into what they are worth to the hero or to a soldier, as `whom` selects. With 20
// points at the start, a growth of 1.5 and level 10, he has 35 points, and the row's attributes
// are added 35 times. Attributes without a row convert into nothing.
Attributes worthOfPoints(Tables& tables, const Hero& hero, Attributes PointWorth::*whom)
{
    const HeroKind& kind = tables.get<HeroKind>().at(hero.id);
    const Attributes growth = kind.growth(hero.star, hero.quality);
    Attributes sum;
    for (const Attribute& point : attributeList)
        if (const PointWorth* worth = tables.get<PointWorth>().find(point.id))
            sum.add(worth->*whom, kind.*point.of + growth.*point.of * hero.lv);
    return sum;
}

}

Attributes& Attributes::add(const Attributes& more, double times)
{
    for (const Attribute& attribute : attributeList)
        this->*attribute.of += more.*attribute.of * times;
    return *this;
}

Attributes HeroKind::growth(int atStar, int atQuality) const
{
    const std::array byQuality{&grow_up, &rare_grow_up, &epic_grow_up, &legend_grow_up};
    // Below 1 there is no growth, and the check also keeps the indexes below from wrapping around.
    // Above the top, the last entry counts: star 7 in a list of five reads the fifth.
    if (atQuality < 1 || atStar < 1)
        return {};
    const std::vector<Attributes>& byStar = *byQuality[std::size_t(std::min(atQuality, Hero::topQuality)) - 1];
    return byStar.empty() ? Attributes() : byStar[std::min(std::size_t(atStar), byStar.size()) - 1];
}

std::string HeroKind::soldiers(int grade) const
{
    constexpr int types = 5;
    // Each grade takes up five numbers: type 3 of grade 2 is 5 * 1 + 3, so "S8". Only the first of
    // his types counts.
    return soldier_type.empty() ? std::string() : fmt::format("S{}", types * (grade - 1) + soldier_type.front());
}

Attributes ownAttributes(Tables& tables, const Hero& hero)
{
    const HeroKind& kind = tables.get<HeroKind>().at(hero.id);
    Attributes sum = kind;
    // The points are converted from kind, star, quality and level alone. Points that a rank, an
    // item or a fairy adds count as points but aren't turned into other attributes.
    sum.add(kind.growth(hero.star, hero.quality), hero.lv)
        .add(worthOfPoints(tables, hero, &PointWorth::attribute_hero));
    if (hero.military_lv > 1)
        sum.add(rankOf(tables, hero));
    // Rounds halves up, and only after everything is summed, so that fractions of the single parts
    // aren't lost.
    for (const Attribute& attribute : attributeList)
        sum.*attribute.of = std::floor(sum.*attribute.of + 0.5);
    return sum;
}

Attributes itemAttributes(Tables& tables, const std::string& item)
{
    Attributes effect;
    if (const ItemKind* kind = tables.get<ItemKind>().find(item))
        for (const Attribute& attribute : attributeList)
            effect.*attribute.of = static_cast<double>(kind->gives(attribute.id));
    return effect;
}

Attributes fairyAttributes(Tables& tables, const std::string& id, int level)
{
    const auto* levels = tables.get<std::vector<FairyLevel>>("fairy_attribute").find(id);
    if (!levels || levels->empty() || level < 1)
        return {};
    // A level beyond the table's end gives what the last one gives.
    return (*levels)[std::min(std::size_t(level), levels->size()) - 1].attribute;
}

Attributes wornAttributes(Tables& tables, const Hero& hero)
{
    Attributes sum;
    const Rank& rank = rankOf(tables, hero);
    for (int position = 1; position <= rankSlots; ++position)
        if (hero.wears(position))
            sum.add(itemAttributes(tables, rank.item(position)));
    for (const auto& [slot, fairy] : hero.fairy_)
        sum.add(fairyAttributes(tables, fairy.id, fairy.lv));
    return sum;
}

Attributes allAttributes(Tables& tables, const Hero& hero)
{
    return ownAttributes(tables, hero).add(wornAttributes(tables, hero));
}

Attributes lentAttributes(Tables& tables, const Hero& hero)
{
    return worthOfPoints(tables, hero, &PointWorth::attribute_soldier);
}

std::int64_t heroPower(Tables& tables, const Hero& hero)
{
    // Attributes not named here weigh 0. The points other than `cmd` therefore count only through
    // what they were converted into.
    constexpr Attributes weights{.cmd = 6,
                                 .atk_p = 2,
                                 .def_p = 1,
                                 .atk_m = 2,
                                 .def_m = 1,
                                 .hp = 0.25,
                                 .crit = 1,
                                 .crit_r = 1,
                                 .aegis = 1,
                                 .aegis_r = 1,
                                 .hit_r = 1,
                                 .hit = 1};
    constexpr double skillLevel = 15;
    const Attributes all = allAttributes(tables, hero);
    double power = 0;
    for (const Attribute& attribute : attributeList)
        power += all.*attribute.of * weights.*attribute.of;
    // Each skill level is worth the same: skills at 3 and 5 add 15 * 8 = 120.
    for (const auto& [skill, level] : hero.skills)
        power += skillLevel * level;
    return std::llround(power);
}

}
