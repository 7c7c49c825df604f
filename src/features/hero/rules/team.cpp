/*
 * Builds heroes from the tables and turns them into the records that stand for them in a fight.
 * beginner gives the bare hero; newHero adds only his combat power, while grownHero raises him to
 * a level with the quality, rank, skills and soldiers usual there. heroTeam joins his attributes,
 * team skills and soldiers with the support passed in. Combat power is reckoned last, once the
 * other fields are set.
 */
#include "hero/rules/team.h"

#include "core/exp_levels.h"
#include "core/tables.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "sim/tables.h"

namespace vq
{

namespace
{

// From which level on players usually have a hero of a quality and star.
struct Usual {
    int level, quality, star;
};
// Sorted by level, since grownHero lets the last step reached win: level 60 gives quality 2 with 4
// stars.
constexpr Usual usual[] = {{1, 1, 1},  {12, 1, 2}, {24, 1, 3}, {34, 1, 4}, {42, 1, 5},  {50, 2, 3},  {58, 2, 4},
                           {66, 2, 5}, {74, 3, 3}, {80, 3, 4}, {90, 3, 5}, {100, 4, 3}, {106, 4, 4}, {110, 4, 5}};
constexpr int levelsOfAGrade = 30, topGrade = 4, topSoldierLevel = 10;

bool isOldEnoughToRise(Tables& tables, const Hero& hero)
{
    const Rank& rank = rankOf(tables, hero);
    // He must be above the level that an item needs, not just at it: an item for level 20 holds
    // him back at 20 and lets him pass at 21.
    for (int position = 1; position <= rankSlots; ++position)
        if (tables.get<ItemKind>().at(rank.item(position)).need_herolv >= hero.lv)
            return false;
    return hero.military_lv < highestRank(tables);
}

// Still without his combat power.
Hero beginner(Tables& tables, const std::string& id)
{
    const HeroKind& kind = tables.get<HeroKind>().at(id);
    // The initialisers must follow the order of the fields in Hero; those left out keep their
    // defaults.
    Hero hero{.id = id,
              .star = kind.star,
              .quality = kind.quality,
              .job = kind.job,
              .type = kind.type,
              .name = kind.name,
              .military = emptySlots()};
    if (!kind.sk3.empty())
        hero.skills[kind.sk3] = 1;
    return hero;
}

// As high as his own level, or as high as the skill can be raised.
int usualSkillLevel(Tables& tables, const std::string& skill, int heroLevel)
{
    // An upgrade from the level before means that his own level can be reached. Level 1 needs no
    // upgrade, so it is taken as it is.
    if (heroLevel == 1 || nextUpgrade(tables, skill, heroLevel - 1))
        return heroLevel;
    int level = 1;
    // Climbs until no upgrade is left: with rows up to 80, a hero of level 100 gets 80.
    while (nextUpgrade(tables, skill, level))
        ++level;
    return level;
}

// Needs his level, rank, quality and stars to be set, as they decide what is open and how high it
// goes.
void learnUsualSkills(Tables& tables, Hero& hero)
{
    for (const HeroSkill& skill : ownSkills(tables, hero.id))
        if (skill.need_rank <= hero.military_lv)
            hero.skills[skill.id] = usualSkillLevel(tables, skill.id, hero.lv);
    for (const HeroSkill& skill : teamSkills(tables, hero))
        if (skill.isOpenTo(hero))
            hero.skill_m[skill.id] = 1;
}

Value fightingFigures(const Attributes& all, int level)
{
    return {{"lv", level},        {"atk_p", all.atk_p}, {"atk_m", all.atk_m},
            {"def_p", all.def_p}, {"def_m", all.def_m}, {"hp", all.hp}};
}

Value heroProperty(Tables& tables, const Hero& hero, const Attributes& support)
{
    const Attributes all = allAttributes(tables, hero).add(support);
    Value property = fightingFigures(all, hero.lv);
    property.update({{"crit", all.crit},
                     {"crit_r", all.crit_r},
                     {"aegis", all.aegis},
                     {"aegis_r", all.aegis_r},
                     {"hit", all.hit},
                     {"hit_r", all.hit_r}});
    // Replaces the full hp set above: 1000 at a rate of 0.5 becomes 500.
    if (hero.rate_hp)
        property.update({{"hp", all.hp * *hero.rate_hp}, {"hp_rate", *hero.rate_hp}});
    if (hero.anger)
        property["anger"] = *hero.anger;
    return property;
}

void addSoldiers(Value& team, Tables& tables, const Hero& hero, const Attributes& support)
{
    // soldier_lv starts at 0, but the lowest row asked for is that of level 1.
    const int level = std::max(1, hero.soldier_lv);
    const std::string id = fmt::format("{}_{}", hero.soldier_id, level);
    const auto row = findRow(tables.get<sim::SoldierRow>("soldier"), id);
    require(row.has_value(), fmt::format("there are no soldiers {}", id));
    const sim::SoldierStats& own = row->property;
    // The figures of the soldiers themselves; what the hero lends them and the support come on
    // top.
    Attributes all{.atk_p = own.atkP, .def_p = own.defP, .atk_m = own.atkM, .def_m = own.defM, .hp = own.hp};
    all.add(lentAttributes(tables, hero)).add(support);
    // The limit caps the number: 14 soldiers with a limit of 12 go in as 12.
    team["soldier"] = {{"id", id},
                       {"num", std::min(hero.soldier_num, hero.soldier_max_num)},
                       {"property", fightingFigures(all, level)}};
    team["soldier_feature"] = writeRecord(row->feature);
}

void addTeamSkills(Value& team, Tables& tables, const Hero& hero)
{
    // Shares under the same name add up: 0.1 and 0.05 give 0.15.
    std::map<std::string, double> forHero, forSoldiers;
    for (const std::string& id : teamSkillsInForce(tables, hero)) {
        const TeamSkill& skill = tables.get<TeamSkill>().at(id);
        for (const auto& [what, share] : skill.effect)
            (skill.target_f == TeamSkill::For::hero ? forHero : forSoldiers)[what] += share;
    }
    team["buff"] = forHero;
    team["soldier_buff"] = forSoldiers;
}

}

Hero newHero(Tables& tables, const std::string& id)
{
    Hero hero = beginner(tables, id);
    hero.sword = heroPower(tables, hero);
    return hero;
}

Hero grownHero(Tables& tables, const std::string& id, int level)
{
    const HeroKind& kind = tables.get<HeroKind>().at(id);
    Hero hero = beginner(tables, id);
    hero.lv = level;
    hero.exp = expAt(tables.get<HeroLevel>(), level);
    for (const Usual& step : usual)
        if (step.level <= level)
            hero.quality = step.quality, hero.star = step.star;
    // Ends at the highest rank at the latest. His places for rank items stay empty all the same.
    while (isOldEnoughToRise(tables, hero))
        ++hero.military_lv;
    learnUsualSkills(tables, hero);

    // Levels 1 to 30 give grade 1, 31 to 60 grade 2, 61 to 90 grade 3, and from 91 on it stays 4.
    const int grade = std::min((level - 1) / levelsOfAGrade + 1, topGrade);
    hero.soldier_id = kind.soldiers(grade);
    // Level 45 is 15 levels into grade 2, which gives 5. Level 31 would give 0 and is lifted to 1;
    // level 150 would give 20 and is held at 10.
    hero.soldier_lv = std::clamp((level - levelsOfAGrade * (grade - 1)) / 3, 1, topSoldierLevel);
    hero.soldier_num = hero.soldier_max_num;
    hero.hero_pos = kind.heroPos();
    hero.sword = heroPower(tables, hero);
    return hero;
}

Value heroTeam(Tables& tables, const Hero& hero, int teamPos, const TeamSupport& support)
{
    Value team{{"team_pos", teamPos},
               {"hero_pos", hero.hero_pos},
               {"heroid", hero.id},
               {"heroidu", hero.id},
               {"military_lv", hero.military_lv},
               {"star", hero.star},
               {"skills", hero.skills},
               {"property", heroProperty(tables, hero, support.hero)}};
    addTeamSkills(team, tables, hero);
    // Without soldiers the record lacks the keys soldier and soldier_feature, while both buffs are
    // there anyway.
    if (hero.leadsSoldiers() && hero.soldier_num > 0)
        addSoldiers(team, tables, hero, support.soldiers);
    return team;
}

int getCurFmtCount(Tables& tables, int lordLevel, int vipLevel)
{
    const auto& sizes = tables.get<FormationSize>();
    // The first row's id is the least count, even when its conditions aren't met. So the table
    // needs at least one row, and its ids must be numbers.
    int count = std::stoi(sizes.begin()->id);
    for (const auto& [id, size] : sizes) {
        // Either level is enough for a row. The first row that both fall short of ends the search,
        // so the rows must go from easy to hard.
        if (lordLevel < size.lord_lv && vipLevel < size.vip_lv)
            break;
        count = std::stoi(id);
    }
    return count;
}

}
