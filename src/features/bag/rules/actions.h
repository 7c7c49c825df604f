/*
 * Ties request names to the rule functions that carry out their changes. openBox also names Gained
 * as its answer, because its rule can't tell without it what was drawn.
 */
#pragma once

#include "bag/rules/trades.h"
#include "session/rules/agreed.h"

// What can be done from the bag.

namespace vq::action
{

inline constexpr Agreed<UseItem> usePack{"ItemAction.useItem", vq::usePack};
inline constexpr Agreed<ItemAmount, Gained> openBox{"ItemAction.openbag", vq::openBox};
inline constexpr Agreed<SellItem> sellItem{"ItemAction.sellItem", sell};
inline constexpr Agreed<SellItems> sellItems{"ItemAction.sellItems", sell};
inline constexpr Agreed<ResolveEquip> resolveEquip{"ItemAction.resolveEquip", resolve};
inline constexpr Agreed<BuyItems> buyItems{"ShopAction.buy", buy};

}
