#pragma once

#include "island/rules/island.h"
#include "island/view/map/land.h"

namespace vq
{

class Game;

// A point of the islands, or the player's castle: what stands there, who holds it, how long nobody may attack him, and
// for the player's own points the bubble that asks to be emptied. Its position is the middle of its plot.
class ResBuildBase : public Node
{
public:
    // The castle has no id. Names and times stand in `plates`, above the fog, which would cut them.
    ResBuildBase(Game& game, Node& plates, std::string id, IslandTile tile);

    const std::string id;
    const IslandTile tile;

    void setData(const IslandPoint& point);
    const IslandPoint& data() const { return point_; }
    bool isCastle() const { return id.empty(); }

    // Whether a point of the map lies on what stands there, or on its head or bubble.
    bool covers(Vec2 point) const;
    bool headCovers(Vec2 point) const;

    // Out of sight it isn't drawn.
    void rest(bool resting);
    // The head is hidden while a menu stands there.
    void showHead(bool shown);
    // The bubble rests after a harvest.
    void emptied();
    void showBlink(bool chosen);
    void showLvUp();

private:
    void refresh();
    void addHead();
    void addLevel(Node& head, int level);
    void addPlates();
    void addShield(std::int64_t until, float width);

    Game& game_;
    IslandPoint point_;
    bool shown_ = false;
    Node &body_, &plates_;
    Weak<Sprite> picture_;
    Weak<Node> head_;
};

}
