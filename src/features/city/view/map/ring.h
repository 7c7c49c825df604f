#pragma once

#include "city/view/map/building_offers.h"
#include "scene/node.h"

namespace vq
{

// The buttons that fan out below a chosen building, and its name above it. Its position is the plot's front corner.
class BuildControlView : public Node
{
public:
    BuildControlView(Game& game, const std::string& kind, float nameHeight, std::vector<RingEntry> entries);

    // A button has done its work, and the ring may go.
    Signal<> used;
    // Whether a window is open to which none of the ring's buttons has led: then the ring may go.
    bool isForsaken() const;

    // The buttons come one after the other.
    void appear();
    bool offers(const std::vector<RingEntry>& entries) const;
    // The places of the buttons on the screen once they have appeared, measured from the ring's position.
    std::vector<Rect> buttons() const;
    // Whether a touch there is for one of them.
    bool covers(Vec2 world) const;

private:
    Node& addButton(std::size_t index);
    void showBuildName();
    void suitMap();
    Vec2 placeOf(std::size_t index) const;

    Game& game_;
    std::string kind_;
    float nameHeight_; // on the map
    std::vector<RingEntry> entries_;
    Node& name_;
    bool stays_ = false; // the button that was used last keeps the ring
};

}
