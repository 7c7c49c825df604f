#pragma once

#include "game/server_action.h"
#include "task/rules/actions.h"

namespace vq
{

// A task that the player holds, as windows and trackers show it. A growth task is accepted until its goal is reached.
struct Task {
    std::string id;
    TaskStep state = TaskStep::offered;
    int type = 0; // a StoryType or a GrowthType
    int done = 0, needed = 1;
    int opensAt = 0; // the lord's level that it asks for, while he is below it

    TaskKind kind() const { return getTaskAtt(id); }
    bool isComplete() const { return state == TaskStep::complete; }
    bool operator==(const Task&) const = default;
};

// The order in which tasks are shown: the main one, then those that have come furthest, then by number.
bool comesFirst(const Task& a, const Task& b);

// The story's tasks and the growth tasks: which the player holds, how far they have come, and what that opens. The
// server judges the story's; growth tasks are judged here, from the city, the heroes and the lord.
class TaskMgr final : public MgrBase
{
public:
    static constexpr const char* key = "taskMgr";
    static constexpr auto taskView = "app.View.Task.TaskView", noviceView = "app.View.Task.noviceRewardView",
                          bannerView = "app.task.TaskCompleteEft", endingView = "app.task.StoryEnding";
    explicit TaskMgr(Game& its);

    // On the game's event bus, beside TaskStart, TaskAccept, TaskComplete and TaskOver of PlotEvent.
    static constexpr auto INIT_MAIN_TASK = "init_main_task";
    static constexpr auto CHANGE_MAIN_TASK_STATE = "change_main_task_state";     // data: id, state, type, info
    static constexpr auto CHANGE_BRANCH_TASK_STATE = "change_branch_task_state"; // the same, and taskId
    static constexpr auto CHANGE_MAIN_TASK_ID = "change_main_task_id";           // after the banner of a reward
    static constexpr auto CHANGE_BRANCH_TASK_ID = "change_branch_task_id";
    static constexpr auto GET_GROW_TASK_REWARD = "get_grow_task_reward";
    static constexpr auto FINISH_ALL_MAIN_TASK_ID = "finish_all_main_task_id";
    static constexpr auto FINISH_ALL_BRANCH_TASK_ID = "finish_all_branch_task_id"; // nothing follows this one
    static constexpr auto FINISH_ALL_GROW_TASK_ID = "finish_all_grow_task_id";
    static constexpr auto TASK_COMPLETE_EFT_OVER = "TASK_COMPLETE_EFT_OVER"; // a battle's result may open now

    Tasks record;
    BindableArray<Task> story, growth; // by id
    // Once after anything of the above has changed.
    Signal<> changed;

    // Null unless it is held.
    const Task* find(const std::string& id) const;
    // The task of a kind that is shown first; empty or null without any.
    std::string getNowMQTaskId() const { return record.mainId(); }
    const Task* getNowMQTask() const { return find(getNowMQTaskId()); }
    std::string getNowBranchTask() const;
    std::string getNowGDTaskId() const;

    // `over` hears whether it went well, unless its owner has gone. A refusal is told to the player.
    using Over = std::function<void(bool success)>;
    void acceptTaskRequest(const std::string& id, Owner& owner, Over over = {});
    void getTaskRewardRequest(const std::string& id, Owner& owner, Over over = {});
    // A server may tell that a task is done only with its next answer, whatever that is to.
    void askForStates();

    // ---- How far the story has come. When it is over, everything is open.

    bool isUnLockCamelot() const { return mainNumber() > MainTask::beforeHub; }
    bool isFirstEquip() const { return mainNumber() == MainTask::firstEquipment; }
    bool isAutoOpenMap() const { return mainNumber() > MainTask::noviceReward; }
    bool isGuideTaskFinish() const { return mainNumber() >= MainTask::lastOfTutorial; }
    bool isGuideTaskOver() const { return hasCome(MainTask::lastOfTutorial, TaskStep::complete); }
    bool isFinishNoviceGuide() const { return mainNumber() > MainTask::lastOfTutorial; }
    // From then on the tracker lists growth tasks.
    bool isGoMainCityAndLvUpToThree() const;

    bool isTaskOver(std::string_view id) const { return taskNumber(id) < mainNumber(); }
    // Of a main or growth task: it was handed in.
    bool bolFinishTask(std::string_view id) const { return record.isBehind(id); }
    bool bolMainTaskFinishAndCanGetReward(const std::string& id) const;
    bool bolMainTaskIsArenaType(const std::string& id) const;
    bool getTaskPlotCanGetReward() const;
    bool getTaskGrowCanGetReward() const;

    // ---- For the guides

    bool bolExistUndoneTask() const { return !growth.empty(); }
    bool bolMainTaskLvMatch() const;
    // Whether this task is the first of its kind.
    bool bolExistTaskByType(const std::string& id) const;
    bool bolSpecialGuideMainTask() const;
    // Whether an arrow points a young lord to the main task, or to the first branch task.
    bool bolDoQuickMqGuide() const;
    bool bolDoQuickBqGuide() const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    int mainNumber() const;
    bool hasCome(int number, TaskStep step) const;

    void watch();
    void updateTaskInfo(const TaskStates& told);
    void follow();
    bool refreshLists();
    void tellChange(const std::string& id, std::optional<TaskStep> old, const TaskState* now);
    void askWhetherDone(int tries);
    void accepted(const std::string& id);
    void handedIn(const std::string& id);
    void celebrate(const std::string& id);

    const Request<action::acceptTask> accept_;
    const Request<action::handInTask> handIn_;
    TaskStates seen_;  // as the bus has heard of them
    TaskStates early_; // told before the player's data was there
    int lvBefore_ = 0; // the lord's level before the last reward; below, his power
    std::int64_t swordBefore_ = 0;
    bool signedIn_ = false;
};

}
