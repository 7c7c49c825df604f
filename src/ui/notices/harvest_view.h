#pragma once

#include "scene/node.h"

#include <optional>

namespace vq
{

class Game;

// Resources on their way from where they were won to their counter, which swells as each lands. What has no counter on
// the screen flies to the bag. It only shows: the amounts have changed already.
class HarvestView : public Node
{
public:
    struct Flight {
        std::string id; // a resource's letter, or any item
        std::int64_t amount = 0;
        Vec2 from;              // on the screen, unless there is a source
        Weak<Node> source;      // a building, in whose units `from` then is; the amount rises above it
        std::optional<Vec2> to; // on the screen, in place of the counter
    };
    static void play(Game& game, Flight flight);

    HarvestView(Game& game, Flight flight);

private:
    void showAmount();
    void launch();
    void land();

    Game& game_;
    Flight flight_;
    Weak<Node> counter_;
    Vec2 target_;
    int inTheAir_;
};

}
