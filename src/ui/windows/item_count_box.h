#pragma once

#include "ui/view.h"

namespace vq
{

// How many of one item the player may use, sell or buy.
struct ItemCountOptions {
    std::string titleName = "word_use";
    std::string button = "word_ok";
    std::string id; // of the item
    int most = 1;
    int num = 1;      // at first
    int interval = 1; // the step of the buttons for more and less, and the least he can choose

    // What so many of them bring in gold ("G") or cost in any other coin; none when nothing is paid. He can choose as
    // many as he can pay for, but always `num`; if he lacks the coins for that, he is shown the way to more.
    std::string coin;
    std::function<std::int64_t(int count)> price;

    std::string viewId = "app.ui.ItemCountBox"; // its name for the guide
};

// Asks for the count. Whoever closes the dialog otherwise has chosen none, and `chosen` isn't called.
View& askItemCount(Game& game, ItemCountOptions options, Owner& owner, std::function<void(int count)> chosen);

}
