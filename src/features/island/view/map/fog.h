#pragma once

#include "island/view/map/land.h"

namespace vq
{

// The clouds over one piece of land. They drift a little; where the player can lift them, one shows the price. It
// stands at the map's origin.
class Fog : public Node
{
public:
    // `hidden` is the point below it, which shimmers through; no price is shown where it is out of reach.
    Fog(const std::vector<IslandTile>& tiles, const IslandProduce& hidden, std::string_view picture,
        const Items* price);

    bool covers(Vec2 point) const;
    const Rect& area() const { return area_; }
    // Clouds don't hide what stands in sight here.
    void makeRoom(Vec2 building);
    void showBlink(bool on);
    // Clouds that nobody sees stand still.
    void rest(bool resting);
    // It lifts and is gone.
    void onAfterUnlock();

private:
    void addPrice(Vec2 at, const Items& price);

    std::vector<Vec2> places_;
    std::vector<Sprite*> puffs_; // one at each place
    Node& clouds_;
    Rect area_;
    Hold resting_;
};

}
