/*
 * Gives a map a crowd whose looks follow from their numbers and who keep running. The free cells
 * around the lord are gathered once, when the throng is made, and every place is drawn from them.
 * The players must be in the map's crowd before the first `run`, through `enter` or otherwise.
 */
#pragma once

#include "walking/view/walking_map.h"

#include <random>

namespace vq
{

// A hundred players in all that the wardrobe has, who run about within so many cells of the lord.
class Throng
{
public:
    static constexpr int players = 100;

    Throng(WalkingMap& map, int reach)
        : map_(map), free_(map.grid.freeAround(map.getLordActor()->getGridPos(), 0, reach))
    {
    }

    static ActorDress dress(int i)
    {
        // Number 4 gets suit 5 in the second thousand, which makes 2205, 2005 and 2105, and mount
        // 2.
        constexpr int suits[] = {1, 2, 3, 4, 5, 7, 8, 10, 11, 12};
        const auto piece = [&](int kind) {
            return static_cast<std::uint16_t>(1000 * (1 + i % 3) + kind + suits[i % 10]);
        };
        const std::string name = fmt::format("Player {}", i);
        const auto mount = static_cast<std::uint16_t>(i % 4 == 0 ? 1 + i / 4 % 8 : 0);
        return {.u = name, .m = mount, .w = piece(200), .c = piece(0), .wp = piece(100), .n = name};
    }

    MapPoint anywhere()
    {
        // Needs at least one free cell, as the remainder is taken by their number.
        const Pixel point = map_.toWire(free_[chance_() % free_.size()]);
        return {static_cast<std::uint16_t>(point.x), static_cast<std::uint16_t>(point.y)};
    }

    void enter()
    {
        for (int i = 0; i < players; ++i)
            map_.crowd.createActor({anywhere(), dress(i), i % 3 ? "" : "TT1"});
    }

    // Whoever has arrived goes elsewhere.
    void run()
    {
        // Looked up by name once and kept as plain pointers, so the actors have to stay in the
        // crowd while the throng runs.
        if (runners_.empty())
            for (int i = 0; i < players; ++i)
                runners_.push_back({map_.crowd.find(dress(i).u), {.u = dress(i).u, .list = {{}}}});
        for (auto& [avatar, move] : runners_)
            if (avatar->getState() == CamelotActor::STATE_STAND) {
                // The way has a single point, overwritten for each new run.
                move.list[0] = anywhere();
                map_.crowd.onActorMove(move);
            }
    }

private:
    WalkingMap& map_;
    std::vector<Cell> free_;
    std::mt19937 chance_{1};
    std::vector<std::pair<CamelotActor*, ActorMove>> runners_;
};

}
