#pragma once

#include "lord/rules/lord.h"
#include "session/rules/agreed.h"
#include "task/rules/tasks.h"

// How tasks are taken and handed in.

namespace vq::action
{

// The server may find a task done as soon as it is taken.
inline constexpr Agreed<OfTask, TaskAnswer> acceptTask{"TaskAction.acceptTask",
                                                       [](Ledger& me, const OfTask& task, const TaskAnswer& answer) {
                                                           vq::acceptTask(me, task.id);
                                                           if (answer.fn > TaskStep::offered)
                                                               setStateByInfo(me, task.id, answer);
                                                       }};
// The reward may make the lord stronger; only the answer's word on that counts.
inline constexpr Agreed<OfTask, TaskAnswer> handInTask{"TaskAction.getTaskReward",
                                                       [](Ledger& me, const OfTask& task, const TaskAnswer& answer) {
                                                           auto& sword = me.mine<Lord>().sword;
                                                           const std::int64_t before = sword;
                                                           vq::handInTask(me, task.id);
                                                           sword = answer.sword.value_or(before);
                                                       }};

}
