#pragma once

#include "session/rules/agreed.h"
#include "wardrobe/rules/suits.h"

// What can be asked of the collection of suits. The first is for the sign-in, the second for its windows.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Pokedex> loadSuits{"CombienAction.run"};
inline constexpr AgreedRecord<NoParams, Pokedex> viewSuits{"LordAction.PokedexView"};
inline constexpr Agreed<ActivatePart> activatePart{"LordAction.activePokedex", vq::activatePart};

}
