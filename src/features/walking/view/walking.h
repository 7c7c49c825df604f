#pragma once

#include "walking/rules/messages.h"

namespace vq
{

struct Features;
class WalkingMap;

void registerWalking(Features& features);

// Lets the lord of a map be seen in the hub, and the others on this map, for as long as the map lives: through a lost
// connection, and through a time in the background. Call it once he stands on it. `robots` hears their numbers at every
// entry and whenever the server changes them.
void joinCamelot(WalkingMap& map, std::function<void(const RobotNum&)> robots);

}
