#pragma once

#include "daily_task/rules/actions.h"
#include "game/server_action.h"

namespace vq
{

// The day's tasks, their points and the boxes that those open. It asks for a new day's by itself.
class DailyTaskMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "DailyTaskMgr";
    explicit DailyTaskMgr(Game& its);

    DailyTasks today;

    DailyState stateOf(const std::string& id) const;
    // What opens a task, in words; empty for one that the player can do.
    std::string whyLocked(const DailyTask& task) const;
    // Whether a box or a listed task waits to be claimed.
    bool bolGetDailyTaskReward() const;

    // Counts what the player has done, as the server does by itself. As long as the server has told of no day, nothing
    // is counted.
    void setDailyTaskDataByTaskId(const std::string& id, std::int64_t times);

    const Request<action::viewDailyTasks> getDailyTaskView;
    const Request<action::claimDailyTask> getDailyTaskReward;
    const Request<action::openDailyBox> getDailyTaskBox;

    void onLogin(const LoginBlocks&, Hold) override;

private:
    void askAtDayEnd();
    void disagreed(const ServerReply& refusal);

    Owner untilDayEnd_;
};

}
