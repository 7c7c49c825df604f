/*
 * Works out how far a player is with his tasks at the moment he asks, and then leaves claims,
 * sales and boxes to the shared rules, which judge by the stored states. A handler must therefore
 * bring the states up to date first, through countToday or todayIn. The seven-day events keep just
 * a first midnight and the number of events that are over, and derive all their times from these.
 * While an event runs, countedEvent refreshes it; once its days are past, endEvents counts it a
 * last time ahead of the request, and from then on its states stand still.
 */
#include "core/days.h"
#include "daily_task/rules/actions.h"
#include "expedition/rules/expedition.h"
#include "guild/rules/boss.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/guild/studies.h"
#include "seven_day/rules/actions.h"
#include "task/rules/measures.h"

// The daily and the seven-day tasks. Both are counted from the deeds whenever they are asked for.

namespace vq::server
{

namespace
{

// `what` narrows it down where the task says so.
std::int64_t doneSince(Call& call, CheckType type, std::int64_t since, const std::string& what = {})
{
    // A type without a deed name can't be counted from the deeds and gives 0. A given `what` takes
    // the place of the type's own.
    const TaskType::Deed& deed = taskType(type).deed;
    return *deed.name ? call.deeds(deed.name, what.empty() ? deed.what : what, since) : 0;
}

// ---- Every day

DailyTasks& countToday(Call& call)
{
    DailyTasks& today = call.mine<DailyTasks>();
    const auto now = static_cast<double>(call.now());
    // The end of the day also marks which day the record belongs to. Once it differs, the whole
    // record is replaced, and yesterday's claims and boxes go with it.
    if (today.end_time != nextDayStart(now))
        today = {.end_time = nextDayStart(now)};
    today.index_arr = {};
    // A login needs no deed: whoever asks is here, so it counts as 1.
    for (const auto& [id, task] : call.table<DailyTask>())
        countDailyTask(call, id, task.type == CheckType::login ? 1 : doneSince(call, task.type, dayStart(now)));
    return today;
}

void addEveryDay(Actions& actions)
{
    actions.keep<DailyTasks>();
    actions.on(action::viewDailyTasks, [](Call& call) { countToday(call); });
    actions.on(action::claimDailyTask, [](Call& call, const DailyTaskId& of) {
        requireOpen(call, "TASK_DAILY");
        // Counted before the claim, so that a deed done since the last view is taken into account.
        countToday(call);
        claimDailyTask(call, of);
    });
    actions.on(action::openDailyBox, [](Call& call, const DailyBoxId& of) {
        requireOpen(call, "TASK_DAILY");
        countToday(call);
        openDailyBox(call, of);
    });
}

// ---- The first fourteen days

struct FirstDays {
    static constexpr auto block = "firstDays";

    std::int64_t start = 0; // the midnight before he first came
    int over = 0;           // so many events' tasks were counted for the last time

    // Days count from 1: day 1 begins at start itself, day 3 two days later.
    std::int64_t startOf(int day) const { return start + (day - 1) * secondsADay; }
    // The first moment that no longer counts. An event of seven days that begins on day 1 ends at
    // startOf(8), the midnight after day 7.
    std::int64_t tasksEnd(int flag) const { return startOf(firstDayOf(flag) + daysOfAnEvent); }
    std::int64_t closes(int flag) const { return startOf(firstDayOf(flag) + daysUntilClose); }
    // The reverse of startOf. Exactly two days after start it is day 3 already, so midnight
    // belongs to the new day.
    int dayAt(std::int64_t moment) const { return static_cast<int>((moment - start) / secondsADay) + 1; }

