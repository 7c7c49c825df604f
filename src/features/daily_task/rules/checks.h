#pragma once

#include "core/value.h"

namespace vq
{

class Ledger;
struct SevenDayTask;

// What the daily and the seven-day tasks ask for. The story's tasks use the same numbers for other things, so the two
// are never compared.
enum class CheckType {
    stageBattle = 1,
    harvest = 4,
    building = 5,
    training = 6,
    heroRank = 8,
    heroStar = 10,
    heroLevel = 11,
    lordLevel = 12,
    islandBattle = 13,
    research = 15,
    equipStrength = 17,
    equipQuality = 18,
    heroSkill = 20,
    pouring = 21,
    towerBattle = 22,
    arenaBattle = 23,
    guildHelp = 25,
    donation = 26,
    login = 27,
    summon = 28,
    onlineReward = 29,
    guildBoss = 30,
    expedition = 31,
    diamondGift = 32,
    soldierUpgrade = 33,
    topUp = 34,
    stageCleared = 35,
    stageWins = 36,
    arenaRank = 37,
    medals = 38,
    topSummon = 39,
    towerFloor = 40,
    guildBossLevel = 41,
    guildResearch = 42,
    expeditionStage = 43,
    mountGrowth = 44,
    heroStageCleared = 45,
    mysteryShop = 46,
    castleLevel = 48,
    power = 49,
    soldierLevel = 50,
    normalWins = 51,
    eliteWins = 52,
    islandWins = 54,
    heroWins = 55,
    expeditionWins = 56,
    arenaFights = 57,
};

// Something that the player has just done.
struct TaskCheckRecord {
    CheckType type{};
    std::int64_t num = 1;
    Value event_data = Value::object(); // the fields of its event

    // A field of what the event brings under "data", such as "win" and "stage_id"; null when there is none.
    Value payload(const char* field) const;
};

// How both sides know what the player has done for a type: the client hears events (TaskCheckMgr), the server notes
// deeds. Where the account itself shows it, both of them look there instead.
struct TaskType {
    struct Deed {
        const char* name = ""; // none: the server doesn't count it
        const char* what = ""; // any
    };

    CheckType type{};
    CheckType with = type; // its events may count here, too: a stage that is won is heard of as a stage battle
    Deed deed;
    // Whether what has happened counts. Anything does without this.
    bool (*counts)(const SevenDayTask& task, const TaskCheckRecord& happened) = nullptr;
    std::int64_t (*standing)(Ledger& me, const SevenDayTask& task) = nullptr;
};
// A blank row for a type about which there is nothing to say.
const TaskType& taskType(CheckType type);

// Whether what happened concerns a task of a type: a stage battle concerns those that ask for wins, too.
bool bolCheckTypeMatch(CheckType happened, CheckType asked);

}
