#pragma once

#include "vip/model/vip_mgr.h"

// What only this folder uses.

namespace vq
{

inline constexpr auto vipActiveView = "app.vip.view.VipActiveView"; // opened with AtTab: 0 for time, 1 for points
inline constexpr auto vipGiftView = "app.vip.view.VipGiftView";

// "7 min", "5 a day": nothing where the privilege says all by its name.
std::string amountOf(const Privilege& privilege);

// Each level that he reaches while a window stands there is celebrated once the window has gone.
void celebrateVipAfter(Game& game, Node& window);

}
