#pragma once

#include "task/rules/tasks.h"

// How far the player has come with what can be seen of him: buildings, research, soldiers, heroes, equipment. Client
// and server ask alike.

namespace vq
{

// The level of each thing of a kind that he has: of every hero, of every core skill, of every sawmill ("B3") or of
// every building ("build"), of one kind of soldiers ("S1").
std::vector<int> levelsOf(Ledger& me, GrowthType type, const std::string& key = {});
// How many of those are at a level or above, and the highest one's level; 0 without any.
int countAt(Ledger& me, GrowthType type, int level, const std::string& key = {});
int bestOf(Ledger& me, GrowthType type, const std::string& key = {});

struct GrowthState {
    bool met = false;
    int progress = 0, needed = 1; // a level where one thing is to be raised, otherwise a count
};
GrowthState getGrowthTaskState(Ledger& me, const GrowthRow& row);

// The same for a story task: buildings that stand, a level, a hero who is there. 0 where only deeds can tell.
int standingOf(Ledger& me, const StoryRow& row);

// Whether level and story have opened a feature, such as "MOUNT".
bool isFeatureOpen(Ledger& me, const char* feature);
void requireOpen(Ledger& me, const char* feature);

}
