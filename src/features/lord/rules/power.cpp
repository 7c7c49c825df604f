/*
 * Adds up the lord's attributes and the player's combat power, and turns the attributes into
 * bonuses for heroes and soldiers. The attributes are the base of his level plus what each
 * function in `gear` returns; lordStrength weighs that sum and is itself one of the `strengths`
 * that swordOf adds. Results are returned and not written back into the lord.
 */
#include "lord/rules/power.h"

#include "city/rules/town.h"
#include "hero/rules/growth.h"
#include "lord/rules/equipment.h"
#include "lord/rules/fashion.h"
#include "mount/rules/mounts.h"
#include "wardrobe/rules/suits.h"

namespace vq
{

namespace
{

// At level 1, in the one row "lord_1".
struct LordBase : LordAttributes {
    static constexpr auto table = "lord";
};

// What a type of soldiers gets of the sum of the lord's attributes.
struct SoldierShare : UnitBonus {
    static constexpr auto table = "lord_attribute_soldier";
    double attribute_coff = 0;

    static void fields(auto& f)
    {
        UnitBonus::fields(f);
        f("attribute_coff", &SoldierShare::attribute_coff, needed);
    }
};

std::int64_t lordStrength(Ledger& me)
{
    constexpr std::int64_t blow = 8, health = 3, skillLevel = 120;
    const LordAttributes has = lordAttributes(me);
    // Defence counts once here, although heroBonus and battleLord give it out twice, as def_p and
    // def_m. With 10 in each attribute and one skill at level 2 the result is 8 * 30 + 3 * 10 +
    // 120 * 2 = 510.
    std::int64_t sum = blow * (has.t_attack + has.t_wisdom + has.t_def) + health * has.t_hp;
    for (const auto& [id, level] : me.mine<Lord>().have_skill)
        sum += skillLevel * level;
    return sum;
}

// All that adds to the lord's attributes.
constexpr LordAttributes (*gear[])(Ledger&) = {
    equipmentBonus,
    getAllAttrByFashion,
    getLordMountOfferAttr,
    suitsBonus,
};

// All that adds to the player's combat power.
constexpr std::int64_t (*strengths[])(Ledger&) = {
    lordStrength,
    heroesStrength,
    [](Ledger& me) { return townOf(me).sword(); },
};

}

LordAttributes baseAttributes(Tables& tables, int level)
{
    // Level 1 adds nothing to the row, level 30 adds 29 to each of the four values.
    const std::int64_t grown = level - 1;
    return tables.get<LordBase>().at("lord_1") + LordAttributes{grown, grown, grown, grown};
}

LordAttributes equipmentBonus(Ledger& me)
{
    LordAttributes sum;
    for (const auto& [slot, piece] : me.mine<Lord>().equip_on)
        sum = sum + wornAttributes(me.tables(), piece);
    return sum;
}

LordAttributes getLordAddAttr(Ledger& me)
{
    LordAttributes sum;
    for (const auto bonus : gear)
        sum = sum + bonus(me);
    return sum;
}

LordAttributes lordAttributes(Ledger& me)
{
    return baseAttributes(me.tables(), me.mine<Lord>().lv) + getLordAddAttr(me);
}

UnitBonus heroBonus(const LordAttributes& lord, const std::map<std::string, double, std::less<>>& shares)
{
    const auto part = [&](std::string_view share, std::int64_t of) {
        // A share that the hero's row lacks counts as 0. The product is rounded down: 0.35 of 101
        // is 35.35 and gives 35.
        const auto found = shares.find(share);
        return found == shares.end() ? 0 : std::floor(found->second * static_cast<double>(of));
    };
    return {part("a_atk_p", lord.t_attack), part("a_atk_m", lord.t_wisdom), part("a_def_p", lord.t_def),
            part("a_def_m", lord.t_def), part("a_hp", lord.t_hp)};
}

UnitBonus soldierBonus(Tables& tables, const LordAttributes& lord, int soldierType)
{
    const SoldierShare& share = tables.get<SoldierShare>().at(std::to_string(soldierType));
    // A total of 200 with a coefficient of 0.5 makes 100, of which an atk_p of 0.3 yields 30.
    const double all = static_cast<double>(lord.total()) * share.attribute_coff;
    return {all * share.atk_p, all * share.atk_m, all * share.def_p, all * share.def_m, all * share.hp};
}

std::int64_t swordOf(Ledger& me)
{
    std::int64_t sum = 0;
    for (const auto strength : strengths)
        sum += strength(me);
    return sum;
}

Value battleLord(Ledger& me, const std::vector<std::string>& skills)
{
    const Lord& lord = me.mine<Lord>();
    const LordAttributes has = lordAttributes(me);
    Value levels = Value::object();
    for (const std::string& id : skills)
        if (const int* level = lord.have_skill.find(id))
            levels[id] = *level;
    return {{"lord_property",
             {{"atk_p", has.t_attack}, {"atk_m", has.t_wisdom}, {"def_p", has.t_def}, {"def_m", has.t_def}}},
            {"lord_skills", levels},
            {"sword", lord.sword.get()},
            {"uid", lord.uid},
            {"lv", lord.lv.get()},
            {"fashion", lookOf(lord).clothes},
            {"img", lord.img}};
}

}
