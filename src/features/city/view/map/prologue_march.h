#pragma once

#include "scene/node.h"

// What the story of a new player does on the city's map.

namespace vq
{

class CityView;

// The camera goes to the parade ground, and the story hears of its arrival.
void moveHeroToB2(CityView& map);

// The heroes run to the gate, one every three seconds and each with nine soldiers, while the camera follows the first.
// `done` comes when the camera stops.
void startAttackMonster(CityView& map, std::function<void()> done);

// Monsters in rows and columns, seen from behind as they face the gate.
Node& addEnemyFormation(Node& map, const std::string& monster, int rows, int columns, Vec2 spacing = {60, 60});

}
