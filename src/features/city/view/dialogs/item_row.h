#pragma once

#include "ui/lists/list.h"

namespace vq
{

class Game;

// Fills a row of the layout "city_item_row": the item, how many the player has, and a button that uses one or, when he
// has none, names its price. Without a price it can't be bought. The parts "bar" and "chosen" are left hidden.
void showItemRow(ListRow& row, Game& game, const std::string& id, std::int64_t price, std::function<void()> use);

}
