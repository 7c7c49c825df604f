/*
 * Ties the name of each request to its data: the view is answered with DailyTasks, and the two
 * claims carry the rule that changes the ledger.
 */
#pragma once

#include "daily_task/rules/daily.h"
#include "session/rules/agreed.h"

// What can be asked of the day's tasks.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, DailyTasks> viewDailyTasks{"DailyTaskAction.TaskView"};
inline constexpr Agreed<DailyTaskId> claimDailyTask{"DailyTaskAction.getDailyTaskReward", vq::claimDailyTask};
inline constexpr Agreed<DailyBoxId> openDailyBox{"DailyTaskAction.openBox", vq::openDailyBox};

}
