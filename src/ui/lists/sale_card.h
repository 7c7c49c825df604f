#pragma once

#include "session/rules/ledger.h"
#include "ui/parts.h"

namespace vq
{

class Game;
class View;

// Something that is for sale a limited number of times, perhaps for less than usual.
struct Sale {
    Items goods, price;
    std::int64_t usualPrice = 0; // struck through where it is higher
    int bought = 0, limit = 1;
    std::string lacking; // what the player needs before he can buy it
    bool onDark = false; // the card is dark, and its warning light

    std::string promptKey;        // under which he may waive the question; without one he isn't asked
    std::function<Value()> about; // for a sale that may end before he has answered: see endWith
    std::function<void()> buy;    // follows when he has agreed and can pay
};

// Fills a card and makes its button "buy" work. A list takes `"row": "sale_card"`, or "shop_card" for narrow ones that
// stand side by side; any other card is a layout with the same parts.
void showSale(Game& game, Parts& card, const Sale& sale);

// A price as markup: a picture and a number for each coin, in another colour where the player has too few.
std::string priceText(Game& game, const Items& price, std::string_view lacking = "red");

}
