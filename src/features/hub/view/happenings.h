#pragma once

#include "hub/view/things.h"
#include "walking/view/walking_map.h"

namespace vq
{

// Lords whom nobody plays. They stroll from one of the town's people to the next, and leave through the dungeon's
// portal or into the towers.
class Robots final : public Node
{
public:
    // The places to go to, by the people's ids.
    static constexpr int portalGoal = 10000;
    using Goals = std::map<int, const MapObject*>;
    Robots(WalkingMap& map, Goals goals);

    // At the first call `least` robots come at once. From then on others come little by little until there are `most`.
    void updateRobot(int least, int most);
    int count() const { return count_; }

private:
    int anyGoal(int first, int besides) const;
    Cell beside(int goal) const;
    void createRobot();
    void decide(CamelotActor& robot, int here);
    void checkRobotNum();

    WalkingMap& map_;
    Goals goals_;
    std::vector<std::string> names_;
    std::optional<int> most_;
    int count_ = 0;
};

// The lord walks to the stone and draws the sword. No touch counts for as long as this node lives, and it leaves by
// itself.
class SwordCeremony final : public Node
{
public:
    SwordCeremony(WalkingMap& map, CamelotLostSword& stone);

    Signal<> over;

private:
    void stepUp();
    void pull();
    void showShake(bool on);
    void finish();

    WalkingMap& map_;
    CamelotLostSword& stone_;
    CamelotActor& lord_;
    Hold locked_, bare_;
};

}
