#pragma once

#include "bag/model/picks.h"
#include "ui/icons/icon.h"
#include "ui/view.h"

// The pages that the bag's windows are made of, by the paths under which they are registered.

namespace vq
{

// What lies in one part of the bag, and all about the chosen thing. Opened with the `pack` of the items, or 0 for all.
inline constexpr const char* bagPage = "app.View.Bag.BagPage";

// Picks many things to do the same with all of them. Opened with PickArgs.
inline constexpr const char* pickPage = "app.View.Bag.PickPage";
struct PickArgs {
    std::string deal;             // "sale", "rank" or "lord"
    std::shared_ptr<Picks> picks; // that outlive the page; without them it begins with none each time
};
// For a window whose pages keep their picks while another one is shown.
PickArgs lastingPicks(UserItemMgr& items, const std::string& deal);

void registerBagPage(Features& features);
void registerPickPage(Features& features);
void registerHeroExp(Features& features);
void registerGainReward(Features& features);

// Everything in the bag has its place in the item table's order.
inline auto inOrder(const UserItemMgr& items)
{
    return [&items](const Goods& a, const Goods& b) {
        return items.getConfigById(a.id).sort < items.getConfigById(b.id).sort;
    };
}

// A thing in the bag as its cell shows it. Equipment lies there piece by piece.
inline IconData iconOf(const std::string& key, const Goods& goods)
{
    return {.id = goods.id, .num = key == goods.id ? goods.num : -1};
}

}
