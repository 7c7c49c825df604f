#pragma once

#include "bag/rules/requests.h"
#include "game/game.h"

namespace vq
{

// An event: a sale has brought these amounts, each under its id.
inline constexpr const char* proceedsGained = "proceedsGained";

// What the reward popup is opened with.
struct Rewards {
    Items items;
    std::string title = "word_getReward"; // without one the icons stand alone
    IconType style = IconType::ITEM;      // heroes and the lord's fashion aren't counted, and fly to him
    std::string home = "btn_bag";         // the control to which everything flies that has no place of its own
    Hold shown;                           // ends with the popup
};

// Shows the player what he has just got. Several popups come one after the other, and one without items is over at
// once. `done` follows when everything has flown to its place or the scene was left, unless its owner has gone.
void showRewards(Game& game, Rewards rewards);
void showRewards(Game& game, Rewards rewards, Owner& owner, std::function<void()> done);

}
