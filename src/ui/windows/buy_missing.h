#pragma once

#include "bag/rules/items.h"
#include "core/owner.h"

namespace vq
{

class Game;

// Materials that a player of high SVIP level buys in the same step that needs them.
struct MissingItems {
    Items itemData;
    std::int64_t needDiamond = 0; // for those
    std::int64_t needGold = 0;    // for the step itself
    std::string promptKey;        // of the question before diamonds are spent
};

// Shows what is missing and both prices. `send` follows when he has agreed and can pay.
void buyMissing(Game& game, const MissingItems& missing, Owner& owner, std::function<void()> send);

}
