#pragma once

#include "island/view/map/fog.h"
#include "island/view/map/point_menu.h"
#include "island/view/map/point_node.h"
#include "ui/maps/pan_map.h"

namespace vq
{

class ResIslandMgr;

// The islands for one visit: the land, who stands on it, the fog that hides the rest, and what a tap there does. It
// shows what the manager has, whenever that changes.
class ResIslandMap : public PanMap
{
public:
    static constexpr float MIN_SCALE = 1, MAX_SCALE = 2, DEF_SCALE = MAX_SCALE;

    explicit ResIslandMap(Game& its);
    // That of the scene in which the player is; null elsewhere.
    static ResIslandMap* current(Game& game);

    Game& game;

    // Null for a point under its fog.
    ResBuildBase* getBuildInfoById(const std::string& id) const;
    const ResBuildBase& castle() const { return *castle_; }

    // ---- Showing the way

    struct Pointing {
        bool finger = true;
        bool selected = false; // a ring around it
    };
    void lookAtByResId(const std::string& id, Pointing pointing, std::function<void()> then = {});
    void removeSelected();

    // ---- Marches (marches.cpp)

    // The army goes from the castle to the point. Nothing can be touched meanwhile.
    void addMarchAction(const std::string& id, std::function<void()> arrived);
    // From anywhere, at the pace of a raid. The army stays where it arrives until the next one sets out, or
    // `removeMarch`.
    void addMarchActionByPos(Vec2 from, Vec2 to, std::function<void()> arrived);
    void removeMarch();
    // Arrows from the castle to a point that is to be raided, green while the raid is under way.
    enum class Route { none, planned, underWay };
    void showRoute(const std::string& id, Route route);
    void removeRoutes();
    // Swords cross over the point.
    void addAutoFencingAction(const std::string& id, std::function<void()> then);

private:
    enum Depth { routeDepth = 0, fogDepth = 3000, plateDepth, menuDepth, fingerDepth };

    void refresh();
    void lift(const std::string& fog);
    void restUnseen();

    void touchedAt(const Touch& touch);
    void tappedAt(Vec2 point);
    void tapPoint(ResBuildBase& point, Vec2 at);
    void tapFog(const std::string& id);
    void select(const std::string& id);
    void selectFog(const std::string& id);
    void openMenu(ResBuildBase& point);
    void closeMenu();
    void choose(const std::string& id, ResBuildMenu::Choice choice);
    void showHarvest(const Items& reward);
    void lead(const std::string& id);
    void showYield(const ResBuildBase& point, Vec2 finger);
    ResBuildBase* pointUnder(Vec2 point) const;
    std::string fogUnder(Vec2 point) const;

    ResIslandMgr& islands_;
    const IslandLand land_;
    Node& plates_;
    ResBuildBase* castle_;
    std::map<std::string, ResBuildBase*> points_;
    std::map<std::string, Fog*> fogs_;
    Weak<ResBuildMenu> menu_;
    Weak<Node> finger_, ring_, yield_, march_;
    std::map<std::string, Weak<Node>> routes_;
    std::string selected_, selectedFog_;
    Rect seen_;
};

}
