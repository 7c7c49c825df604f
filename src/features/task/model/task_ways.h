#pragma once

#include "task/model/task_mgr.h"

// What the player is told of a task, and where it takes him.

namespace vq
{

// Its name; a growth task has that of its type.
std::string titleOf(const Task& task);
// What is to be done. A growth task without a text of its own is described by its condition.
std::string descriptionOf(Game& game, const Task& task);
// How far it has come, and how far it has to, as a player counts: a step of the story is done or not, and so is a rank.
std::pair<int, int> countOf(const Task& task);
// Who gives or takes a story task in its present state; 0 for any other.
int npcOf(Game& game, const Task& task);

// The next step of a task: the way to who gives it, to where it is done, or to who takes it in. A growth task and one
// of the guide's are settled on the spot.
void followTask(Game& game, const Task& task);
// Whether that step leaves the player where he is.
bool isSettledOnTheSpot(Game& game, const Task& task);

}
