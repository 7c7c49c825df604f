/*
 * Measures how far the player has come and turns that into the progress of tasks and the opening
 * of features. levelsOf picks a gatherer from the scales by growth type, and countAt and bestOf
 * reduce its list to one number. getGrowthTaskState and standingOf choose which of the two fits a
 * task, while isFeatureOpen compares the conditions of a feature's row with reachOf. The figures
 * are worked out from the ledger at each call, and the code here only reads it.
 */
#include "task/rules/measures.h"

#include "campaign/rules/campaign.h"
#include "city/rules/town.h"
#include "core/days.h"
#include "hero/rules/skills.h"
#include "lord/rules/equipment.h"
#include "session/rules/session.h"
#include "session/rules/unlocks.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

using Levels = std::vector<int>;
using Key = const std::string&;

constexpr auto anyBuilding = "build";

// A level that is still being built doesn't count.
Levels buildings(Ledger& me, Key kind)
{
    // While construction runs, build_lv is already the level aimed at. A building on its way from
    // 4 to 5 counts as 4, and a new one as 0, so that countAt with level 1 passes over it.
    const Town town = townOf(me);
    Levels levels;
    for (const auto& [slot, building] : town.city.building_list)
        if (kind == anyBuilding || kind == building.build_id)
            levels.push_back(building.build_lv - (town.constructionAt(slot) ? 1 : 0));
    return levels;
}

// The key is ignored, so all technologies count. Their levels come from techLv, not from the value
// stored beside the id.
Levels research(Ledger& me, Key)
{
    const Town town = townOf(me);
    Levels levels;
    for (const auto& [id, level] : town.research.tech)
        levels.push_back(town.techLv(id));
    return levels;
}

// The member pointer lets one function serve level, stars and rank, and each instance still fits
// the plain function pointer in Scale.
template <int Hero::*figure>
Levels heroes(Ledger& me, Key)
{
    Levels levels;
    for (const auto& [id, hero] : me.mine<Heroes>().had)
        levels.push_back(hero.*figure);
    return levels;
}

// One entry for each skill, not for each hero: two heroes with three own skills each give six
// levels, so a goal's num counts skills here.
Levels coreSkills(Ledger& me, Key)
{
    Levels levels;
    for (const auto& [id, hero] : me.mine<Heroes>().had)
        for (const HeroSkill& skill : ownSkills(me.tables(), id))
            levels.push_back(hero.skillLevel(skill.id));
    return levels;
}

// Worn or not.
Levels pieces(Ledger& me, FunctionRef<int(const LordEquip&)> levelOf)
{
    Levels levels;
    for (const auto& [slot, piece] : me.mine<Lord>().equip_on)
        levels.push_back(levelOf(piece));
    for (const auto& [idu, piece] : me.mine<Lord>().equip_bag)
        levels.push_back(levelOf(piece));
    return levels;
}

// The pointer takes plain functions and lambdas without captures, which convert to it; a lambda
// that captures can't stand in the table directly.
struct Scale {
    GrowthType type;
    Levels (*levels)(Ledger& me, Key key);
};
constexpr Scale scales[] = {
    {GrowthType::buildings, buildings},
    {GrowthType::research, research},
    {GrowthType::soldierLevel, [](Ledger& me, Key id) { return Levels{townOf(me).soldierLv(id)}; }},
    {GrowthType::heroLevel, heroes<&Hero::lv>},
    {GrowthType::heroStars, heroes<&Hero::star>},
    {GrowthType::heroRank, heroes<&Hero::military_lv>},
    {GrowthType::heroSkill, coreSkills},
    {GrowthType::lordLevel, [](Ledger& me, Key) { return Levels{me.mine<Lord>().lv.get()}; }},
    {GrowthType::equipStrength, [](Ledger& me, Key) { return pieces(me, [](auto& it) { return it.streng; }); }},
    {GrowthType::equipQuality,
     [](Ledger& me, Key) { return pieces(me, [&](auto& it) { return equipKind(me.tables(), it.id).quality; }); }},
};

}

