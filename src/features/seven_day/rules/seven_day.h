#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "daily_task/rules/checks.h"
#include "session/rules/claimable.h"

// A new lord's two events of seven days each. An event goes by its flag, 1 or 2, and its days count on from the first
// one's: 1 to 7 and 8 to 14.

namespace vq
{

inline constexpr std::array sevenDayFlags{1, 2};
inline constexpr int daysOfAnEvent = 7;
inline constexpr int daysUntilClose = 9; // two more, to claim what is left

constexpr int flagOfDay(int day)
{
    return (day - 1) / daysOfAnEvent + 1;
}
constexpr int firstDayOf(int flag)
{
    return daysOfAnEvent * (flag - 1) + 1;
}
// Whether an event exists, by the seconds until it closes; and its day, by the seconds that are left for its tasks.
bool bolAtvExist(std::int64_t close_time);
int getAtvDay(int flag, std::int64_t reside_time);

// The panels that differ from the others. Each has the text seven_panel_NUMBER.
namespace SevenDayPanel
{
inline constexpr int ARENA_RANK = 4, DISCOUNT = 49, RUSH_BUY = 50;
}

// What a task and a sale have in common. Their rows stand under "DAY_ID".
struct SevenDayRow {
    int day = 1;
    int task_type = 0, task_idx = 0; // its group within the day, and its place in that
    int panel_sort = 1;

    std::string id() const { return fmt::format("T{}_{}", task_type, task_idx); }
    int flag() const { return flagOfDay(day); }

    static void fields(auto& f)
    {
        f("day", &SevenDayRow::day, needed);
        f("task_type", &SevenDayRow::task_type, needed);
        f("task_idx", &SevenDayRow::task_idx, needed);
        f("panel_sort", &SevenDayRow::panel_sort);
    }
};

struct SevenDayTask : SevenDayRow {
    static constexpr auto table = "payment_sevenday_task";

    CheckType task_ck_type{};
    Value condition;           // a count, level or rank; a stage; two numbers such as "2_5"
    std::string pre_condition; // the stage whose wins count
    bool progress_bar = false; // without one it is done or not
    int skip_sort = 0;         // the route "seven_NUMBER" leads to where it is done
    int point = 1;
    Items reward;
    std::string task_key;

    // The sign-in and the top-ups have to be done on their own day.
    bool onItsDayOnly() const { return task_type <= 2; }
    // The state at which it is done.
    std::int64_t goal() const;
    // The condition where it is a text, and where that holds two numbers.
    std::string conditionText() const;
    std::pair<int, int> conditionPair() const;

    static void fields(auto& f)
    {
        SevenDayRow::fields(f);
        f("task_ck_type", &SevenDayTask::task_ck_type, needed);
        f("condition", &SevenDayTask::condition, needed);
        f("pre_condition", &SevenDayTask::pre_condition);
        f("progress_bar", &SevenDayTask::progress_bar);
        f("skip_sort", &SevenDayTask::skip_sort);
        f("point", &SevenDayTask::point);
        f("reward", &SevenDayTask::reward, needed);
        f("task_key", &SevenDayTask::task_key, needed);
    }
};

struct SevenDaySale : SevenDayRow {
    static constexpr auto table = "payment_sevenday_buy";

    int limit = 1;
    int cousume_diamond = 0, oringin_price = 0; // so they are spelt in the table
    Items item;

    static void fields(auto& f)
    {
        SevenDayRow::fields(f);
        f("limit", &SevenDaySale::limit, needed);
        f("cousume_diamond", &SevenDaySale::cousume_diamond, needed);
        f("oringin_price", &SevenDaySale::oringin_price, needed);
        f("item", &SevenDaySale::item, needed);
    }
};

// An event's bar of points, under its flag.
struct SevenDayBoxes {
    static constexpr auto table = "payment_sevenday_total";

    struct Box {
        int point = 0;
        Items reward;
        static void fields(auto& f)
        {
            f("point", &Box::point, needed);
            f("reward", &Box::reward, needed);
        }
    };
    std::vector<Box> list;
    int max_point = 0; // at which the bar is full

