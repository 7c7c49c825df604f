#pragma once

#include "battle/view/effect_kit.h"
#include "scene/stamps.h"

namespace vq
{

class Game;

// The map that can be shown for this id: the usual one when there is no such map, or when its pack isn't here yet.
std::string showableMap(Game& game, const std::string& mapId);

// The ground on which a battle is fought. A map names its land and its light; where each tuft, tree and bend of the
// river lies follows from its id. What burns, ripples or falls on it goes on whatever the battle does.
class BattleMap final : public Stamps
{
public:
    BattleMap(Tables& tables, const std::string& mapId, EffectKit& kit);

    // Snow, leaves and mist, to be shown above the figures.
    const std::vector<Show>& weather() const { return weather_; }

private:
    std::vector<Show> weather_;
};

}
