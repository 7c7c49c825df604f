#pragma once

#include "server/engine/actions.h"
#include "task/rules/tasks.h"

namespace vq::server
{

// The hero whom a task of the story sends the player to summon; empty while there is none.
std::string heroAwaited(Call& call);

// For prepared accounts, which have all tasks behind them: makes this the main task, or adds a branch task.
void holdTask(Call& call, const std::string& id, TaskStep step = TaskStep::offered);
// Gives the growth tasks from this one on.
void holdGrowthTasks(Call& call, std::string_view first);

}
