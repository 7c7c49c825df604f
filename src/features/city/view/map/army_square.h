#pragma once

#include "core/holds.h"
#include "scene/node.h"

#include <map>

namespace vq
{

class Game;

// Up to nine soldiers of one troop type, who stand three by three.
struct Square {
    int troopType = 1;
    int count = 0;
    friend bool operator==(const Square&, const Square&) = default;
};
// The largest troops first, and no more than the ground holds.
std::vector<Square> squaresOf(const std::map<int, int>& soldiersByType);

// The player's army on the parade ground: his soldiers in squares, and before them the heroes of his formation.
class SoldierFormation : public Node
{
public:
    explicit SoldierFormation(Game& game);

    // New soldiers take their places only when this has ended: they are still on their way.
    [[nodiscard]] Hold awaitMarch() { return marches_.take(); }
    // A hero who marches off leaves his place.
    void dismissHero(const std::string& id);

private:
    void createSoldiers();
    void createHeros(const std::vector<std::string>& ids);

    Game& game_;
    Node &heroes_, &soldiers_;
    std::vector<Square> shown_;
    Holds marches_;
};

}