std::vector<int> levelsOf(Ledger& me, GrowthType type, Key key)
{
    // A type without a scale, such as the 0 of a row with an empty type list, gives no levels and
    // so a progress of 0.
    const auto scale = std::ranges::find(scales, type, &Scale::type);
    return scale == std::end(scales) ? Levels() : scale->levels(me, key);
}

int countAt(Ledger& me, GrowthType type, int level, Key key)
{
    return static_cast<int>(std::ranges::count_if(levelsOf(me, type, key), [&](int its) { return its >= level; }));
}

int bestOf(Ledger& me, GrowthType type, Key key)
{
    const Levels levels = levelsOf(me, type, key);
    // std::ranges::max must not be called on an empty range.
    return levels.empty() ? 0 : std::ranges::max(levels);
}

GrowthState getGrowthTaskState(Ledger& me, const GrowthRow& row)
{
    // The names follow the order of Goal's members: key, value, num. Reordering those would
    // silently swap level and num.
    const auto [key, level, num] = row.goal();
    const GrowthType type = row.asks();
    const bool isSingle = type == GrowthType::lordLevel || type == GrowthType::soldierLevel;
    // {"B3": 5, "num": 1} with a best level of 3 shows 3 of 5; with "num" 3 and two buildings at 5
    // it shows 2 of 3. Level 1 and hero ranks are counted instead, as 0 or 1 of 1. Lord and
    // soldiers have a single level, so num plays no part.
    const bool showsLevel = isSingle || (num == 1 && level != 1 && type != GrowthType::heroRank);
    const int progress = showsLevel ? bestOf(me, type, key) : countAt(me, type, level, key);
    const int needed = showsLevel ? level : num;
    // Progress is capped for display: level 7 where 5 is needed shows as 5 of 5.
    return {progress >= needed, std::min(progress, needed), needed};
}

int standingOf(Ledger& me, const StoryRow& row)
{
    const TaskRow::Goal goal = row.goal();
    switch (row.asks()) {
    case StoryType::talk:
        // A talk has no measure of its own, so it stands at its full goal.
        return goal.value;
    case StoryType::stage:
        // A cleared stage proves one victory, not several: with a goal of 2 the result is 0 even
        // if it is cleared.
        return goal.value == 1 && boolClearStage(me, goal.key);
    case StoryType::build:
        return countAt(me, GrowthType::buildings, 1, goal.key);
    case StoryType::levelUp:
        return bestOf(me, GrowthType::buildings, goal.key);
    case StoryType::promotion:
        return bestOf(me, GrowthType::heroRank);
    case StoryType::recruit:
        return me.mine<Heroes>().had.contains(goal.key);
    case StoryType::wear:
        return goal.key == "EQ" ? static_cast<int>(me.mine<Lord>().equip_on.size()) : 0;
    default:
        return 0;
    }
}

// How far a fact of the tables has come. What is on his device only the client knows.
static std::int64_t reachOf(Ledger& me, Fact fact, const std::string& of)
{
    // Yes-or-no facts become 1 or 0, so isFeatureOpen can compare them with the wanted number just
    // like levels and days.
    switch (fact) {
    case Fact::lordLevel:
        return me.mine<Lord>().lv;
    case Fact::taskDone:
        return me.mine<Tasks>().isBehind(of);
    case Fact::mainTask:
        return me.mine<Tasks>().mainId() == of;
    case Fact::buildingLevel:
        return townOf(me).levelOf(of);
    case Fact::serverDay:
        // Full days gone by: 0 until the first 24 hours after s_start_time are over.
        return (me.now() - me.mine<ActorInfo>().s_start_time) / secondsADay;
    case Fact::svipLevel:
        return me.mine<Vip>().svip_lv;
    case Fact::packHere:
        return 1;
    }
    return 0;
}

bool isFeatureOpen(Ledger& me, const char* feature)
{
    // A feature without a row counts as closed, and requireOpen then demands what can't be met.
    const FunctionUnlock* row = me.table<FunctionUnlock>().find(feature);
    return row && awaitedBy(*row, [&](Fact fact, int wanted, const std::string& of) {
                      return reachOf(me, fact, of) >= wanted;
                  }) == Awaits::nothing;
}

void requireOpen(Ledger& me, const char* feature)
{
    me.require(isFeatureOpen(me, feature), "lord_too_low");
}

}
