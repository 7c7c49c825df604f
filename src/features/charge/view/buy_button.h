#pragma once

namespace vq
{

class Game;
class QEButton;
struct Product;

// Makes a button lead to the store for so many diamonds: it bears the price, or says that this is being paid for
// already. Whoever shows it follows ChargeMgr::buttonsChanged.
void sellWith(QEButton& button, Game& game, const Product& product, int diamonds);

}
