#pragma once

#include "ui/widgets/progress_bar.h"
#include "walking/view/map_object.h"
#include "walking/view/walking_map.h"
#include "world_boss/rules/messages.h"

// What stands on the giants' map, and the same map in small.

namespace vq
{

// The giant, or one of his beasts, with his health above him. A tap strikes him.
class BossThing final : public MapObject
{
public:
    static constexpr const char* EVENT_ON_CLICK = "event_on_click_world_boss";
    BossThing(Game& its, const BossOnMap& told);

    const bool isGiant;
    int health() const { return told_.BossHp; }
    int fullHealth() const { return told_.BossHpMax; }
    int level() const { return told_.BossLv; }

    // When it comes down to 0, he falls and fades away.
    void setHealth(int health);
    // While his beasts live nobody reaches him.
    void shield(bool on);
    // Somebody strikes him for so much.
    void showHit(const std::string& who, int harm);

private:
    void stand();
    float height();

    BossOnMap told_;
    QEProgressBar* bar_ = nullptr;
    Weak<Node> shield_;
};

// The map in small: all lords, the giant and his beasts. A tap on one of these sends the lord there.
class WorldBossMapView final : public Node
{
public:
    explicit WorldBossMapView(WalkingMap& map);

    // At a point of the map, in pixels.
    void initBoss(const std::string& kind, Vec2 at, bool isGiant);
    // Grey once it has fallen, or can't be struck yet.
    void updateBoss(const std::string& kind, bool grey);

private:
    Vec2 placeOf(Vec2 onMap) const;
    void showLords();

    WalkingMap& map_;
    std::vector<Node*> dots_;
    Node& own_;
    std::map<std::string, Node*> bosses_;
};

}