    static void fields(auto& f)
    {
        f("start", &FirstDays::start);
        f("over", &FirstDays::over);
    }
};

// The farthest that he has noted for a type whose deeds are numbers.
int farthest(Call& call, CheckType type, int most)
{
    // Each number is noted as a text of its own, so this goes down from the highest until one has
    // a deed. With "1", "2" and "3" noted it gives 3, and with none it gives 0.
    while (most > 0 && doneSince(call, type, 0, std::to_string(most)) == 0)
        --most;
    return most;
}

std::int64_t stateOf(Call& call, const SevenDayTask& task, const FirstDays& days)
{
    // What can be measured directly goes before all counting; the rest is told apart by type, and
    // the plain count of deeds comes last.
    if (const auto measured = measuredState(call, task))
        return *measured;
    // True on the task's own day alone. As a better state is kept, the day stays fulfilled later,
    // but a missed one can't be made up.
    if (task.task_ck_type == CheckType::login)
        return task.day == days.dayAt(call.now());
    if (task.task_ck_type == CheckType::towerFloor)
        return doneSince(call, task.task_ck_type, 0, task.conditionText()) > 0;
    if (task.task_ck_type == CheckType::expeditionStage)
        return farthest(call, task.task_ck_type, stagesOfATrail);
    // One above the highest number noted, so a player with none stands at 1.
    if (task.task_ck_type == CheckType::guildBossLevel)
        return farthest(call, task.task_ck_type, highestBoss(call.tables())) + 1;
    if (task.task_ck_type == CheckType::guildResearch) {
        Guild* guild = guildOf(call, call.uid());
        return guild ? getTechValue(call.tables(), studiesOf(call, *guild).techs) : 0;
    }
    const auto since = [&](int day) {
        return doneSince(call, task.task_ck_type, days.startOf(day), task.pre_condition);
    };
    // Deeds can be asked for from a moment on, but not up to one, so a single day is a difference:
    // 12 since day 3 less 5 since day 4 leaves 7 on day 3. Other tasks count from the first day of
    // their event.
    return task.onItsDayOnly() ? since(task.day) - since(task.day + 1) : since(firstDayOf(task.flag()));
}

// What was reached once stays reached.
void countEvent(Call& call, int flag)
{
    ByDay& states = sevenDayEvent(call, flag).task_info;
    for (const auto& [id, task] : call.table<SevenDayTask>())
        if (task.flag() == flag)
            states.put(task, betterState(task, states.of(task), stateOf(call, task, call.mine<FirstDays>())));
}

// Before his first request after an event's seventh day, so that nothing he does from then on counts for it.
void endEvents(Call& call)
{
    FirstDays& days = call.mine<FirstDays>();
    // `over` is raised as the event is counted, so each is closed once. A player who was away past
    // both ends has them closed one after the other here. Without a start there is nothing to
    // measure from.
    while (days.start > 0 && days.over < std::ssize(sevenDayFlags) && call.now() >= days.tasksEnd(days.over + 1))
        countEvent(call, ++days.over);
}

Value timesOf(Call& call, int flag)
{
    const FirstDays& days = call.mine<FirstDays>();
    return {{"reside_time", secondsTo(call, days.tasksEnd(flag))}, {"close_time", secondsTo(call, days.closes(flag))}};
}

SevenDayEvent& countedEvent(Call& call, int flag)
{
    SevenDayEvent& event = sevenDayEvent(call, flag);
    const FirstDays& days = call.mine<FirstDays>();
    event.flag = flag;
    // An event that is over keeps its last states, and one that hasn't begun isn't counted; both
    // are still returned.
    if (flag > days.over && days.dayAt(call.now()) >= firstDayOf(flag))
        countEvent(call, flag);
    return event;
}

// Refuses for an event that has closed or not begun.
int todayIn(Call& call, int flag)
{
    countedEvent(call, flag);
    const FirstDays& days = call.mine<FirstDays>();
    // The limit is the close, not the end of the tasks: in between, the states no longer change
    // but the event still takes requests.
    call.require(bolAtvExist(days.closes(flag) - call.now()), "activity_alreadyEnd");
    return days.dayAt(call.now());
}

void addSevenDays(Actions& actions)
{
    actions.keep<FirstSevenDays>();
    actions.keep<SecondSevenDays>();
    // Taken from midnight, so the first day is as short as the rest of the day on which he came.
    actions.newAccount([](Call& call) { call.mine<FirstDays>().start = dayStart(static_cast<double>(call.now())); });
    actions.beforeEach(endEvents);
    actions.onEnter([](Call& call) {
        call.answer({{FirstSevenDays::block, timesOf(call, 1)}, {SecondSevenDays::block, timesOf(call, 2)}});
    });

    actions.on(action::viewFirstSevenDays, [](Call& call, const SevenDayFlag& asked) {
        FirstSevenDays told;
        // Only the shared part is copied, and the times left are put into the copy. They change
        // with each second and don't belong into the stored record.
        static_cast<SevenDayEvent&>(told) = countedEvent(call, asked.flag);
        const FirstDays& days = call.mine<FirstDays>();
        told.reside_time = secondsTo(call, days.tasksEnd(asked.flag));
        told.close_time = secondsTo(call, days.closes(asked.flag));
        return told;
    });
    actions.on(action::claimSevenDayTask, [](Call& call, const SevenDayOrder& order) {
        claimSevenDayTask(call, order, todayIn(call, order.flag));
        return SevenDayScore{sevenDayEvent(call, order.flag).score};
    });
    actions.on(action::buySevenDaySale,
               [](Call& call, const SevenDayOrder& order) { buySevenDaySale(call, order, todayIn(call, order.flag)); });
    actions.on(action::openSevenDayBox, [](Call& call, const SevenDayBoxId& box) {
        todayIn(call, box.flag);
        openSevenDayBox(call, box);
    });
}

// A prepared lord on a later day of his.
Actions::Handler onDay(int day, const char* account = "lord60")
{
    return [day, account](Call& call) {
        call.begin(account);
        // Moves the start back instead of the clock: for day 8 by seven days, so dayAt gives 8
        // now. It has to follow begin, which makes the account.
        call.mine<FirstDays>().start -= (day - 1) * secondsADay;
    };
}

}

void addDailyTasks(Actions& actions)
{
    addEveryDay(actions);
    addSevenDays(actions);

    actions.prepared("day1", [](Call& call) { call.grant({{"EXPL", 200}}); }); // level 8: most tasks are locked
    actions.prepared("day8", onDay(8));
    actions.prepared("day8_campaigner", onDay(8, "campaigner"));
    // One harvest short of his day's ten, and one point short of his first box of the seven days.
    actions.prepared("day3", [](Call& call) {
        onDay(3)(call);
        call.note("collect", "", 9);
        call.note("train", "S1", 60);
        call.note("summon", "G", 5);
        call.mine<FirstSevenDays>().score = 19;
    });
}

}
