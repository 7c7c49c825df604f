#pragma once

#include "city/rules/town.h"
#include "city/view/map/building_look.h"
#include "city/view/map/building_offers.h"

namespace vq
{

// A building on the map with all that shows how it is: its level, a lock, scaffolds or drilling soldiers, the bar of
// its job and the bubble that asks for a tap. Its position is the middle of its plot.
class BuildingBase : public BuildingBody
{
public:
    // Bars and bubbles stand on `signLayer`, above all buildings.
    BuildingBase(Game& game, int slot, std::string kind, Node& signLayer);

    const int build_idu;
    const std::string build_id;

    // Shows it as the city's data has it now.
    void refresh();
    // What stands above all buildings, at the same position.
    Node& getUILayer() { return *signs_; }

    // Presses the bubble: for a tap on the building, or for a finger that passes over the bubble. False when the
    // bubble's offer doesn't allow that.
    bool pressForBuilding();
    bool sweep(Vec2 world);
    void enableBubble(bool enabled);

    void blink(bool chosen);
    void playingUpgradeAnimation();
    void burn(bool burning);
    void showLightning(bool shown);

    // The level at which the player has last seen each building, by its slot: one that has risen since does so before
    // his eyes when he comes back. Call these when buildings move or are pulled down.
    static void registerMemory(Features& features);
    static void changePlaces(Game& game, int one, int other);
    static void forget(Game& game, int slot);

protected:
    void onCleanup() override;

private:
    // A part of the look that is made anew only when what it stands for has changed.
    struct Piece {
        Weak<Node> node;
        std::string shows;
    };
    // The empty node for what is to be shown now. Null when that stands there already, or is nothing.
    Node* renew(Piece& piece, Node& parent, std::string shows);

    std::size_t ageOf(int level) const;
    void whenSeen(double delay, std::function<void()> step);
    void rise();
    void grow(std::size_t age);
    void showPlate(bool hasLevels, int level);
    void showJob(const std::optional<Job>& job, std::int64_t now);
    void showBar(Node& holder, const Job& job);
    void showScaffold(Node& holder);
    void showDrill(Node& holder, const Job& job, bool over);
    void showBubble();
    void press();

    Game& game_;
    Weak<Node> signs_;
    Piece plate_, lock_, idle_, activity_, bar_, bubble_, fire_, lightning_;
    std::optional<Offer> offer_;
    bool bubbleEnabled_ = true;
};

// Whether a kind has levels. One without them always looks the same.
bool hasLevels(const Town& town, const std::string& kind);

// The pictures of the player's buildings as they are now, which his town's scene is loaded with.
std::vector<std::string> looksOfTown(Game& game, const ViewArgs& = {});

// A bubble with a picture, which stands on its tip and wobbles now and then.
Sprite& addBubble(Node& parent, std::string_view back, std::string_view picture);

}
