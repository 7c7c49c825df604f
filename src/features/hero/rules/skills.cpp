/*
 * Finds a hero's skills by numbered columns of his table row and tells which are open, active or
 * ready to be raised. His own stand in sk1 to sk4, the team skills from sk6 on, and skillIn reads
 * both. Raising goes by a skill's type and level, activation by his quality, his stars and the
 * keys of skill_m.
 */
#include "hero/rules/skills.h"

#include "core/tables.h"
#include "sim/tables.h"

namespace vq
{

namespace
{

constexpr int ownSlots = 4, stars = 5;

struct UnlockRow {
    static constexpr auto table = "skill_hero_unlock";
    SkillUnlock unlock;
    static void fields(auto& f) { f("unlock", &UnlockRow::unlock, needed); }
};

HeroSkill skillIn(Tables& tables, const std::string& hero, int slot)
{
    const std::string column = fmt::format("sk{}", slot);
    const Value* row = tables.get<Value>("hero").find(hero);
    const UnlockRow* opening = tables.get<UnlockRow>().find(column);
    return row && opening ? HeroSkill{opening->unlock, row->value(column, "")} : HeroSkill();
}

}

std::vector<HeroSkill> ownSkills(Tables& tables, const std::string& hero)
{
    std::vector<HeroSkill> skills;
    for (int slot = 1; slot <= ownSlots; ++slot)
        if (HeroSkill skill = skillIn(tables, hero, slot); !skill.id.empty())
            skills.push_back(std::move(skill));
    // Stable, so skills of the same rank stay in slot order, and skillOfRank finds the lower slot
    // first.
    std::ranges::stable_sort(skills, {}, &HeroSkill::need_rank);
    return skills;
}

std::string skillOfRank(Tables& tables, const std::string& hero, int rank)
{
    for (const HeroSkill& skill : ownSkills(tables, hero))
        if (skill.need_rank == rank)
            return skill.id;
    return {};
}

const SkillUpgrade* nextUpgrade(Tables& tables, const std::string& skill, int level)
{
    const sim::SkillRow* first = tables.get<sim::SkillRow>("skill").find(skill + "_1");
    if (!first)
        return nullptr;
    const auto at = [&](std::int64_t lv) {
        return tables.get<SkillUpgrade>().find(fmt::format("{}_{}", first->type, lv));
    };
    // The row of the present level is the result, but the next one must exist too: at level 15 of
    // type 2, 2_16 is looked for and 2_15 returned. The sum is widened so that the highest int
    // doesn't overflow.
    return at(std::int64_t(level) + 1) ? at(level) : nullptr;
}

bool canRaiseSkill(Tables& tables, const Bag& bag, const Hero& hero)
{
    return std::ranges::any_of(hero.skills, [&](const auto& known) {
        const SkillUpgrade* next = nextUpgrade(tables, known.first, known.second);
        return next && next->allows(hero, known.second) && bag.item_list.get(next->need_item) >= next->item_num;
    });
}

bool locksSkills(Tables& tables, std::int64_t seconds)
{
    return seconds > tables.get<SkillUpgrade>().at("1_1").time_limit;
}

std::int64_t skillRestPrice(std::int64_t seconds)
{
    // Rounds up: 60 seconds cost 1, 61 cost 2, and 0 cost nothing.
    return (seconds + 59) / 60;
}

HeroSkill teamSkillAt(Tables& tables, const std::string& hero, int quality, int star)
{
    // Outside these ranges the number would hit another skill's column: quality 1 with star 6
    // would give 11, which is quality 2 with star 1.
    const bool exists = quality >= 1 && quality <= Hero::topQuality && star >= 1 && star <= stars;
    return exists ? skillIn(tables, hero, stars * quality + star) : HeroSkill();
}

std::vector<HeroSkill> teamSkills(Tables& tables, const Hero& hero)
{
    std::vector<HeroSkill> skills;
    const int quality = std::clamp(hero.quality, 1, Hero::topQuality);
    // With quality 3 and 2 stars, the first two come from quality 3 and the other three from
    // quality 2. Quality 1 has none before it, so there the ones still closed are listed.
    for (int star = 1; star <= stars; ++star)
        if (HeroSkill skill = teamSkillAt(tables, hero.id, std::max(1, quality - (star > hero.star)), star);
            !skill.id.empty())
            skills.push_back(std::move(skill));
    return skills;
}

bool canActivate(const Hero& hero, const HeroSkill& skill)
{
    return skill.isOpenTo(hero) && !hero.skill_m.contains(skill.id);
}

bool canActivateAny(Tables& tables, const Hero& hero)
{
    return std::ranges::any_of(teamSkills(tables, hero), [&](const auto& skill) { return canActivate(hero, skill); });
}

std::vector<std::string> teamSkillsInForce(Tables& tables, const Hero& hero)
{
    std::vector<std::string> skills;
    for (int star = 1; star <= stars; ++star)
        for (int quality = Hero::topQuality; quality >= 1; --quality)
            if (HeroSkill skill = teamSkillAt(tables, hero.id, quality, star); hero.skill_m.contains(skill.id)) {
                skills.push_back(std::move(skill.id));
                // Lower qualities of the same star no longer count.
                break;
            }
    return skills;
}

}
