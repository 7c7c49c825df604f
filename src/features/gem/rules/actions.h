#pragma once

#include "gem/rules/gems.h"
#include "session/rules/agreed.h"

// What the jeweller and the smith do with gems.

namespace vq::action
{

inline constexpr Agreed<SetGem> setGem{"GemAction.gemSet", vq::setGem};
inline constexpr Agreed<ComposeGem, GemsComposed> composeGem{"GemAction.gemCompose", vq::composeGem};
inline constexpr Agreed<ForgeGem, GemForged> forgeGem{"BuildingAction.doForgingGem", vq::forgeGem};

}
