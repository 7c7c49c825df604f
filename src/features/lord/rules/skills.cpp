/*
 * Reads the table of the lord's skills and changes what he has learnt. skillTiers groups the rows
 * of level 1 into tiers, from which the questions about open and waiting tiers are answered.
 * Learning, raising and forgetting check first, pay where there is a price, and write `have_skill`
 * last. The refund is worked out apart from the reset, so skillRefund has to run while he still
 * has his levels.
 */
#include "lord/rules/skills.h"

#include "lord/rules/equipment.h"

namespace vq
{

const LordSkillLevel* lordSkillLevel(Tables& tables, const std::string& id, int level)
{
    return tables.get<LordSkillLevel>().find(fmt::format("{}_{}", id, level));
}

std::string SkillTier::chosen(const Lord& lord) const
{
    const auto found =
        std::ranges::find_if(skills, [&](const std::string& id) { return lord.have_skill.contains(id); });
    return found == skills.end() ? "" : *found;
}

std::vector<SkillTier> skillTiers(Tables& tables)
{
    // Keyed by tier number, so the tiers come out in order however the rows lie. Places count from
    // 1: x = 3 goes to index 2, and an x outside 1 to 3 makes `at` throw.
    std::map<int, SkillTier> byNumber;
    for (const auto& [id, row] : tables.get<LordSkillLevel>()) {
        if (row.skill_lv != 1)
            continue;
        SkillTier& tier = byNumber[row.type.y];
        tier.skills.at(static_cast<std::size_t>(row.type.x - 1)) = row.skillid;
        // The skill in the first place sets the opening level for its whole tier.
        if (row.type.x == 1)
            tier.lord_lv = row.lord_lv;
    }
    std::vector<SkillTier> tiers;
    for (auto& [number, tier] : byNumber)
        tiers.push_back(std::move(tier));
    return tiers;
}

int getHadSkillNumByLordLv(Tables& tables, int lordLevel)
{
    const auto isOpen = [&](const SkillTier& tier) { return tier.lord_lv <= lordLevel; };
    return static_cast<int>(std::ranges::count_if(skillTiers(tables), isOpen));
}

bool canLordSklActivate(Tables& tables, const Lord& lord)
{
    const auto waits = [&](const SkillTier& tier) { return tier.lord_lv <= lord.lv && tier.chosen(lord).empty(); };
    return std::ranges::any_of(skillTiers(tables), waits);
}

bool canLordSklLvUp(Ledger& me)
{
    const Lord& lord = me.mine<Lord>();
    return std::ranges::any_of(lord.have_skill, [&](const auto& skill) {
        // Null at the highest level, so this has to be tested before its price is read.
        const LordSkillLevel* next = lordSkillLevel(me.tables(), skill.first, skill.second + 1);
        return next && next->lord_lv <= lord.lv && missingOf(me, next->need_item).empty();
    });
}

void learnLordSkill(Ledger& me, const OfLordSkill& skill)
{
    Lord& lord = me.mine<Lord>();
    const LordSkillLevel& first = me.need(lordSkillLevel(me.tables(), skill.skill_id, 1));
    me.require(lord.lv >= first.lord_lv, "lord_too_low");
    // Tiers are compared through the rows of level 1. The skill itself is refused too if he knows
    // it, which keeps a raised one from falling back to level 1.
    for (const auto& [known, level] : lord.have_skill)
        if (const LordSkillLevel* other = lordSkillLevel(me.tables(), known, 1))
            me.require(other->type.y != first.type.y, "lord_tier_taken");
    lord.have_skill.set(skill.skill_id, 1);
}

void raiseLordSkill(Ledger& me, const OfLordSkill& skill)
{
    Lord& lord = me.mine<Lord>();
    const int level = me.need(lord.have_skill.find(skill.skill_id)) + 1;
    const LordSkillLevel& next = me.need(lordSkillLevel(me.tables(), skill.skill_id, level), "hero_tips3");
    me.require(lord.lv >= next.lord_lv, "lord_too_low");
    me.pay(next.need_item);
    lord.have_skill.set(skill.skill_id, level);
}

Items skillResetPrice(Ledger& me)
{
    return me.count(skillResetBook) > 0 ? Items{{skillResetBook, 1}} : Items{{"D", skillResetDiamonds}};
}

SkillRefund skillRefund(Tables& tables, const Lord& lord)
{
    Items spent;
    for (const auto& [id, row] : tables.get<LordSkillLevel>())
        if (row.skill_lv <= lord.have_skill.get(row.skillid))
            for (const auto& [item, count] : row.need_item)
                spent[item] += count;
    // The percentage is taken of the whole sum, so it rounds down once for each item: 3 and 5 make
    // 8 and give back 4, where halving them singly would give 1 + 2 = 3.
    for (auto& [item, count] : spent)
        count = count * skillResetPercent / 100;
    return {spent};
}

void resetLordSkills(Ledger& me, const SkillRefund& refund)
{
    Lord& lord = me.mine<Lord>();
    me.require(!lord.have_skill.empty(), "hero_tips6");
    me.pay(skillResetPrice(me));
    me.grant(refund.item_list);
    lord.have_skill.updateTo({});
}

}
