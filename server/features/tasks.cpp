/*
 * Registers the task block and starts each new account with MQ_1 accepted.
 */
#include "task/rules/tasks.h"

#include "server/features/features.h"

namespace vq::server
{

void addTasks(Actions& actions)
{
    actions.block<Tasks>();
    actions.newAccount([](Call& call) { call.mine<Tasks>().main_task["MQ_1"].fn = TaskStep::accepted; });
}

}
