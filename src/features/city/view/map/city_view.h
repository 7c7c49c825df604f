#pragma once

#include "city/rules/job.h"
#include "city/view/map/building_node.h"
#include "ui/maps/pan_map.h"

namespace vq
{

class BuildControlView;
class CityMgr;
class SoldierFormation;
struct SlotRow;

// One of the places where a building can stand. Its position is its middle.
class Plot : public Node
{
public:
    Plot(int its, const SlotRow& row);

    const int slot;
    const SlotRow& row;
    const Vec2 corner; // the front one: the slot's point
    Node& spot;        // where the guide points: at the plot, and up to the roof of what stands on it

    enum class State { free, locked, taken };
    void show(State state);
    // While a building is moved: "tileLine3" where it may go, "tileLine2" where it stands, nothing elsewhere.
    void outline(std::string_view picture);

private:
    std::optional<State> state_;
    Node& ground_;
    Weak<Node> outline_;
};

// The city's map for one visit: the valley, the plots and what stands on them, and what a tap there does.
class CityView : public PanMap
{
public:
    static constexpr float DEF_SCALE = 212.0f / 274, MIN_SCALE = 164.0f / 274, MAX_SCALE = 410.0f / 274;

    explicit CityView(Game& its);
    // That of the scene in which the player is; null outside the city.
    static CityView* current(Game& game);

    Game& game;

    BuildingBase* getBuilding(int slot) const;
    // The foremost at a point of the map.
    BuildingBase* buildingUnder(Vec2 point) const;
    Plot* getPedestal(int slot) const;
    // The middle of a slot's building, or else of its plot.
    Vec2 middleOf(int slot) const;
    SoldierFormation& army() { return *army_; }
    // For the story, in which nothing is locked yet.
    void removeUnlockGrass();

    void select(int slot);
    void unselectAllBuildings();

    // ---- Moving a building: first the player picks one, then its new plot.

    void moveSelectBuilding();
    void endMove();
    bool isMoving() const { return picking_ || moved_ != 0; }

    // ---- Showing the way (city_ways.cpp)

    // Nothing can be touched meanwhile.
    void lookAtBuilding(int slot, std::function<void()> then = {}, double seconds = 0.5, float scale = 0);
    // A slot at the left of the screen, large, beside a panel. undoLookAt leads back. Badges, bars and bubbles are out
    // of the way until the hold ends.
    [[nodiscard]] Hold showBeside(int slot);
    // A free slot for a kind of building, those that suit it first; 0 without any.
    int getBuildingBuildArea(const std::string& kind) const;
    // Goes to the slot, or to the best building of the kind, or to a free slot for it. There it points with an arrow,
    // or else opens the wheel or the ring.
    void openBuildSelectView(const std::string& kind, int slot, bool arrowOnly);
    void setQuickArrow(int slot);
    void removeFingerAnimation();

private:
    enum Depth { plotDepth = -2, signDepth = 1000, ringDepth, arrowDepth };

    void listen();
    void refresh();
    void refreshRing();
    void refreshOutlines();
    void openRing(bool withCamera);
    void openWheel(int slot);
    void showCollected(const Job& job);
    void playFireEffect();

    void touchedAt(const Touch& touch);
    void tappedAt(Vec2 point);
    void tapBuilding(BuildingBase& building);
    void tapPlot(const Plot& plot);
    void tapGround(Vec2 point);
    void tapWhileMoving(int slot);
    void changePlaces(int one, int other);
    const Plot* plotUnder(Vec2 point) const;

    CityMgr& city_;
    Node& signs_;
    Holds calm_{[this](bool held) { signs_.visible(!held); }};
    SoldierFormation* army_;
    std::map<int, Plot*> plots_;
    std::map<int, BuildingBase*> buildings_;
    Weak<BuildControlView> ring_;
    Weak<Node> arrow_, fire_;
    int selected_ = 0;
    bool picking_ = false;
    int moved_ = 0;
    bool swept_ = false; // this touch has harvested, so it is no tap
    bool locksShown_ = true;
    std::string nextOpenBuildId_; // what the next wheel begins with
};

}
