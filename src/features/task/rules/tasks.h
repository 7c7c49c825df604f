#pragma once

#include "core/record.h"

namespace vq
{

enum class TaskStep { offered = 1, accepted, complete, rewarded };

struct TaskState {
    TaskStep fn = TaskStep::offered;
    std::vector<std::map<std::string, int>> params; // how far each condition has come

    static void fields(auto& f)
    {
        f("fn", &TaskState::fn);
        f("params", &TaskState::params);
    }
};

struct Tasks {
    static constexpr auto block = "task_data";

    std::map<std::string, TaskState> main_task;
    std::map<std::string, TaskState> branch_task;
    std::map<std::string, int> grow_task;

    static void fields(auto& f)
    {
        f("main_task", &Tasks::main_task);
        f("branch_task", &Tasks::branch_task);
        f("grow_task", &Tasks::grow_task);
    }
};

}
