#pragma once

#include "server/engine/actions.h"
#include "shop/rules/shop.h"

namespace vq::server
{

// Opens a shop that sells a table of goods: what stands there, what was bought, its renewal, its refreshes. Those that
// share their actions are the pages of one. `door` refuses whoever has no business there.
void addShop(Actions& actions, std::vector<ShopWire> pages, Actions::Handler door = {});

// The next of some hours of the day; 0 without any.
std::int64_t nextRenewal(const std::vector<int>& hours, std::int64_t now);

// Chance leaves so many of them, in their order.
template <class T>
void leaveByLot(std::vector<T>& all, int places)
{
    while (std::ssize(all) > places)
        all.erase(all.begin() + std::ptrdiff_t(Call::roll(all.size())));
}

}
