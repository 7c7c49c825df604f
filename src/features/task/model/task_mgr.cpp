/*
 * Keeps two lists of tasks that windows can bind to, the story's and the growth tasks, and
 * announces how they move. What the server tells passes through updateTaskInfo() into the record,
 * and follow() then rebuilds both lists, raises `changed` and sends bus events for whatever
 * differs from `seen_`. Growth tasks are judged afresh in refreshLists(), which changes in the
 * lord, heroes, gear and city also set off. Requests end in accepted() or handedIn(), which call
 * follow() too. Reports that arrive before login wait in `early_`, as the record can't be judged
 * until then.
 */
#include "task/model/task_mgr.h"

#include "bag/model/gained.h"
#include "battle/model/battle_mgr.h"
#include "city/model/city_mgr.h"
#include "game/plot_event.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "task/rules/measures.h"

namespace vq
{

namespace
{

// The largest number stands for "no main task left", so that questions of the form mainNumber() >
// n answer yes once the story is over.
constexpr int noMainTask = std::numeric_limits<int>::max();
// Both bounds are inclusive, so from level 18 to 20 the main arrow and the arena arrow can be due
// together.
constexpr int lastLevelWithArrow = 20, firstLevelForArena = 18;
constexpr auto arenaTask = "BQ_30";
constexpr auto askTimer = "TASK_ASK_TIMER";

bool anyComplete(const BindableArray<Task>& tasks)
{
    return std::ranges::any_of(tasks, [](const auto& it) { return it.second.isComplete(); });
}

// Writes only what differs, and tells whether anything did.
bool bringTo(BindableArray<Task>& tasks, const std::map<std::string, Task>& fresh)
{
    // The ids are gathered first, so that `tasks` does not change while it is being walked.
    std::vector<std::string> gone;
    for (const auto& [id, task] : tasks)
        if (!fresh.contains(id))
            gone.push_back(id);
    for (const std::string& id : gone)
        tasks.remove(id);
    bool differed = !gone.empty();
    for (const auto& [id, task] : fresh)
        if (const Task* old = tasks.find(id); !old || *old != task) {
            tasks.set(id, task);
            differed = true;
        }
    return differed;
}

// Without a table row the task keeps its defaults: type 0, a goal of 1 and no level to wait for.
// With one, a row that asks for level 12 gives opensAt 12 to a lord of level 10, and 0 once he is
// at 12.
Task taskOf(const std::string& id, const TaskRow* row, int lordLv)
{
    Task task{id};
    if (row) {
        task.type = row->type.empty() ? 0 : row->type.front();
        task.needed = row->goal().value;
        task.opensAt = row->lord_lv > lordLv ? row->lord_lv : 0;
    }
    return task;
}

}

bool comesFirst(const Task& a, const Task& b)
{
    // The states are swapped between the two sides, which sorts them downwards while kind and
    // number still sort upwards. Of two branch tasks, a complete number 9 thus comes before an
    // accepted number 7.
    return std::tuple(a.kind(), b.state, taskNumber(a.id)) < std::tuple(b.kind(), a.state, taskNumber(b.id));
}

// clang-format off
TaskMgr::TaskMgr(Game& its)
    : MgrBase(its, "app.TaskMgr"),
      accept_(*this, {.done = [this](auto& task, auto&) { accepted(task.id); }}),
      handIn_(*this, {.rule = [this](Ledger& me, auto&, auto&) {
          // Level and power are noted here for the level-up window that celebrate() opens, since
          // the reward may raise both.
          const Lord& lord = me.mine<Lord>();
          lvBefore_ = lord.lv, swordBefore_ = lord.sword;
      }, .done = [this](auto& task, auto&) { handedIn(task.id); }})
// clang-format on
{
    keep(record);
    game.network.onBlock(*this, "task",
                         [this](const Value& told) { updateTaskInfo(readWire<TaskStates>(told, "task")); });
}

void TaskMgr::onLogin(const LoginBlocks&, Hold)
{
    // The bindings are made at the first login alone; a further login would otherwise bind every
    // listener a second time.
    if (!std::exchange(signedIn_, true))
        watch();
    // The lists are filled before INIT_MAIN_TASK goes out, so its listeners can already ask for
    // the main task.
    follow();
    game.events.dispatchEvent({INIT_MAIN_TASK});
    // `signedIn_` must be true by now, or updateTaskInfo() would put these reports straight back
    // into `early_`.
    updateTaskInfo(std::exchange(early_, {}));
}

// All that growth tasks are judged by.
void TaskMgr::watch()
{
    const auto anew = [this](auto&&...) {
        if (refreshLists())
            changed.raise();
    };
    const Lord& lord = game.get<UserLordMgr>().lord;
    // A new level raises `changed` even if no task differs, because answers such as
    // bolDoQuickBqGuide() hang on the level itself: going from 17 to 18 can turn it true.
    lord.lv.bindWrites(*this, [this](int) {
        refreshLists();
        changed.raise();
    });
    lord.equip_on.bindUpdateTo(*this, anew);
    lord.equip_bag.bindUpdateTo(*this, anew);
    game.get<HeroMgr>().heroes.had.bindUpdateTo(*this, anew);
    // The same holds for the city: isGoMainCityAndLvUpToThree() reads the castle's level, which
    // need not show in either list.
    game.get<CityMgr>().changed.bind(*this, [this] {
        refreshLists();
        changed.raise();
    });
    for (const char* name : {CityEvent::BUILDING_BUILD, CityEvent::BUILDING_LVUP})
        game.events.addTaskListener(*this, name, [this](const TaskEvent&) { askWhetherDone(3); });
    // How often he has harvested only the server knows. The story may wait for nothing else.
    for (const char* name : {CityEvent::COLLECT_RES, CityEvent::TRAIN_SOLDIER})
        game.events.addTaskListener(*this, name, [this](const TaskEvent&) {
            const Task* main = getNowMQTask();
            if (main && main->state == TaskStep::accepted && main->type == static_cast<int>(StoryType::harvest))
                askForStates();
        });
}

// A building is finished without a request, but only a reply tells that its task is done. So when a task seems done,
// any request is sent. That is tried several times, since the server's clock and ours may differ a little.
void TaskMgr::askWhetherDone(int tries)
{
    // The standing is worked out from the player's own data and compared with the goal. Tasks in
    // another state than accepted are passed over, as there is nothing to wait for.
    const bool seemsDone = std::ranges::any_of(story, [this](const auto& it) {
        const StoryRow* row = storyRow(game.device.tables, it.first);
        return row && it.second.state == TaskStep::accepted && standingOf(game.books, *row) >= it.second.needed;
    });
    if (tries == 0)
        return;
    if (seemsDone)
        askForStates();
    // The chain goes on even when nothing seems done yet. Started with 3, it may ask at 3, 2 and
    // 1, and ends at 0.
    game.timers.start(*this, askTimer, 2, 2, [this, tries](const TimerEvent& tick) {
        if (tick.counts <= 0)
            askWhetherDone(tries - 1);
    });
}

// ---- States

void TaskMgr::updateTaskInfo(const TaskStates& told)
{
    if (!signedIn_) {
        // A later report on the same task replaces the earlier one, so login works through the
        // latest state of each.
        for (const auto& [id, state] : told)
            early_[id] = state;
        return;
    }
    std::vector<std::string> ids;
    // Growth tasks are left out, because their state is judged here and not taken from the server.
    for (const auto& [id, state] : told)
        if (getTaskAtt(id) == TaskKind::main || getTaskAtt(id) == TaskKind::branch)
            ids.push_back(id);
    // Lower numbers go first. As follow() runs within the loop, the bus hears of the tasks in that
    // order too.
    std::ranges::stable_sort(ids, {}, taskNumber);
    for (const std::string& id : ids) {
        const TaskState &state = told.at(id), *held = record.find(id);
        if (state.fn < TaskStep::offered || state.fn > TaskStep::rewarded)
            continue;
        if (state.fn != TaskStep::rewarded) {
            // A task that is neither held nor still to come was handed in before. A late report
            // must not bring it back.
            if (held || !record.isBehind(id))
                game.books.change([&](Ledger& me) { setStateByInfo(me, id, state); });
            // A rewarded task that is no longer held matches neither branch, so a hand-in that has
            // already been booked is not celebrated twice.
            follow();
        } else if (held) { // the server has handed it in by itself
            // `lord` refers to the living data, so the two values must be copied out before
            // rewardTask() changes them.
            const Lord& lord = game.get<UserLordMgr>().lord;
            lvBefore_ = lord.lv, swordBefore_ = lord.sword;
            game.books.change([&](Ledger& me) { rewardTask(me, id); });
            handedIn(id);
        }
    }
}

// Whoever has changed the record, the lists follow it and the bus hears of it: first of what is over.
void TaskMgr::follow()
{
    const std::vector<std::string> ids = record.storyIds();
    TaskStates now;
    for (const std::string& id : ids)
        now[id] = *record.find(id);
    // `seen_` is renewed before anything is sent. If a listener causes another follow(), that one
    // compares with the new state and does not tell the same change again.
    const TaskStates before = std::exchange(seen_, now);
    // refreshLists() stands left of the `||` so that it runs in any case. Lists and `changed` come
    // before the bus events, whose listeners then find the new tasks.
    if (refreshLists() || before != now)
        changed.raise();
    for (const auto& [id, state] : before)
        if (!now.contains(id))
            tellChange(id, state.fn, nullptr);
    // A task not seen before has no earlier step, so tellChange() sends just the step at which it
    // stands now.
    for (const std::string& id : ids)
        if (const auto old = before.find(id); old == before.end())
            tellChange(id, {}, &now[id]);
        else if (old->second != now[id])
            tellChange(id, old->second.fn, &now[id]);
}

bool TaskMgr::refreshLists()
{
    Tables& tables = game.device.tables;
    const int lordLv = game.get<UserLordMgr>().getLordLv();
    std::map<std::string, Task> told, judged;
    for (const std::string& id : record.storyIds()) {
        Task& task = told[id] = taskOf(id, storyRow(tables, id), lordLv);
        const TaskState& state = *record.find(id);
        // Clamping keeps an odd number from the server within the four steps that windows know.
        task.state = std::clamp(state.fn, TaskStep::offered, TaskStep::rewarded);
        // The count is capped at the goal. With 5 of 3 harvested, an accepted task shows 3/3 and
        // yet stays accepted until the server calls it complete.
        task.done = task.state == TaskStep::offered    ? 0
                    : task.state == TaskStep::accepted ? std::min(state.count(), task.needed)
                                                       : task.needed;
    }
    for (const auto& [id, held] : record.grow_task) {
        const GrowthRow* row = tables.get<GrowthRow>().find(id);
        const GrowthState measure = row ? getGrowthTaskState(game.books, *row) : GrowthState();
        Task& task = judged[id] = taskOf(id, row, lordLv);
        task.state = measure.met ? TaskStep::complete : TaskStep::accepted;
        task.done = measure.progress, task.needed = measure.needed;
    }
    // Both lists must be brought up to date. The first result is kept in a variable, and the
    // second call stands left of the `||`, so neither is skipped.
    const bool storyMoved = bringTo(story, told);
    return bringTo(growth, judged) || storyMoved;
}

// Each step that a held task has passed is told, also when the server has taken two at once.
void TaskMgr::tellChange(const std::string& id, std::optional<TaskStep> old, const TaskState* now)
{
    // The order follows TaskStep, since the loop below uses the step's number less one as the
    // index.
    constexpr std::array steps{PlotEvent::TaskStart, PlotEvent::TaskAccept, PlotEvent::TaskComplete,
                               PlotEvent::TaskOver};
    const int state =
        static_cast<int>(now ? std::clamp(now->fn, TaskStep::offered, TaskStep::rewarded) : TaskStep::rewarded);
    // The level passed is 0 because nothing but the type is read from this task.
    const Value data{{"id", id},
                     {"state", state},
                     {"type", taskOf(id, storyRow(game.device.tables, id), 0).type},
                     {"info", now && !now->params.empty() ? Value(now->params.back()) : Value::object()}};
    if (getTaskAtt(id) == TaskKind::main)
        game.events.dispatchEvent({CHANGE_MAIN_TASK_STATE, {{"data", data}}});
    else
        game.events.dispatchEvent({CHANGE_BRANCH_TASK_STATE, {{"taskId", id}, {"data", data}}});
    // The loop starts after the old step. A task last seen as accepted and now gone sends
    // TaskComplete, then TaskOver. If only its params have changed, the loop sends nothing and the
    // event above is all.
    for (int step = old ? static_cast<int>(*old) + 1 : state; step <= state; ++step)
        game.events.dispatchEvent({steps.at(static_cast<std::size_t>(std::max(step, 1) - 1)), {{"task", id}}});
}

// ---- Requests

void TaskMgr::acceptTaskRequest(const std::string& id, Owner& owner, Over over)
{
    // `over` may be left out by the caller, and calling an empty std::function throws, hence the
    // test in both answers.
    accept_(
        {id, getTaskAtt(id)}, owner, [over](const TaskAnswer&) { over ? over(true) : void(); },
        [over] { over ? over(false) : void(); });
}

void TaskMgr::getTaskRewardRequest(const std::string& id, Owner& owner, Over over)
{
    handIn_(
        {id, getTaskAtt(id)}, owner, [over](const TaskAnswer&) { over ? over(true) : void(); },
        [over] { over ? over(false) : void(); });
}

void TaskMgr::askForStates()
{
    game.get<CityMgr>().sendGetUserSoldierMsgToServer(); // any request will do
}

void TaskMgr::accepted(const std::string& id)
{
    // follow() has to come first: askWhetherDone() looks for accepted tasks in `story`, which
    // still shows this one as offered.
    follow();
    askWhetherDone(3); // one that asks only for a talk is
    game.tracking.beginTask(id);
    // For a lord who is sent to harvest, a server may have put something there. So the city is asked for anew.
    if (const StoryRow* row = storyRow(game.device.tables, id); row && row->asks() == StoryType::harvest)
        game.get<CityMgr>().refresh();
    if (getTaskAtt(id) == TaskKind::main && taskNumber(id) == MainTask::castle)
        game.timers.performWithDelay(
            *this, [this] { game.routes.goTo("main_city"); }, 0);
}

void TaskMgr::handedIn(const std::string& id)
{
    // The celebration comes before follow(), so its windows are in line ahead of any that
    // listeners to the events below open, and in a battle bShowTaskComplete is already set.
    celebrate(id);
    follow();
    game.tracking.finishTask(id);
    const TaskKind kind = getTaskAtt(id);
    if (kind == TaskKind::growth)
        game.events.dispatchEvent({GET_GROW_TASK_REWARD});
    // These questions are put after follow(), when the finished task has left the lists.
    if (kind == TaskKind::growth && growth.empty())
        game.events.dispatchEvent({FINISH_ALL_GROW_TASK_ID});
    if (kind == TaskKind::main && !getNowMQTask())
        game.events.dispatchEvent({FINISH_ALL_MAIN_TASK_ID});
    // Here the table is asked for successors of this one task; other branch tasks may still be
    // held.
    if (kind == TaskKind::branch && branchesAfter(game.device.tables, id).empty())
        game.events.dispatchEvent({FINISH_ALL_BRANCH_TASK_ID});
}

// The banner, the reward, a new level and what the task has opened, one after the other; before them the end of the
// story. In a battle they wait for its end, and its result for them.
void TaskMgr::celebrate(const std::string& id)
{
    const TaskRow* row = taskRow(game.device.tables, id);
    const Items items = row ? row->rewards() : Items();
    // `before` is copied now, because in a battle the windows open later, and another reward may
    // have overwritten the two fields by then.
    const auto show = [=, this, before = LevelUp{lvBefore_, swordBefore_}](std::function<void()> shown) {
        if (getTaskAtt(id) == TaskKind::main && taskNumber(id) == MainTask::lastOfStory)
            game.scenes.openSeq(endingView);
        game.scenes.openSeq(bannerView, id);
        showRewards(game, {items}, *this, std::move(shown));
        game.get<UserLordMgr>().openLordLvUpView(before);
        if (const std::string opened = game.unlocks.getUnlockItemByTaskId(id); !opened.empty())
            game.scenes.openSeq("app.lord.view.UnlockNewFunction", opened);
        if (getTaskAtt(id) == TaskKind::main && taskNumber(id) == MainTask::noviceReward)
            game.scenes.openSeq(noviceView);
    };
    const BaseScene* scene = game.scenes.getScene();
    // Outside a battle, or with its result already open, there is nothing to wait for, and the
    // windows go into line at once.
    if (!scene || scene->getSceneId() != battleScene || scene->views.get(UserBattleMgr::resultView))
        return show([] {});
    game.get<UserBattleMgr>().bShowTaskComplete = true;
    // Each of the two listeners holds its own copy of this function, but they share one flag.
    // Whichever event comes first shows the windows; the other merely removes its listener.
    const auto afterwards = [this, show, isShown = std::make_shared<bool>(false)](const TaskEvent& end) {
        end.removeMe();
        if (std::exchange(*isShown, true))
            return;
        show([this] {
            game.get<UserBattleMgr>().bShowTaskComplete = false;
            game.events.dispatchEvent({TASK_COMPLETE_EFT_OVER});
        });
    };
    // Whoever leaves the battle before its result sees them in the next scene.
    for (const char* end : {PlotEvent::BattlePlotEnd, PlotEvent::EnterScene})
        game.events.addTaskListener(*this, end, afterwards);
}

// ---- Questions

const Task* TaskMgr::find(const std::string& id) const
{
    return getTaskAtt(id) == TaskKind::growth ? growth.find(id) : story.find(id);
}

std::string TaskMgr::getNowBranchTask() const
{
    const Task* first = nullptr;
    for (const auto& [id, task] : story)
        if (task.kind() == TaskKind::branch && (!first || comesFirst(task, *first)))
            first = &task;
    return first ? first->id : "";
}

std::string TaskMgr::getNowGDTaskId() const
{
    // Numbers are compared rather than ids, since as text an ending of 10 would sort before 9.
    const auto first = std::ranges::min_element(growth, {}, [](const auto& it) { return taskNumber(it.first); });
    return first == growth.end() ? "" : first->first;
}

int TaskMgr::mainNumber() const
{
    const std::string id = getNowMQTaskId();
    return id.empty() ? noMainTask : taskNumber(id);
}

bool TaskMgr::hasCome(int number, TaskStep step) const
{
    // Asked for task 5 at complete, this is false while 5 is accepted, and true once 5 is
    // complete, 6 is the main task or none is left. When the numbers match, a main task is held,
    // so the record has an entry for it.
    return mainNumber() == number ? record.find(getNowMQTaskId())->fn >= step : mainNumber() > number;
}

bool TaskMgr::isGoMainCityAndLvUpToThree() const
{
    // An offered castle task counts as well, as long as the castle is still at level 1.
    return hasCome(MainTask::castle, TaskStep::accepted) ||
           (mainNumber() == MainTask::castle && game.get<CityMgr>().town().castleLv() == 1);
}

bool TaskMgr::bolMainTaskFinishAndCanGetReward(const std::string& id) const
{
    const Task* main = getNowMQTask();
    return main && main->id == id && main->isComplete();
}

bool TaskMgr::bolMainTaskIsArenaType(const std::string& id) const
{
    const MainRow* row = game.device.tables.get<MainRow>().find(id);
    return row && row->asks() == StoryType::arena;
}

bool TaskMgr::getTaskPlotCanGetReward() const
{
    return anyComplete(story);
}

bool TaskMgr::getTaskGrowCanGetReward() const
{
    return anyComplete(growth);
}

bool TaskMgr::bolMainTaskLvMatch() const
{
    const Task* main = getNowMQTask();
    return main && main->opensAt == 0;
}

bool TaskMgr::bolExistTaskByType(const std::string& id) const
{
    // Without the first test an empty id would match any kind of which no task is held, as those
    // answers are empty too.
    return !id.empty() && (id == getNowMQTaskId() || id == getNowBranchTask() || id == getNowGDTaskId());
}

bool TaskMgr::bolSpecialGuideMainTask() const
{
    return isFirstEquip() || bolDoQuickBqGuide();
}

bool TaskMgr::bolDoQuickMqGuide() const
{
    // bolMainTaskLvMatch() is false without a main task, so it must stand before the state is
    // read. An accepted task gets no arrow; an offered or complete one does.
    return isGuideTaskOver() && game.get<UserLordMgr>().getLordLv() <= lastLevelWithArrow && bolMainTaskLvMatch() &&
           getNowMQTask()->state != TaskStep::accepted;
}

bool TaskMgr::bolDoQuickBqGuide() const
{
    // A branch task that has come further than the arena one takes first place in
    // getNowBranchTask(), and then no arrow is due.
    return game.get<UserLordMgr>().getLordLv() >= firstLevelForArena && getNowBranchTask() == arenaTask;
}

}
