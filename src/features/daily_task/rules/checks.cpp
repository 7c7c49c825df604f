/*
 * Says for a CheckType how its progress is known. taskType() looks up a row, in which counts
 * filters an event that was heard and standing reads a figure out of the ledger; the small
 * functions before it are what the rows point to. bolCheckTypeMatch() uses the same rows to tell
 * whether an event concerns a task by type alone, and what the event brings is left to counts.
 */
#include "daily_task/rules/checks.h"

#include "arena/rules/arena.h"
#include "campaign/rules/campaign.h"
#include "city/rules/town.h"
#include "core/enums.h"
#include "island/rules/island.h"
#include "lord/rules/lord.h"
#include "mount/rules/mounts.h"
#include "session/rules/session.h"
#include "seven_day/rules/seven_day.h"
#include "task/rules/measures.h"
#include "tavern/rules/summon.h"

namespace vq
{

namespace
{

using enum CheckType;

bool won(const SevenDayTask&, const TaskCheckRecord& happened)
{
    // An event that brings no "win" gives null here, which equals no number, so it isn't taken for
    // a victory.
    return happened.payload("win") == static_cast<int>(BattleCamp::WE);
}

bool wonThere(const SevenDayTask& task, const TaskCheckRecord& happened)
{
    // The stage must be the very one in pre_condition; a victory elsewhere doesn't count.
    return won(task, happened) && happened.payload("stage_id") == task.pre_condition;
}

// The mode is a template argument because TaskType holds a plain function pointer, which can't
// carry a value along.
template <DungeonType mode>
bool wonIn(const SevenDayTask& task, const TaskCheckRecord& happened)
{
    return won(task, happened) && happened.payload("dungeon_type") == int(mode);
}

bool forDiamonds(const SevenDayTask&, const TaskCheckRecord& happened)
{
    // This type is a field of the event itself and not under "data", so payload() wouldn't find
    // it. An event without it passes for type 0.
    return bolTopSummon(SummonType(happened.event_data.value("type", 0)));
}

// No event counts for these tasks. Other managers know how they stand.
bool never(const SevenDayTask&, const TaskCheckRecord&)
{
    return false;
}

// The types that use this have the same numbers in GrowthType.
std::int64_t best(Ledger& me, const SevenDayTask& task)
{
    return bestOf(me, GrowthType(task.task_ck_type));
}

std::int64_t clearedStage(Ledger& me, const SevenDayTask& task)
{
    // True becomes 1 and false 0, so the progress is either nothing or one.
    return boolClearStage(me, task.conditionText());
}

std::int64_t castle(Ledger& me, const SevenDayTask&)
{
    return townOf(me).castleLv();
}

std::int64_t placeInArena(Ledger& me, const SevenDayTask&)
{
    return me.mine<ArenaPlace>().rank;
}

std::int64_t mountsRaised(Ledger& me, const SevenDayTask&)
{
    return me.mine<Stable>().gr_d;
}

std::int64_t islandMedals(Ledger& me, const SevenDayTask&)
{
    return me.mine<IslandView>().medal;
}

// The most he ever had: the wounded of the next battle don't take a reached goal away.
std::int64_t highestPower(Ledger& me, const SevenDayTask&)
{
    // With 900 now and 1200 once, it is 1200.
    return std::max(me.mine<Lord>().sword.get(), me.mine<ActorInfo>().his_Sword.get());
}

std::int64_t hasSoldiers(Ledger& me, const SevenDayTask& task)
{
    const auto [grade, level] = task.conditionPair();
    // One kind must meet all of it: for the pair 3 and 5, an unlocked kind of grade 3 at level 5
    // or more gives 1, while one of grade 4 at level 9 doesn't help. The row is checked before its
    // grade is read, as the pointer may be null.
    return std::ranges::any_of(townOf(me).getAllSoldier(), [&](const SoldierKind& kind) {
        return kind.unlock && kind.row && kind.row->grade == grade && kind.lv >= level;
    });
}

}

// Null stands for all three ways to miss: no "data", "data" that is no object, and an object
// without the field. The checks above can therefore compare the result at once.
Value TaskCheckRecord::payload(const char* field) const
{
    const auto data = event_data.find("data");
    return data != event_data.end() && data->is_object() ? data->value(field, Value()) : Value();
}

// A row that names no with counts under its own type, which is the default of that field. counts
// and standing stay null where a row leaves them out, so a caller has to look before calling them.
// The table is static, which keeps the returned reference valid.
const TaskType& taskType(CheckType type)
{
    // clang-format off
    static const TaskType all[] = {
        // What is done again and again.
        {.type = stageBattle,    .deed = {"stage_battle"}},
        {.type = stageWins,      .with = stageBattle,  .deed = {"stage"},             .counts = wonThere},
        {.type = normalWins,     .with = stageBattle,  .deed = {"stage_won", "1"},    .counts = wonIn<DungeonType::NOR>},
        {.type = eliteWins,      .with = stageBattle,  .deed = {"stage_won", "2"},    .counts = wonIn<DungeonType::ELITE>},
        {.type = heroWins,       .with = stageBattle,  .deed = {"stage_won", "3"},    .counts = wonIn<DungeonType::HERO>},
        {.type = harvest,        .deed = {"collect"}},
        {.type = training,       .deed = {"train"}},
        {.type = pouring,        .deed = {"pour"}},
        {.type = summon,         .deed = {"summon"}},
        {.type = topSummon,      .with = summon,       .deed = {"summon", "D"},       .counts = forDiamonds},
        {.type = towerBattle,    .deed = {"tower_battle"}},
        {.type = islandBattle,   .deed = {"isres_atk"}},
        {.type = islandWins,     .with = islandBattle, .deed = {"isres_atk", "win"},  .counts = won},
        {.type = arenaBattle,    .deed = {"arena"}},
        {.type = arenaFights,    .with = arenaBattle,  .deed = {"arena"}},
        {.type = guildHelp,      .deed = {"union_member"}},
        {.type = donation,       .deed = {"union_technology"}},
        {.type = guildBoss,      .deed = {"union_boss"}},
        {.type = expedition,     .deed = {"expedition"}},
        {.type = expeditionWins, .with = expedition,   .deed = {"expedition", "win"}, .counts = won},
        {.type = onlineReward,   .deed = {"online_reward"}},
        {.type = mysteryShop,    .deed = {"mystery_shop"}},
        {.type = diamondGift,    .deed = {"diamond_factory"}},
        {.type = topUp,          .deed = {"payment"}},

        // What the account shows.
        {.type = heroRank,         .standing = best},
        {.type = heroStar,         .standing = best},
        {.type = heroSkill,        .standing = best},
        {.type = lordLevel,        .standing = best},
        {.type = equipStrength,    .standing = best},
        {.type = equipQuality,     .standing = best},
        {.type = power,            .standing = highestPower},
        {.type = arenaRank,        .with = arenaBattle,    .standing = placeInArena},
        {.type = medals,           .with = islandBattle,   .standing = islandMedals},
        {.type = mountGrowth,      .standing = mountsRaised},
        {.type = castleLevel,      .with = building,       .standing = castle},
        {.type = soldierLevel,     .with = soldierUpgrade, .standing = hasSoldiers},
        {.type = stageCleared,     .with = stageBattle,    .standing = clearedStage},
        {.type = heroStageCleared, .with = stageBattle,    .standing = clearedStage},

        // What other managers know: see SevenDayTaskMgr.
        {.type = towerFloor,       .with = towerBattle,    .deed = {"tower_floor"},      .counts = never},
        {.type = expeditionStage,  .with = expedition,     .deed = {"expedition_stage"}, .counts = never},
        {.type = guildBossLevel,   .with = guildBoss,      .deed = {"union_boss_level"}, .counts = never},
        {.type = guildResearch,    .with = donation,       .counts = never},
    };
    // clang-format on
    static const TaskType unknown;
    // login, building, heroLevel, research and soldierUpgrade have no row and get the blank one,
    // whose type is 0.
    const auto row = std::ranges::find(all, type, &TaskType::type);
    return row == std::end(all) ? unknown : *row;
}

// This goes one way and one step: a stageBattle that happened matches a task of stageWins, but
// stageWins wouldn't match a task of stageBattle. A type without a row matches itself alone, as
// the blank row's with is 0 and no CheckType has that number.
bool bolCheckTypeMatch(CheckType happened, CheckType asked)
{
    return happened == asked || happened == taskType(asked).with;
}

}
