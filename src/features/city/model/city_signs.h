#pragma once

#include "core/observable.h"
#include "game/module_base.h"

#include <optional>

namespace vq
{

// What other features show on the city's map. Each writes its own part, wherever the player is; the map follows.
class CitySigns final : public ModuleBase
{
public:
    static constexpr const char* key = "citySigns";
    using ModuleBase::ModuleBase;

    Observable<bool> freeSummon{false};   // the tavern has a summon for nothing
    Signal<bool> topSummon;               // lightning over the tavern begins, or is to end early
    Observable<bool> helpWanted{false};   // by somebody of the guild; the embassy's bubble leads to "city_help_all"
    Observable<bool> giftsWaiting{false}; // in the diamond factory

    // The heroes of the first formation, who stand before the army.
    Observable<std::vector<std::string>> paradeHeroes;

    // The coach with the daily reward for the island's medals. It comes only once the island has said so.
    enum class Coach { none, shut, open, laden };
    Observable<Coach> coach{Coach::none};

    // While the guide leads, the camera goes to a building before its ring opens, and back afterwards.
    bool guided = false;
};

}
