#pragma once

#include "session/rules/ledger.h"
#include "ui/parts.h"

namespace vq
{

class Game;

// Something that is for sale a limited number of times, perhaps for less than usual.
struct Sale {
    Items goods;
    int price = 0;
    int usualPrice = 0; // struck through where it is higher
    std::string coin = "D";
    int bought = 0, limit = 1;

    std::string promptKey;     // under which the player may waive the question
    std::function<void()> buy; // follows when he has agreed and can pay
};

// Fills a card and makes its button "buy" work. A list takes `"row": "sale_card"`; a larger card is a layout with the
// same parts.
void showSale(Game& game, Parts& card, const Sale& sale);

}
