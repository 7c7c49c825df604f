/*
 * Holds what the server has told of the day and adds what TaskCheckMgr hears between its answers.
 * Login, a refusal and a timer all lead to getDailyTaskView, and its answer sets the timer for the
 * end of that day. stateOf() joins the lock, the server's word and the local count into one state,
 * by which the list and the red dot go.
 */
#include "daily_task/model/daily_mgr.h"

#include "bag/model/gained.h"
#include "city/rules/town.h"
#include "daily_task/model/task_checks.h"

namespace vq
{

namespace
{

// Seconds between two questions to a server whose day hasn't turned yet, or that doesn't answer.
constexpr double patience = 5;

}

// clang-format off
DailyTaskMgr::DailyTaskMgr(Game& its)
    : ModuleBase(its),
      getDailyTaskView(*this, {.done = [this](auto&, auto&) { askAtDayEnd(); }, .silent = true}),
      getDailyTaskReward(*this, {.done = [this](auto& task, auto&) {
          showRewards(game, {dailyReward(game.books, game.books.table<DailyTask>().at(task.index))});
      }, .refused = [this](auto&, const ServerReply& reply) { disagreed(reply); }}),
      getDailyTaskBox(*this, {.done = [this](auto& box, auto&) { showRewards(game, {dailyBox(game.books, box.index).reward}); },
                              .refused = [this](auto&, const ServerReply& reply) { disagreed(reply); }})
// clang-format on
{
    keepLater(today);
    game.get<TaskCheckMgr>().checked.bind(*this, [this](const TaskCheckRecord& record) {
        // One event may count for several tasks, since more than one row can have its type.
        for (const auto& [id, task] : game.books.table<DailyTask>())
            if (task.type == record.type)
                setDailyTaskDataByTaskId(id, record.num);
    });
}

void DailyTaskMgr::onLogin(const LoginBlocks&, Hold)
{
    getDailyTaskView();
}

// Waits for the end of the day, then asks and waits again. With 60 seconds left the timer runs for
// 60; if end_time is still the old one when it fires, or 0, it runs for 5, until an answer brings
// a later end. Both the answer and the timer come here, so the earlier wait is ended first.
void DailyTaskMgr::askAtDayEnd()
{
    const double left = static_cast<double>(today.end_time) - game.serverTime.now();
    untilDayEnd_.endTies();
    game.timers.performWithDelay(
        untilDayEnd_,
        [this] {
            if (!getDailyTaskView.waiting()) // to ask again would send the first one anew, network or not
                getDailyTaskView();
            askAtDayEnd();
        },
        left > 0 ? left : patience);
}

// The server has counted otherwise. Without its counts the same button would be refused all day.
void DailyTaskMgr::disagreed(const ServerReply& refusal)
{
    showRefusal(game, refusal.msg);
    getDailyTaskView();
}

void DailyTaskMgr::setDailyTaskDataByTaskId(const std::string& id, std::int64_t times)
{
    if (today.end_time > 0)
        game.books.change([&](Ledger& me) { countDailyTask(me, id, times); });
}

// The level is looked at first, then the buildings, then the feature. The level comes from
// level_of if its building is known, else from unlock, else it is 0. One standing building is
// enough, though the words name the first of them.
std::string DailyTaskMgr::whyLocked(const DailyTask& task) const
{
    const Unlocks& unlocks = game.unlocks;
    const BuildingRow* building = task.level_of.empty() ? nullptr : townOf(game.books).tables.building(task.level_of);
    const int level = building              ? building->lord_lv
                      : task.unlock.empty() ? 0
                                            : unlocks.getConfigById(task.unlock).lord_lv;
    if (!unlocks.reaches(Fact::lordLevel, level))
        return tr("word_unlockL", level);
    const auto stands = [&](const std::string& kind) { return unlocks.reaches(Fact::buildingLevel, 1, kind); };
    if (!task.buildings.empty() && std::ranges::none_of(task.buildings, stands))
        return tr("daily_needs", tr("build_name_" + task.buildings.front()));
    return task.unlock.empty() ? std::string() : unlocks.whyLocked(task.unlock);
}

// A lock outranks the rest, and a claim comes next. A task is done if either the server says so or
// the local count has reached num, so 3 of 3 is enough before the server has answered.
DailyState DailyTaskMgr::stateOf(const std::string& id) const
{
    const DailyTask& task = game.books.table<DailyTask>().at(id);
    if (!whyLocked(task).empty())
        return DailyState::locked;
    const DailyState told = today.single_task.get(id);
    if (told == DailyState::claimed)
        return told;
    return told == DailyState::done || today.index_arr.get(id) >= task.num ? DailyState::done : DailyState::open;
}

bool DailyTaskMgr::bolGetDailyTaskReward() const
{
    const auto opens = [&](const auto& box) { return dailyBox(game.books, std::stoi(box.id)).ready(); };
    const auto waits = [&](const auto& task) { return task.row.listed() && stateOf(task.id) == DailyState::done; };
    return std::ranges::any_of(game.books.table<DailyBox>(), opens) ||
           std::ranges::any_of(game.books.table<DailyTask>(), waits);
}

}
