/*
 * Shows the daily tasks and sends the player's taps back to DailyTaskMgr. The view keeps no
 * progress of its own: it binds to the manager's day, and a change there leads to showScore(), to
 * listTasks() or to a redraw of the rows. places_ carries the order from listTasks() to the list,
 * which has rowOf() describe a row. The red dot asks the same manager, so it and the list go by
 * the same states.
 */
#include "daily_task/view/daily_task.h"

#include "city/model/city_mgr.h"
#include "daily_task/model/daily_mgr.h"
#include "daily_task/model/task_checks.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "ui/lists/claimable_row.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/score_bar.h"

namespace vq
{

namespace
{

// The day's points with the boxes that they open, the time until the next day, and the tasks: those that are done
// first.
class DailyTaskView final : public View
{
public:
    explicit DailyTaskView(Game& its) : View(its, "daily_tasks"), mgr_(its.get<DailyTaskMgr>()) {}

    void build() override
    {
        const DailyTasks& today = mgr_.today;
        today.score.bind(*this, [this](int) { showScore(); });
        today.box.bindUpdateTo(*this, [this] { showScore(); });
        today.end_time.bind(*this, [this](std::int64_t end) {
            part<QECountdown>("left").until(game.serverTime, static_cast<double>(end));
            listTasks();
            list("tasks").scrollTo({}); // a new day begins at the top
        });
        // A claim changes a task's state and with it its place, so the list is sorted anew. New
        // counts redraw the rows where they stand.
        today.single_task.bindUpdateTo(*this, [this] { listTasks(); });
        today.index_arr.bindUpdateTo(*this, [this] { list("tasks").refresh(); });
        // A higher level may open locked tasks, which moves them up.
        game.get<UserLordMgr>().lord.lv.bindWrites(*this, [this](int) { listTasks(); });
        list("tasks").show(
            places_, [this](ListRow& row, int) { showClaimable(game, row, rowOf(row.key())); }, std::less<>());
        // 0 means that no day has been told of yet, so it is asked for here, and the answer
        // reaches the screen through the bindings above.
        if (today.end_time == 0)
            mgr_.getDailyTaskView();
    }

private:
    const Table<DailyTask>& tasks() const { return game.books.table<DailyTask>(); }

    void showScore()
    {
        label("score").setNum(mgr_.today.score);
        std::vector<Claimable> boxes;
        // dailyBox() reads the score and the opened boxes out of the ledger, so the boxes are
        // built anew after a change to either. The keys of the table have to be whole numbers for
        // stoi.
        for (const auto& [index, box] : game.books.table<DailyBox>())
            boxes.push_back(dailyBox(game.books, std::stoi(index)));
        part<ScoreBar>("bar").show({.score = mgr_.today.score,
                                    .most = getAllScore(tasks()),
                                    .boxes = boxes,
                                    .how = "daily_tips1",
                                    .open = [this](int index) { mgr_.getDailyTaskBox({index}); }});
    }

    void listTasks()
    {
        std::vector<std::string> ids;
        for (const auto& [id, task] : tasks())
            if (task.listed())
                ids.push_back(id);
        // States sort by their numbers, done -1, open 0, locked 1, claimed 2, and the stable sort
        // keeps the table's order among equals. If task 1 is open, 2 done and 3 claimed, then 2
        // gets place 0, 1 gets place 1 and 3 gets place 2.
        std::ranges::stable_sort(ids, {}, [this](const std::string& id) { return mgr_.stateOf(id); });
        std::map<std::string, int> places;
        for (const std::string& id : ids)
            places.emplace(id, places.size());
        places_.updateTo(std::move(places));
    }

    ClaimableRow rowOf(const std::string& id)
    {
        const DailyTask& task = tasks().at(id);
        ClaimableRow row{.title = tr("daily_" + id, task.num),
                         .picture = task.picture,
                         .badge = fmt::format("+{}", task.score),
                         .progress = {{mgr_.today.index_arr.get(id), task.num}},
                         .rewards = dailyReward(game.books, task),
                         .act = [this, &task] { goTo(task); }};
        switch (mgr_.stateOf(id)) {
        case DailyState::open:
            // Without a route or buildings goTo() has nowhere to lead, so no button is offered.
            row.control = task.route.empty() && task.buildings.empty() ? ClaimControl::none : ClaimControl::go;
            break;
        case DailyState::done:
            row.control = ClaimControl::claim;
            // Replaces the way to the task by the claim. The id is copied, since the tap comes
            // after this call has returned and the reference may be gone by then.
            row.act = [this, id] { mgr_.getDailyTaskReward({id}); };
            break;
        case DailyState::locked:
            row.control = ClaimControl::locked;
            row.words = mgr_.whyLocked(task);
            break;
        case DailyState::claimed:
            row.control = ClaimControl::claimed;
        }
        return row;
    }

    // A route wins over the buildings. Of those, the first in the task's own order with a level
    // above 0 is taken; if none stands, nothing happens.
    void goTo(const DailyTask& task)
    {
        if (!task.route.empty())
            return leaveFor(*this, task.route, task.params);
        const Town town = game.get<CityMgr>().town();
        const auto stands = std::ranges::find_if(task.buildings, [&](auto& kind) { return town.levelOf(kind) > 0; });
        if (stands != task.buildings.end())
            leaveFor(*this, "city_building", {{"id", *stands}, {"arrow", true}});
    }

    DailyTaskMgr& mgr_;
    BindableArray<int> places_; // of the tasks in the list
};

Value rewardWaits(Game& game)
{
    // The lock of the whole feature goes first: while it holds there is no dot, whatever waits to
    // be claimed.
    return game.unlocks.whyLocked("TASK_DAILY").empty() && game.get<DailyTaskMgr>().bolGetDailyTaskReward();
}

// Besides the day's figures this watches a new level, a finished building and a finished plot
// task, since these may lift a lock and so make a task claimable.
void watchDay(Game& game, RedDotWatch& watch)
{
    const DailyTasks& today = game.get<DailyTaskMgr>().today;
    watch.on(today.score).on(today.box).on(today.single_task).on(today.index_arr);
    watch.on(UserLordMgr::LORD_LVUP).on(PlotEvent::BuildComplete).on(PlotEvent::TaskOver);
}

}

void registerDailyTasks(Features& features)
{
    features.manager<TaskCheckMgr>();
    features.manager<DailyTaskMgr>(true);
    features.view<DailyTaskView>("app.View.Task.DailyTaskView");
    features.redDots.push_back({RedDot::REWARD_TASK, "task_rwd_daily", rewardWaits, watchDay});
}

}
