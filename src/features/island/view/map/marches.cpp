/*
 * Shows armies, routes and crossed swords on the map. An army is one node with four figures that
 * is moved as a whole; march_ holds a single one, so both kinds of march remove the former first.
 * Routes are kept by point id and replaced one by one. The callbacks sit inside the action
 * sequences, after the movement they wait for.
 */
#include "island/view/map/island_map.h"
#include "lord/model/lord_mgr.h"
#include "scene/figure.h"

namespace vq
{

namespace
{

constexpr double marchSeconds = 4;
constexpr float raidSpeed = 70; // map units a second
constexpr float armyScale = 0.34f;
constexpr int marchingFront = 10000;

// The lord, and soldiers behind him.
Node& addArmy(Node& map, Vec2 from, Vec2 way)
{
    Node& army = map.add<Node>().pos(from).z(marchingFront).name("MarchActionNode");
    // The direction with length 1. The max keeps a march of no length from dividing by zero.
    const Vec2 along = way * (1 / std::max(1.0f, way.length()));
    int behind = 0;
    for (const char* model : {"MH5", "MS1", "MS3", "MS1"}) {
        Figure& one = army.add<Figure>(model, "blue");
        const float side = behind == 0 ? 0 : behind % 2 ? 7.0f : -7.0f;
        one.faceAlong(way).loop("run").skip(behind * 0.13).setScale(armyScale);
        // Each figure follows 11 units behind the last, the soldiers 7 to either side by turns.
        // Marching to the right they stand at (0, 0), (-11, 7), (-22, -7) and (-33, 7). Who stands
        // lower is drawn in front.
        one.pos(along * (-11.0f * float(behind)) + Vec2{-along.y, along.x} * side).z(int(-one.pos().y));
        ++behind;
    }
    return army;
}

}

void ResIslandMap::addMarchAction(const std::string& id, std::function<void()> arrived)
{
    const ResBuildBase* point = getBuildInfoById(id);
    // Without a node there is no way to show, but the caller still gets its answer, at once.
    // `arrived` must be callable here.
    if (!point)
        return arrived();
    removeMarch();
    select("");
    const Vec2 from = castle_->pos(), to = point->pos();
    const Vec2 middle = (from + to) * 0.5f;
    lookAt(middle, {.seconds = 0.5, .locksTouch = true});
    march_ = &addArmy(*this, from, to - from);
    // `still` keeps touches locked until `arrived` has asked for the battle: who left the map before would have none.
    march_->run(sequence(moveTo(marchSeconds, to),
                         call([arrived = std::move(arrived), still = game.stage.lockTouch()] { arrived(); }),
                         removal()));
}

void ResIslandMap::addMarchActionByPos(Vec2 from, Vec2 to, std::function<void()> arrived)
{
    removeMarch();
    march_ = &addArmy(*this, from, to - from);
    // 350 units take 5 seconds. There is no removal at the end, so the army stays.
    march_->run(sequence(moveTo(distance(from, to) / raidSpeed, to), call(arrived ? std::move(arrived) : [] {})));
}

void ResIslandMap::removeMarch()
{
    if (march_)
        march_->removeNow();
}

void ResIslandMap::showRoute(const std::string& id, Route route)
{
    constexpr float pitch = 15, arrival = 10;
    // The old arrows go in any case, so Route::none is the way to clear a single route.
    if (Weak<Node>& before = routes_[id])
        before->removeNow();
    const ResBuildBase* point = getBuildInfoById(id);
    if (route == Route::none || !point)
        return;
    // A step is 15 units, or the whole way if that is shorter.
    const Vec2 from = castle_->pos(), way = point->pos() - from, step = way * (pitch / std::max(pitch, way.length()));
    Node& arrows = add<Node>().z(routeDepth);
    // Ends less than 10 units before the point. A way of 95 gets six arrows, at 0 to 75; the next,
    // at 90, would be too near.
    for (Vec2 at = from; distance(at, point->pos()) >= arrival && distance(from, at) < way.length(); at = at + step)
        arrows.add<Sprite>(route == Route::underWay ? "green_arrow" : "pink_arrow")
            .anchor(0, 0.5f)
            .pos(at)
            .rotation(-std::atan2(way.y, way.x) * 57.29578f)
            .setScale(pieceScale);
    routes_[id] = &arrows;
}

void ResIslandMap::removeRoutes()
{
    // The map is emptied first, and the loop runs over what was taken out of it.
    for (auto& [id, route] : std::exchange(routes_, {}))
        if (route)
            route->removeNow();
}

void ResIslandMap::addAutoFencingAction(const std::string& id, std::function<void()> then)
{
    ResBuildBase* point = getBuildInfoById(id);
    if (!point)
        return then ? then() : void();
    Node& swords = point->add<Node>().pos(0, 36).z(100).name("autoFencing");
    for (const float side : {1.0f, -1.0f}) {
        // The second sword is the mirror image of the first: `side` turns both its width and its
        // angles.
        Node& sword = swords.add<Sprite>("island_sword").setScale(side * pieceScale, pieceScale);
        sword.rotation(-40 * side).run(repeat(3, sequence(rotateTo(0.16, 24 * side), rotateTo(0.2, -40 * side))));
    }
    // Three strokes of 0.16 + 0.2 seconds make 1.08; this wait must follow if the strokes change.
    swords.run(sequence(wait(3 * 0.36), call(then ? std::move(then) : [] {}), removal()));
}

}
