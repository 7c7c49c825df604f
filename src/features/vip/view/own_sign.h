#pragma once

#include "game/game.h"
#include "ui/widgets/vip_sign.h"

namespace vq
{

// The player's own sign: it follows his level and his time, and leads to both at a tap.
VipSign& showOwnVip(Game& game, VipSign& sign);

}
