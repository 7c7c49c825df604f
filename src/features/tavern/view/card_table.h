#pragma once

#include "game/game.h"
#include "tavern/rules/summon.h"

namespace vq
{

class SummonCardItem;

// The prizes of one summon as cards: they fly out of the tavern face down and turn one after the other. A hero's card
// trembles first, and the next one waits for his reveal. It only shows: all is the player's already.
class CardTable final : public Node
{
public:
    // It stands in the middle of the screen; `source` is where the cards come from, seen from there.
    CardTable(Game& game, const std::vector<Prize>& prizes, bool top, Vec2 source, std::function<void()> done);

private:
    void turn(std::size_t place);
    void turned(std::size_t place);

    Game& game_;
    std::vector<SummonCardItem*> cards_;
    std::function<void()> done_;
};

}
