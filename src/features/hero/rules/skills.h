#pragma once

#include "bag/rules/items.h"
#include "hero/rules/hero.h"

// A hero has four skills of his own, which his ranks open and runes raise, and five team skills for each quality, which
// his stars open.

namespace vq
{

class Tables;

// What opens one of a hero's places for a skill.
struct SkillUnlock {
    int need_rank = 1, need_star = 1, need_quality = 1;

    static void fields(auto& f)
    {
        f("need_rank", &SkillUnlock::need_rank);
        f("need_star", &SkillUnlock::need_star);
        f("need_quality", &SkillUnlock::need_quality);
    }
};

struct HeroSkill : SkillUnlock {
    std::string id;

    // Of a team skill: whether his quality and stars have come so far.
    bool isOpenTo(const Hero& hero) const
    {
        return std::tie(hero.quality, hero.star) >= std::tie(need_quality, need_star);
    }
};

// In the order in which the ranks open them.
std::vector<HeroSkill> ownSkills(Tables& tables, const std::string& hero);
// Empty when this rank opens none.
std::string skillOfRank(Tables& tables, const std::string& hero, int rank);

// What it takes to raise a skill of a type from a level to the next: "2_15".
struct SkillUpgrade {
    static constexpr auto table = "skill_upgrade";

    std::string need_item;
    std::int64_t item_num = 0;
    int cool_time = 0;  // seconds that it adds to the one cool-down of all heroes
    int time_limit = 0; // with more than this left, no skill is raised until all of it has run out
    int lv_gap = 0;     // by which the skill stays below the hero's level

    bool allows(const Hero& hero, int level) const { return level < hero.lv - lv_gap; }

    static void fields(auto& f)
    {
        f("need_item", &SkillUpgrade::need_item, needed);
        f("item_num", &SkillUpgrade::item_num, needed);
        f("cool_time", &SkillUpgrade::cool_time);
        f("time_limit", &SkillUpgrade::time_limit);
        f("lv_gap", &SkillUpgrade::lv_gap);
    }
};
// Null at the highest level, and for a skill that isn't learned.
const SkillUpgrade* nextUpgrade(Tables& tables, const std::string& skill, int level);
// Whether his level and the bag allow to raise any of his skills.
bool canRaiseSkill(Tables& tables, const Bag& bag, const Hero& hero);

// Whether so many seconds of cool-down are too many, and the diamonds that end them: one for each minute begun.
bool locksSkills(Tables& tables, std::int64_t seconds);
std::int64_t skillRestPrice(std::int64_t seconds);

// What a team skill does, as shares. Where there are two, they are equal.
struct TeamSkill {
    static constexpr auto table = "skill_legion";
    enum class For { hero = 1, soldiers };

    For target_f = For::hero;
    std::map<std::string, double> effect;

    static void fields(auto& f)
    {
        f("target_f", &TeamSkill::target_f);
        f("effect", &TeamSkill::effect);
    }
};

// The one that a star opens at a quality. Its id is empty where the hero has none.
HeroSkill teamSkillAt(Tables& tables, const std::string& hero, int quality, int star);
// One for each star: that of his quality where he has the star, else the one of the quality before.
std::vector<HeroSkill> teamSkills(Tables& tables, const Hero& hero);
bool canActivate(const Hero& hero, const HeroSkill& skill);
bool canActivateAny(Tables& tables, const Hero& hero);
// Those that count in a fight: for each star, the active one of the highest quality.
std::vector<std::string> teamSkillsInForce(Tables& tables, const Hero& hero);

}
