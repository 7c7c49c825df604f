/*
 * Puts the player's tasks before his eyes: in the tracker, with the people of the hub, and as
 * arrows. Whenever TaskMgr reports a change, show() works all three out anew from its lists, so
 * little is stored here. The exception is `guide_`, which lives from a tap on a task that has an
 * arrow until the lord is led there or the task moves on; meanwhile walkBegan() uses it to hide or
 * restore the arrow. Taps and talks in the hub travel the other way, as requests to TaskMgr.
 */
#include "task/model/task_signs.h"

#include "city/model/city_mgr.h"
#include "game/popups.h"
#include "hub/model/hub_mgr.h"
#include "hub/model/hub_ways.h"
#include "overlay/model/ui_mgr.h"
#include "task/model/task_ways.h"

namespace vq
{

namespace
{

bool isWorkingOnCastle(const TaskMgr& tasks)
{
    const Task* main = tasks.getNowMQTask();
    return main && taskNumber(main->id) == MainTask::castle && main->state == TaskStep::accepted;
}

// What the growth tasks have the player build before the story sends him to the castle.
bool isReadyForCastle(const Town& town)
{
    constexpr std::pair<const char*, int> groundwork[] = {{"B1", 2}, {"B8", 1}, {"B18", 1}, {"B3", 2}};
    return std::ranges::all_of(groundwork, [&](const auto& it) { return town.levelOf(it.first) >= it.second; });
}

TrackedTask trackedOf(Game& game, const Task& task, TrackedTask::Kind kind, bool heldBack)
{
    // The state is cast by number, so TrackedTask::State must keep the same values as TaskStep.
    TrackedTask row{.kind = kind,
                    .id = task.id,
                    .state = static_cast<TrackedTask::State>(task.state),
                    .type = task.type,
                    .opensAt = task.opensAt,
                    .heldBack = heldBack};
    const auto [done, needed] = countOf(task);
    if (kind != TrackedTask::Kind::main)
        row.progress = {done, needed};
    if (kind == TrackedTask::Kind::growth)
        row.description = descriptionOf(game, task);
    return row;
}

// "[Side]  Warming Up  (1/2)  (under way)"
std::string getTitle(const Task& task)
{
    const auto [done, needed] = countOf(task);
    // An offered task still closed to the lord names the level it opens at; otherwise the word is
    // looked up by the number of the state.
    return fmt::format("[{}]  {}  ({}/{})  ({})", tr(task.kind() == TaskKind::main ? "word_mainLine" : "word_branch"),
                       titleOf(task), done, needed,
                       task.state == TaskStep::offered && task.opensAt > 0
                           ? tr("word_unlockL", task.opensAt)
                           : tr(fmt::format("task_fn_{}", static_cast<int>(task.state))));
}

// Who takes in what somebody else has asked for says that he waits for it, rather than repeat the other's words.
std::string linesOf(const Task& task, const StoryRow& row)
{
    // With npc_a 5 and npc_b 7, neither being the guide, an accepted task gives "npc_waits_7".
    // Once it is complete the result is empty again.
    const bool isAnothers = row.npc_a != row.npc_b && row.npc_a != guideNpc;
    return isAnothers && task.state == TaskStep::accepted ? fmt::format("npc_waits_{}", row.npc_b) : "";
}

NpcTask npcTaskOf(const Task& task, const StoryRow& row)
{
    using State = NpcTask::State;
    // A rewarded task would come out as offered here, which is why showPeople() leaves those out
    // beforehand.
    return {.id = task.id,
            .main = task.kind() == TaskKind::main,
            .state = task.isComplete()                  ? State::complete
                     : task.state == TaskStep::accepted ? State::accepted
                                                        : State::offered,
            .title = getTitle(task),
            .reward = row.rewards(),
            .opensAt = task.state == TaskStep::offered ? task.opensAt : 0,
            .stage = row.asks() == StoryType::stage ? row.goal().key : "",
            .arena = row.asks() == StoryType::arena,
            .lines = linesOf(task, row)};
}

}

TaskSigns::TaskSigns(Game& its) : ModuleBase(its), tasks_(its.get<TaskMgr>())
{
    tasks_.changed.bind(*this, [this] { show(); });
    game.get<CommunicateUIMgr>().taskTapped.bind(*this, [this](const TrackedTask& row) { tapped(row.id); });

    HubMgr& hub = game.get<HubMgr>();
    hub.taskAccepted.bind(*this, [this](const std::string& id) { tasks_.acceptTaskRequest(id, *this); });
    hub.taskHandedIn.bind(*this, [this](const std::string& id) {
        // The id is copied into the answer's function, since the reference from the signal need
        // not last until the server replies.
        tasks_.getTaskRewardRequest(id, *this, [this, id](bool success) {
            if (success && getTaskAtt(id) == TaskKind::main)
                afterPopups(game, *this, [this] { talkOn(); });
        });
    });
    hub.walkBegan.bind(*this, [this](int x, int y) { walkBegan({x, y}); });
    hub.ledThere.bind(*this, [this] {
        guide_.reset();
        showArrows();
    });
}

// In the same talk the lord hears what comes next, if need be from somebody who joins it.
void TaskSigns::talkOn()
{
    const Task* next = tasks_.getNowMQTask();
    HubPlace* hub = HubPlace::current(game);
    // The talk goes on only if the next task can be accepted now and here: offered, open at the
    // lord's level, after the tutorial, and with no window in the way. This is checked after the
    // popups, as the player may have left the hub meanwhile.
    if (!hub || !next || next->state != TaskStep::offered || next->opensAt > 0 || !tasks_.isGuideTaskOver() ||
        isSettledOnTheSpot(game, *next) || game.scenes.getScene()->views.top())
        return;
    game.get<HubMgr>().comeFor(next->id, true);
    hub->showNPCDlg(npcOf(game, *next));
}

void TaskSigns::show()
{
    // This has to precede showArrows(), which reads `guide_`. Once the led task is gone or in
    // another state, the arrow may point to the next step.
    if (const Task* led = guide_ ? tasks_.find(guide_->id) : nullptr; !led || led->state != guide_->state)
        guide_.reset();
    showTracked();
    showPeople();
    showArrows();
}

void TaskSigns::showTracked()
{
    using Kind = TrackedTask::Kind;
    TrackedTasks now{.guideOver = tasks_.isGuideTaskOver()};
    // The castle task is held back while the groundwork is unfinished, so that the growth tasks
    // lead the player through it first.
    if (const Task* main = tasks_.getNowMQTask())
        now.tasks.push_back(trackedOf(game, *main, Kind::main,
                                      isWorkingOnCastle(tasks_) && !isReadyForCastle(game.get<CityMgr>().town())));
    // Growth tasks are listed from the start, but held back until the story has reached the
    // castle.
    if (const Task* growth = tasks_.find(tasks_.getNowGDTaskId()))
        now.tasks.push_back(trackedOf(game, *growth, Kind::growth, !tasks_.isGoMainCityAndLvUpToThree()));
    if (const Task* branch = tasks_.find(tasks_.getNowBranchTask()))
        now.tasks.push_back(trackedOf(game, *branch, Kind::branch, false));
    // While the castle is being worked on, the growth task is pointed at. From level 18 to 20 both
    // other arrows may be due; the main one then wins and pointedAt keeps its default.
    if (isWorkingOnCastle(tasks_))
        now.pointedAt = Kind::growth;
    else if (!tasks_.bolDoQuickMqGuide() && tasks_.bolDoQuickBqGuide())
        now.pointedAt = Kind::branch;
    // TaskMgr also reports changes that leave these rows as they were, so an equal list is not
    // written again.
    if (auto& tracked = game.get<CommunicateUIMgr>().tracked; tracked.get() != now)
        tracked = now;
}

void TaskSigns::showPeople()
{
    std::map<int, std::vector<NpcTask>> people;
    for (const std::string& id : tasks_.record.storyIds()) {
        const Task* task = tasks_.find(id);
        const StoryRow* row = storyRow(game.device.tables, id);
        // A main task is shown even if the lord's level is too low, with the level it needs. An
        // offered branch task that opens at 15 stays hidden from a lord of level 12.
        if (task && row && task->state != TaskStep::rewarded &&
            (task->kind() == TaskKind::main || task->state != TaskStep::offered || !task->opensAt))
            people[npcOf(game, *task)].push_back(npcTaskOf(*task, *row));
    }
    // The whole map is replaced, so whoever has no task left drops out of it.
    game.get<HubMgr>().tasks = std::move(people);
}

void TaskSigns::showArrows()
{
    const Task* growth = tasks_.find(tasks_.getNowGDTaskId());
    storyArrow = !(guide_ && guide_->followed) && (tasks_.bolDoQuickMqGuide() || tasks_.bolDoQuickBqGuide());
    // This arrow points to a growth reward that waits to be collected during the castle task.
    growthArrow = isWorkingOnCastle(tasks_) && growth && growth->isComplete();
}

void TaskSigns::tapped(const std::string& id)
{
    const Task* task = tasks_.find(id);
    if (!task)
        return;
    guide_.reset();
    // The `&&` belongs to the second arm alone. A growth task therefore starts no guide, as its id
    // is not that of the first branch task.
    if (task->kind() == TaskKind::main ? tasks_.bolDoQuickMqGuide()
                                       : tasks_.bolDoQuickBqGuide() && id == tasks_.getNowBranchTask())
        guide_ = QuickTaskGuide{id, task->state};
    // The task is passed as a copy, because following it may change the lists and leave `task`
    // pointing to nothing. `guide_` is set before, so that a walk which begins in this call is
    // already noticed.
    followTask(game, Task(*task));
}

void TaskSigns::walkBegan(std::pair<int, int> cell)
{
    if (!guide_)
        return;
    // The first walk after the tap sets the goal. If that was (4, 7), a walk to (9, 2) brings the
    // arrow back, and a new one to (4, 7) hides it again, since the goal stays.
    guide_->followed = guide_->goal.value_or(cell) == cell;
    guide_->goal = guide_->goal.value_or(cell);
    showArrows();
}

}
