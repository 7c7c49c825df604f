/*
 * Plays two things on the hub's map: robots who stroll about as if they were lords, and the
 * ceremony in which the lord draws the sword. Robots keeps a count and a cap; each robot decides
 * again and again where to go until he leaves, and a timed check fills the gaps. SwordCeremony is
 * a chain from the walk to the stone through stepUp and pull to finish, which gives back what the
 * earlier steps had locked or hidden.
 */
#include "hub/view/happenings.h"

#include "core/chance.h"
#include "overlay/model/ui_mgr.h"
#include "walking/model/camelot_mgr.h"

#include <random>
#include <sstream>

namespace vq
{

namespace
{

constexpr int checkTag = 1, shakeTag = 8888;
constexpr int mostRobots = 100;     // whatever the server says
constexpr Vec2 closeUp{1340, 1890}; // the camera's point for the ceremony

}

Robots::Robots(WalkingMap& map, Goals goals) : map_(map), goals_(std::move(goals))
{
    std::istringstream lines(map.game.device.packs.read("towns/robot_names_en.txt").value_or(""));
    for (std::string line; std::getline(lines, line);)
        names_.push_back(line.substr(0, line.find('\r')));
    // Without the file there is still one empty name, as createRobot rotates past the first and
    // reads the last.
    names_.resize(std::max<std::size_t>(names_.size(), 1));
    std::ranges::shuffle(names_, std::minstd_rand(anySeed()));
}

void Robots::updateRobot(int least, int most)
{
    // The first call finds no cap yet and puts up the least number at once. Later calls change the
    // cap alone; a lower one sends nobody away, but stops new ones from coming.
    if (!std::exchange(most_, std::min(most, mostRobots)))
        while (count_ < std::min(least, mostRobots))
            createRobot();
    checkRobotNum();
}

int Robots::anyGoal(int first, int besides) const
{
    std::vector<int> ids;
    for (const auto& [id, place] : goals_)
        if (id >= first && id != besides)
            ids.push_back(id);
    require(!ids.empty(), "a robot has nowhere to go");
    // Both ends can be drawn, hence the - 1.
    return ids[std::size_t(anyFrom(0, int(ids.size()) - 1))];
}

// A step further off than the player's lord stops, or they would hide whom he is looking for.
Cell Robots::beside(int goal) const
{
    const MapObject& place = *goals_.at(goal);
    const std::vector<Cell> free = map_.grid.freeAround(place.getGridPos(), 3, 5);
    return goal == portalGoal || free.empty() ? place.getAreaPos()
                                              : free[std::size_t(anyFrom(0, int(free.size()) - 1))];
}

void Robots::createRobot()
{
    std::ranges::rotate(names_, names_.begin() + 1); // so that no two who stroll here share one
    // The vip is 0 when the first throw is 0, and otherwise 1 to 3.
    ActorOptions options{.name = names_.back(), .vip = anyFrom(0, 1) * anyFrom(1, 3)};
    const int lot = anyFrom(1, 100);
    for (const auto& [id, look] : map_.game.device.tables.get<RobotLook>())
        if (lot > look.rate_min && lot <= look.rate_max) {
            options.look = {.c = look.c, .m = look.m, .w = look.w, .wp = look.wp};
            options.title = look.title;
        }
    // Starts past portalGoal, so nobody begins his stroll at the portal, though decide may send
    // him there.
    const int start = anyGoal(portalGoal + 1, 0);
    CamelotActor& robot = map_.addAvatar(beside(start), options);
    robot.name("robot");
    ++count_;
    decide(robot, start);
}

void Robots::decide(CamelotActor& robot, int here)
{
    // Three throws in four let him stay for another 1 to 5 seconds and then throw again.
    if (anyFrom(1, 4) < 4)
        return robot.performWithDelay([=, this, &robot] { decide(robot, here); }, anyFrom(1, 5));
    const int goal = anyGoal(portalGoal, here);
    const auto arrive = [=, this, &robot] {
        if (goal != portalGoal && goal != dungeonNpc)
            return decide(robot, goal);
        // At the portal and at dungeonNpc he leaves the map. The count has to drop before the
        // check, or his place would still seem taken.
        robot.removeSelf();
        --count_;
        checkRobotNum();
    };
    robot.mapRunPath2(map_.findPath(robot.getGridPos(), beside(goal)), {.done = arrive});
}

void Robots::checkRobotNum()
{
    // One check at a time: while one is waiting under the tag, further calls do nothing.
    if (count_ >= *most_ || running(checkTag))
        return;
    const auto fill = [this] {
        // With a cap of 20 and 14 robots, 1 to 6 come at once. The count is read again here, since
        // it may have changed during the delay.
        for (int more = count_ < *most_ ? anyFrom(1, *most_ - count_) : 0; more > 0; --more)
            createRobot();
        // Frees the tag first, or checkRobotNum would take this check for one still waiting and
        // plan no other.
        stop(checkTag);
        checkRobotNum();
    };
    performWithDelay(fill, anyFrom(2, 10), checkTag);
}

SwordCeremony::SwordCeremony(WalkingMap& map, CamelotLostSword& stone)
    : map_(map), stone_(stone), lord_(*map.getLordActor()), locked_(map.game.stage.lockTouch())
{
    stone_.showSword(true);
    map_.game.get<CommunicateUIMgr>().showTaskQuickGuide(false);
    map_.playerRunTo(stone_.getAreaPos(), {}, true);
    // The ceremony goes on from wherever his walk ends.
    onFrame([this, arrived = false](float) mutable {
        // The flag lets stepUp run once, though the lord stands in later frames as well.
        if (!arrived && (arrived = lord_.getState() == CamelotActor::STATE_STAND))
            stepUp();
    });
}

void SwordCeremony::stepUp()
{
    // Puts him on the exact spot, in case his walk ended short of it.
    lord_.mapMoveTo(stone_.getAreaPos());
    lord_.setDirection(DIR_WEST_SOUTH);
    map_.crowd.needShow = false;
    bare_ = map_.game.get<CommunicateUIMgr>().hide();
    map_.forceLookAt(closeUp, 1.5f, 0.5);
    performWithDelay([this] { pull(); }, 1.5);
}

void SwordCeremony::pull()
{
    Game& game = map_.game;
    Figure& figure = lord_.figure();
    AvatarLook unarmed = lord_.look();
    // Only the weapon is taken from this look; comeLoose puts the lord's full look back.
    unarmed.wp = 0;
    lord_.change(unarmed);
    figure.play("bow");
    const auto charge = [this, &game] {
        stone_.showCharge(true);
        game.device.music.playEffect("skill_gather");
    };
    const auto strain = [this, &game, &figure] {
        showShake(true);
        figure.loop("work").speed(1.7f);
        game.device.music.playEffect("skill_quake");
    };
    const auto comeLoose = [this, &game, &figure] {
        showShake(false);
        stone_.showSword(false);
        stone_.showCharge(false);
        stone_.showTakeEft();
        lord_.change(game.get<CamelotMgr>().getLordInfo());
        figure.speed(1).loop("cheer");
        game.device.music.playEffect("skill_holy");
    };
    // Counted from here, the charge comes at 0.5 seconds, the straining at 1.5, the sword at 4.5
    // and the end at 7.67.
    run(sequence(wait(0.5), call(charge), wait(1), call(strain), wait(3), call(comeLoose), wait(1.67),
                 call([&figure] { figure.loop("stand"); }), wait(1),
                 call([this] { map_.forceLookAt(closeUp, 1, 0.5); }), wait(0.5), call([this] { finish(); })));
}

void SwordCeremony::showShake(bool on)
{
    map_.stop(shakeTag);
    // A shake that is stopped halfway would leave the map up to 5 off its place.
    map_.pos(0, 0);
    if (on)
        map_.run(forever(sequence(moveBy(0.05, {-5, 0}), moveBy(0.05, {5, 0}))), shakeTag);
}

void SwordCeremony::finish()
{
    locked_.release();
    bare_.release();
    map_.crowd.needShow = true;
    map_.game.get<CommunicateUIMgr>().showTaskQuickGuide(true);
    removeSelf();
    // Raised last, so that listeners find the touch, the crowd and the guide already back.
    over.raise();
}

}
