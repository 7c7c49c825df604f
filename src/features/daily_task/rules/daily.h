#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "daily_task/rules/checks.h"
#include "session/rules/claimable.h"

namespace vq
{

// Something to do every day. Its name is the text daily_ID.
struct DailyTask {
    static constexpr auto table = "task_daily";

    CheckType type{};
    std::int64_t num = 1; // so often
    int score = 0;
    std::int64_t lord_exp = 0;
    Items reward;

    // What opens it: a feature, one of some buildings, or the level that a lord needs for a building.
    std::string unlock;
    std::vector<std::string> buildings;
    std::string level_of;

    std::string route; // to where it is done; without one, to the first of its buildings that stands
    Value params = Value::object();
    std::string picture;

    // Pouring experience and the expedition bring points, but stand in no list.
    bool listed() const { return num > 0 && type != CheckType::pouring && type != CheckType::expedition; }

    static void fields(auto& f)
    {
        f("type", &DailyTask::type, needed);
        f("num", &DailyTask::num, needed);
        f("score", &DailyTask::score, needed);
        f("lord_exp", &DailyTask::lord_exp);
        f("reward", &DailyTask::reward);
        f("unlock", &DailyTask::unlock);
        f("buildings", &DailyTask::buildings);
        f("level_of", &DailyTask::level_of);
        f("route", &DailyTask::route);
        f("params", &DailyTask::params);
        f("picture", &DailyTask::picture, needed);
    }
};

// A box on the day's score bar, from "1". No answer tells what is in it, so the agreed numbers hold.
struct DailyBox {
    static constexpr auto table = "task_daily_reward";

    int score = 0;
    Items reward;

    static void fields(auto& f)
    {
        f("score", &DailyBox::score, needed);
        f("reward", &DailyBox::reward, needed);
    }
};

// In the order of the list.
enum class DailyState { done = -1, open, locked, claimed };

// How far the player has come today. The client counts by the events that it hears, the server by the deeds.
struct DailyTasks {
    static constexpr auto block = "dailyTaskInfo";

    Observable<int> score{0};
    BindableArray<DailyState> single_task;
    BindableArray<Value, int> box;         // those that were opened; the value means nothing
    Observable<std::int64_t> end_time{0};  // 0 until the server has told of a day
    BindableArray<std::int64_t> index_arr; // how often each task was done

    static void fields(auto& f)
    {
        f("score", &DailyTasks::score, apart);
        f("single_task", &DailyTasks::single_task);
        f("box", &DailyTasks::box);
        f("end_time", &DailyTasks::end_time);
        f("index_arr", &DailyTasks::index_arr, apart);
    }
};

struct DailyTaskId {
    std::string index;
    static void fields(auto& f) { f("index", &DailyTaskId::index, needed); }
};
struct DailyBoxId {
    int index = 0;
    static void fields(auto& f) { f("index", &DailyBoxId::index, needed); }
};

// The score of a day on which everything was done.
int getAllScore(const Table<DailyTask>& tasks);

// All that a task brings today: the lord's experience with it, and the coins of a festival.
Items dailyReward(Ledger& me, const DailyTask& task);
// Counts up to what the task asks for, and from there its points count.
void countDailyTask(Ledger& me, const std::string& id, std::int64_t times);
void claimDailyTask(Ledger& me, const DailyTaskId& of);
Claimable dailyBox(Ledger& me, int index);
void openDailyBox(Ledger& me, const DailyBoxId& of);

}
