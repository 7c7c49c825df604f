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
    // A window has opened that isn't its own: whoever comes back has had other things in mind.
    bool isForsaken() const;

    // The buttons are as large on the screen however near the map is, which has this scale.
    void suitMap(float scale);
    // The buttons come one after the other.
    void appear();
    bool offers(const std::vector<RingEntry>& entries) const;
    // What it takes of the screen once it has opened.
    Rect place() const;

private:
    Node& addButton(std::size_t index);
    void showBuildName();
    Vec2 placeOf(std::size_t index) const;

    Game& game_;
    std::string kind_;
    float nameHeight_;
    float enlarged_ = 1;
    std::vector<RingEntry> entries_;
    bool stays_ = false; // for the button that was used last
};

}
