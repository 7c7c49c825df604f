/*
 * Keeps the rules of the day on the ledger: counts go up in index_arr, reached goals make the
 * score, and the score opens the boxes. Both claims work out what is due, pass it to claim() and
 * note it as taken only afterwards.
 */
#include "daily_task/rules/daily.h"

#include "festival/rules/theme.h"

namespace vq
{

Items dailyReward(Ledger& me, const DailyTask& task)
{
    Items all = task.reward;
    if (task.lord_exp > 0)
        all["EXPL"] += task.lord_exp;
    all.merge(coinsOfTheDay(me));
    return all;
}

int getAllScore(const Table<DailyTask>& tasks)
{
    int all = 0;
    for (const auto& [id, task] : tasks)
        all += task.score;
    return all;
}

void countDailyTask(Ledger& me, const std::string& id, std::int64_t times)
{
    DailyTasks& today = me.mine<DailyTasks>();
    const std::int64_t needed = me.table<DailyTask>().at(id).num;
    // Both numbers are held within what is needed: at 3 of 5, 4 more add 2, and a negative number
    // adds nothing.
    const std::int64_t before = std::clamp<std::int64_t>(today.index_arr.get(id), 0, needed);
    today.index_arr.set(id, before + std::clamp<std::int64_t>(times, 0, needed - before));
    if (today.index_arr.get(id) < needed)
        return;
    // The sum is made anew from all tasks, so another event for a task that is full already can't
    // add its points twice.
    int score = 0;
    for (const auto& [its, task] : me.table<DailyTask>())
        score += today.index_arr.get(its) >= task.num ? task.score : 0;
    today.score = score;
}

void claimDailyTask(Ledger& me, const DailyTaskId& of)
{
    const std::string& id = of.index;
    const DailyTask& task = me.need(me.table<DailyTask>().find(id));
    DailyTasks& today = me.mine<DailyTasks>();
    claim(me,
          {dailyReward(me, task), today.index_arr.get(id), task.num, today.single_task.get(id) == DailyState::claimed});
    today.single_task.set(id, DailyState::claimed);
}

Claimable dailyBox(Ledger& me, int index)
{
    const DailyBox& box = me.need(me.table<DailyBox>().find(std::to_string(index)));
    const DailyTasks& today = me.mine<DailyTasks>();
    return {box.reward, today.score.get(), box.score, today.box.contains(index)};
}

void openDailyBox(Ledger& me, const DailyBoxId& of)
{
    claim(me, dailyBox(me, of.index));
    me.mine<DailyTasks>().box.set(of.index, 1);
}

}
