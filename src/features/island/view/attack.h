#pragma once

#include "core/function_ref.h"

#include <functional>
#include <string>

// The questions that come before the player acts on the map.

namespace vq
{

class Game;
class Owner;

// From the decision to the army's way: who is protected, whether the warehouse has room for the loot, then the
// formation screen, the march and the battle. `begun` comes with the formation screen.
void attackPoint(Game& game, Owner& owner, const std::string& id, const char* promptKey,
                 std::function<void()> begun = {});

void askForRival(Game& game, const std::string& id);
void askToLiftFog(Game& game, const std::string& fog);
// The guards of one of his own points.
void openGuards(Game& game, const std::string& id);

}
