#pragma once

#include "game/game.h"

namespace vq
{

// For a player who has bought all of an item that he may have today: leads him to VIP time, where that would help, or
// to a higher level. False for an item that everybody can buy as often as he likes.
bool offerMoreVip(Game& game, const std::string& item);

}
