#pragma once

#include "game/game.h"

namespace vq
{

// What the player just got rises from the middle of the screen and flies to the bar at its lower edge.
void flyItem(Game& game, const std::string& id, std::int64_t num = -1);

// A part of the game that is open from now on flies to its place on the screen. `arrived` follows there.
void flyUnlockedIcon(Game& game, std::string_view picture, Vec2 from, Vec2 target, double duration,
                     std::function<void()> arrived);

}
