#pragma once

#include "server/engine/actions.h"
#include "shop/rules/shop.h"

namespace vq::server
{

// Opens a shop that sells a table of goods: what stands there, what was bought, its renewal, its refreshes. Those that
// share their actions are the pages of one. `door` refuses whoever has no business there.
void addShop(Actions& actions, std::vector<ShopWire> pages, Actions::Handler door = {});

}
