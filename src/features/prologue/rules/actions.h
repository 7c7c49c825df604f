#pragma once

#include "session/rules/agreed.h"

// What a new account asks before it has a lord.

namespace vq
{

struct StoryTask {
    std::string task_id;
    static void fields(auto& f) { f("task_id", &StoryTask::task_id, needed); }
};

namespace action
{

// What a fight starts from is read by the simulation.
inline constexpr Agreed<NoParams, Value> beginStoryBattle{"AttackAction.cAttackPreInfo"};
inline constexpr Agreed<StoryTask> passStoryTask{"TaskAction.setTask"};

}

}
