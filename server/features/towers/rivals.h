#pragma once

#include "server/features/battle/battles.h"
#include "tower/rules/actions.h"

// What lords see of each other in the towers: the ranking, who stands on a floor, and the videos of its battles.

namespace vq::server
{

// The player has won a floor: he rises in the ranking, and the battle is kept if it is worth watching.
void enterClimb(Call& call, const TowerFloor& floor, const Fight& fight);
// The same without a battle, for prepared accounts.
void enterStanding(Call& call, const TowerRow& tower, int floor);

// Without the difficulty, which is the player's own.
FloorRecord rivalsOn(Call& call, const TowerRow& tower, int floor);

// For other features: a lord's place in the ranking, 0 without one, and how many towers each lord has climbed to the
// top.
int towerRankOf(Call& call, const std::string& uid);
std::map<std::string, int> towersClimbed(Call& call);

// Adds the ranking and the list of videos, and gives what finds a video's battle.
std::function<std::string(Call&)> addTowerRivals(Actions& actions);

}