    static void fields(auto& f)
    {
        f("list", &SevenDayBoxes::list, needed);
        f("max_point", &SevenDayBoxes::max_point, needed);
    }
};

// A number for each row, by day and id.
struct ByDay : BindableArray<std::map<std::string, std::int64_t>, int> {
    // Null for a row that has none.
    const std::int64_t* find(const SevenDayRow& row) const;
    std::int64_t of(const SevenDayRow& row) const { return find(row) ? *find(row) : 0; }
    void put(const SevenDayRow& row, std::int64_t number);
};

// How far the player has come in one event.
struct SevenDayEvent {
    int flag = 0;
    std::int64_t reside_time = 0, close_time = 0; // seconds left, as of the answer
    Observable<int> score{0};
    BindableArray<int, int> box; // 1 for those that were opened, from 1
    ByDay task_info;             // states; the client counts by the events that it hears, the server by the deeds
    ByDay tast_get_info;         // 1 for what was claimed; so it is spelt on the wire
    ByDay snap_info;             // how often each sale was bought

    static void fields(auto& f)
    {
        f("flag", &SevenDayEvent::flag);
        f("reside_time", &SevenDayEvent::reside_time, apart);
        f("close_time", &SevenDayEvent::close_time, apart);
        f("score", &SevenDayEvent::score);
        f("box", &SevenDayEvent::box);
        f("task_info", &SevenDayEvent::task_info, apart);
        f("tast_get_info", &SevenDayEvent::tast_get_info);
        f("snap_info", &SevenDayEvent::snap_info);
    }
};
// The basic information tells the two times of each under these names.
struct FirstSevenDays : SevenDayEvent {
    static constexpr auto block = "sevenTaskView1";
};
struct SecondSevenDays : SevenDayEvent {
    static constexpr auto block = "sevenTaskView2";
};
SevenDayEvent& sevenDayEvent(Ledger& me, int flag);

struct SevenDayFlag {
    int flag = 1;
    static void fields(auto& f) { f("flag", &SevenDayFlag::flag, needed); }
};
// A task or a sale.
struct SevenDayOrder {
    std::string id;
    int date = 0, flag = 1;

    static SevenDayOrder of(const SevenDayRow& row) { return {row.id(), row.day, row.flag()}; }
    std::string rowKey() const { return fmt::format("{}_{}", date, id); }

    static void fields(auto& f)
    {
        f("id", &SevenDayOrder::id, needed);
        f("date", &SevenDayOrder::date, needed);
        f("flag", &SevenDayOrder::flag, needed);
    }
};
struct SevenDayBoxId {
    int flag = 1, index = 0;
    static void fields(auto& f)
    {
        f("flag", &SevenDayBoxId::flag, needed);
        f("index", &SevenDayBoxId::index, needed);
    }
};
struct SevenDayScore {
    int score = 0;
    static void fields(auto& f) { f("score", &SevenDayScore::score, needed); }
};

// The state of a task that the player's account shows: a level, a stage that is cleared. Nothing for a task that counts
// what he does.
std::optional<std::int64_t> measuredState(Ledger& me, const SevenDayTask& task);
// Of two states the one with which he is farther: of two places the better one, where 0 is none.
std::int64_t betterState(const SevenDayTask& task, std::int64_t a, std::int64_t b);
// The state of any task after something has happened.
std::int64_t stateAfter(Ledger& me, const SevenDayTask& task, std::int64_t state, const TaskCheckRecord& happened);
// Whether a task can be claimed on a day.
bool checkTaskMatch(const SevenDayEvent& event, const SevenDayTask& task, int today);

void claimSevenDayTask(Ledger& me, const SevenDayOrder& order, int today);
void buySevenDaySale(Ledger& me, const SevenDayOrder& order, int today);
Claimable sevenDayBox(Ledger& me, const SevenDayBoxId& id);
void openSevenDayBox(Ledger& me, const SevenDayBoxId& id);

}
