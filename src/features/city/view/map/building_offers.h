#pragma once

#include "city/rules/job.h"

#include <functional>
#include <optional>

// What a building offers the player as things stand: the buttons of its ring, the bubble above it, its signs.

namespace vq
{

class Game;

struct RingEntry {
    std::string name; // of its button
    std::string picture;
    std::string text;
    std::function<void()> callback;
    bool blink = false;
    bool keepsRing = false; // otherwise the ring closes after a tap
};
// In their order, five at the most.
std::vector<RingEntry> ringOf(Game& game, int slot);

// What floats over a building and asks for a tap.
struct Offer {
    std::string name;
    std::string picture; // either this or the text
    std::string text;
    std::string back = "100x100";
    bool takesBuildingTap = true; // a tap on the building is one on the bubble
    bool swept = false;           // a finger only has to pass over it
    std::function<void()> callback;
};
std::optional<Offer> offerOf(Game& game, int slot);
// Seconds after which time alone may have changed the offer.
double offerLasts(Game& game, int slot);

// The level that the castle or the lord has to reach before a building can be used.
struct Lock {
    int castle = 0, lord = 0;
};
std::optional<Lock> lockOf(Game& game, int slot);
std::string whatOpens(const Lock& lock);
// Whether the building has nothing to do, but could be given work.
bool isIdle(Game& game, int slot);

// Whether builders could start on its next level, and whether the resources are there too.
enum class CanUpgrade { no, lacking, yes };
CanUpgrade buildingLvUp(Game& game, int slot);

}
