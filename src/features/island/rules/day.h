#pragma once

#include "core/observable.h"
#include "session/rules/claimable.h"

#include <optional>

// What there is to win on the islands each day, and what its tables say of rankings, revenge and the world challenge.

namespace vq
{

// What a lord with so many medals gets each day.
struct MedalBand {
    static constexpr auto table = "isres_daily_reward";

    std::int64_t num_min = 0, num_max = 0;
    Items medal_reward;                    // he chooses one of these
    std::map<int, Items> challenge_reward; // by the battles that he has won

    static void fields(auto& f)
    {
        f("num_min", &MedalBand::num_min, needed);
        f("num_max", &MedalBand::num_max, needed);
        f("medal_reward", &MedalBand::medal_reward, needed);
        f("challenge_reward", &MedalBand::challenge_reward, needed);
    }
};
const MedalBand& bandOf(Tables& tables, std::int64_t medals);

struct IslandTask {
    static constexpr auto table = "isres_task";
    static constexpr int againstGuards = 1, againstLords = 2;

    int type = againstGuards;
    int num = 1;
    Items reward;

    static void fields(auto& f)
    {
        f("type", &IslandTask::type, needed);
        f("num", &IslandTask::num, needed);
        f("reward", &IslandTask::reward, needed);
    }
};

// How far the player has come today. Client and server keep it alike.
struct IslandDay {
    static constexpr auto block = "islandDay";
    static constexpr int ahead = 0, reached = 1, taken = 2;

    template <class K>
    using Counts = Observable<std::map<K, int>>;

    Observable<int> win_times{0};
    Counts<int> task_state;            // by the victories that a box needs
    Counts<std::string> task_info;     // victories by task
    Counts<std::string> task_get_info; // 1 when the task's reward was taken
    std::int64_t day = 0;

    static void fields(auto& f)
    {
        f("win_times", &IslandDay::win_times, within(0, 1'000'000));
        f("task_state", &IslandDay::task_state);
        f("task_info", &IslandDay::task_info);
        f("task_get_info", &IslandDay::task_get_info);
        f("day", &IslandDay::day, serverOnly);
    }
};
// What a won battle counts for.
void countVictory(Ledger& me, bool overLord);

// The chest that so many victories of the day open, and a task of the day.
Claimable victoryChest(Ledger& me, int victories);
Claimable islandTask(Ledger& me, const std::string& id);

// The reward for the medals that he holds at the day's settlement: one of three things.
struct MedalReward {
    static constexpr auto block = "islandMedalReward";
    static constexpr int none = 0, waits = 1, taken = 2;

    std::int64_t medal = 0;
    Observable<std::int64_t> end_time{0}; // the next settlement
    Items reward;
    std::optional<std::string> getID; // what he has taken
    Observable<int> task_state{none};

    static void fields(auto& f)
    {
        f("medal", &MedalReward::medal, within(0, mostOfAnything));
        f("end_time", &MedalReward::end_time);
        f("reward", &MedalReward::reward, within(0, mostOfAnything));
        f("getID", &MedalReward::getID);
        f("task_state", &MedalReward::task_state);
    }
};

// 1 the day's victories, 2 the reward for the medals.
struct DailyOf {
    int type = 1;
    static void fields(auto& f) { f("type", &DailyOf::type, needed); }
};

// Takes a chest by the victories that it needs, or one of the things for his medals by its id.
struct TakeDaily {
    static constexpr int chest = 1, forMedals = 2;

    int type = chest;
    std::string index;

    static void fields(auto& f)
    {
        f("type", &TakeDaily::type, needed);
        f("index", &TakeDaily::index, needed);
    }
};
Claimable dailyReward(Ledger& me, const TakeDaily& asked);
void markTaken(Ledger& me, const TakeDaily& asked);

struct OfIslandTask {
    std::string id;
    static void fields(auto& f) { f("id", &OfIslandTask::id, needed); }
};
struct IslandTaskDone : Claimed {
    std::optional<std::int64_t> exp; // the lord's, by now
    std::optional<int> lv;

    static void fields(auto& f)
    {
        Claimed::fields(f);
        f("exp", &IslandTaskDone::exp);
        f("lv", &IslandTaskDone::lv, within(1, 999));
    }
};
void takeIslandTask(Ledger& me, const OfIslandTask& task, const IslandTaskDone& told);

}
