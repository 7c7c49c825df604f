/*
 * Holds the rules of the events: which day it is, how a task's state grows, and what claiming,
 * buying and opening a box do to the ledger. A state is either measured from the account or
 * counted from what happens, and stateAfter chooses between the two. checkTaskMatch then compares
 * it with the goal, both for display and within claimSevenDayTask. The methods that change the
 * ledger check the order first and write afterwards, so a refused order gets as far as no write of
 * theirs.
 */
#include "seven_day/rules/seven_day.h"

#include "core/days.h"

namespace vq
{

namespace
{

// Whether what has happened is what a counting task asks for.
bool counts(const SevenDayTask& task, const TaskCheckRecord& happened)
{
    // A type with a check of its own decides alone. Otherwise a task without a progress bar counts
    // nothing, except for the login.
    if (const auto asks = taskType(task.task_ck_type).counts)
        return asks(task, happened);
    return task.progress_bar || task.task_ck_type == CheckType::login;
}

// The better a rank, the smaller it is; 0 is none at all.
bool byRank(const SevenDayTask& task)
{
    return task.progress_bar && task.panel_sort == SevenDayPanel::ARENA_RANK;
}

// The flag sent must fit the one that follows from the row's day: day 9 gives 8 / 7 + 1 = 2, so
// flag 1 is refused. Otherwise the points or purchases would be booked to the wrong event.
template <class Row>
const Row& rowOf(Ledger& me, const SevenDayOrder& order, int today)
{
    const Row& row = me.need(me.table<Row>().find(order.rowKey()));
    me.require(row.flag() == order.flag);
    me.require(row.day <= today, "seven_not_yet");
    return row;
}

}

bool bolAtvExist(std::int64_t close_time)
{
    // Exactly nine days still count, 0 seconds don't. More than nine days means that the event
    // isn't there yet.
    return close_time > 0 && close_time <= daysUntilClose * secondsADay;
}

int getAtvDay(int flag, std::int64_t reside_time)
{
    // In event 2 with three and a half days left, 3 whole days remain and the day is 14 - 3 = 11.
    // The clamp keeps a full seven days at the first day, and time that has run out at the last.
    const auto wholeDaysLeft =
        static_cast<int>(std::clamp<std::int64_t>(reside_time / secondsADay, 0, daysOfAnEvent - 1));
    return daysOfAnEvent * flag - wholeDaysLeft;
}

std::int64_t SevenDayTask::goal() const
{
    return progress_bar && condition.is_number() ? condition.get<std::int64_t>() : 1;
}

std::string SevenDayTask::conditionText() const
{
    return condition.is_string() ? condition.get<std::string>() : condition.dump();
}

std::pair<int, int> SevenDayTask::conditionPair() const
{
    const std::string text = conditionText();
    // "2_5" gives 2 and 5, as atoi stops at the underscore. Without an underscore, find gives
    // npos, which plus 1 is 0, so both numbers are the same.
    return {std::atoi(text.c_str()), std::atoi(text.substr(text.find('_') + 1).c_str())};
}

const std::int64_t* ByDay::find(const SevenDayRow& row) const
{
    const auto* day = BindableArray::find(row.day);
    const std::string id = row.id();
    return day && day->contains(id) ? &day->at(id) : nullptr;
}

void ByDay::put(const SevenDayRow& row, std::int64_t number)
{
    // This is a copy of the day's map, so the changed map has to be handed back whole through set.
    auto day = get(row.day);
    day[row.id()] = number;
    set(row.day, std::move(day));
}

SevenDayEvent& sevenDayEvent(Ledger& me, int flag)
{
    me.require(flag == 1 || flag == 2);
    return flag == 1 ? static_cast<SevenDayEvent&>(me.mine<FirstSevenDays>()) : me.mine<SecondSevenDays>();
}

std::optional<std::int64_t> measuredState(Ledger& me, const SevenDayTask& task)
{
    const auto standing = taskType(task.task_ck_type).standing;
    return standing ? std::optional(standing(me, task)) : std::nullopt;
}

std::int64_t betterState(const SevenDayTask& task, std::int64_t a, std::int64_t b)
{
    // Ranks 30 and 12 give 12. If one of them is 0, the larger is taken, so a real rank always
    // beats none.
    return byRank(task) && a > 0 && b > 0 ? std::min(a, b) : std::max(a, b);
}

std::int64_t stateAfter(Ledger& me, const SevenDayTask& task, std::int64_t state, const TaskCheckRecord& happened)
{
    // A level may come with anything: a new hero brings his stars along.
    if (const auto measured = measuredState(me, task))
        return betterState(task, state, *measured);
    if (!bolCheckTypeMatch(happened.type, task.task_ck_type))
        return state;
    if (!counts(task, happened))
        return state;
    // A long sweep counts as ten battles, but brings a task that asks for wins only as many as it had.
    const Value wins = happened.payload("num");
    // If ten battles of another matching type come with 7 as "num", the task gains 7. If the type
    // is the task's own, it gains all 10.
    return state + (task.task_ck_type != happened.type && wins.is_number() ? wins.get<std::int64_t>() : happened.num);
}

bool checkTaskMatch(const SevenDayEvent& event, const SevenDayTask& task, int today)
{
    const std::int64_t state = event.task_info.of(task);
    // With a goal of 50, rank 30 is enough, while 60 and 0 are not. Other tasks need at least the
    // goal.
    const bool reached = byRank(task) ? state > 0 && state <= task.goal() : state >= task.goal();
    return task.day <= today && reached && event.tast_get_info.of(task) != 1;
}

void claimSevenDayTask(Ledger& me, const SevenDayOrder& order, int today)
{
    const auto& task = rowOf<SevenDayTask>(me, order, today);
    SevenDayEvent& event = sevenDayEvent(me, order.flag);
    claim(me, {.reward = task.reward,
               .progress = checkTaskMatch(event, task, today),
               .taken = event.tast_get_info.of(task) == 1});
    // Has to follow claim, which reads the same mark to see whether the reward was taken.
    event.tast_get_info.put(task, 1);
    event.score = event.score + task.point;
}

void buySevenDaySale(Ledger& me, const SevenDayOrder& order, int today)
{
    const auto& sale = rowOf<SevenDaySale>(me, order, today);
    ByDay& bought = sevenDayEvent(me, order.flag).snap_info;
    // The limit is how many may be bought in all: with 1, a count of 0 passes and a count of 1 is
    // refused before anything is paid.
    me.require(bought.of(sale) < sale.limit, "sale_sold_out");
    me.pay({{"D", sale.cousume_diamond}});
    bought.put(sale, bought.of(sale) + 1);
    me.grant(sale.item);
}

Claimable sevenDayBox(Ledger& me, const SevenDayBoxId& id)
{
    const auto& boxes = me.need(me.table<SevenDayBoxes>().find(std::to_string(id.flag))).list;
    // Boxes are numbered from 1, so index 1 is the first element of the list. The range has to be
    // checked before the subtraction below.
    if (id.index < 1 || id.index > std::ssize(boxes))
        me.refuse();
    const SevenDayBoxes::Box& box = boxes[static_cast<std::size_t>(id.index) - 1];
    const SevenDayEvent& event = sevenDayEvent(me, id.flag);
    return {box.reward, event.score.get(), box.point, event.box.get(id.index) == 1};
}

void openSevenDayBox(Ledger& me, const SevenDayBoxId& id)
{
    claim(me, sevenDayBox(me, id));
    sevenDayEvent(me, id.flag).box.set(id.index, 1);
}

}
