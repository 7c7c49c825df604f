#include "battle/view/camera.h"

#include "battle/view/field_space.h"
#include "scene/tween.h"

namespace vq
{

namespace
{
constexpr float usualScale = 0.86f;
constexpr Vec2 opening{520, 330}; // the player's army
}

BattleCamera::BattleCamera() : PanMap({.size = FieldSpace::mapSize, .least = 0.6f, .most = 1.3f}), content_(add<Node>())
{
    touched.bind(*this, [this](const Touch& touch) { inHand_ |= distance(touch.at(), touch.finger.start) > tapReach; });
}

void BattleCamera::onEnter()
{
    lookAt(opening, {.scale = usualScale});
}

void BattleCamera::moveScreen(Vec2 point, float speed, Hold meanwhile)
{
    if (stays)
        return;
    content_.stopAll();
    content_.pos(0, 0);
    drift_ = 0;
    lookAt(point, {.seconds = distance(getLookAt(), point) / std::max(speed, 1.0f),
                   .locksTouch = bool(meanwhile),
                   .meanwhile = std::move(meanwhile)});
}

void BattleCamera::follow(Vec2 point, float seconds)
{
    constexpr float fastest = 130, gain = 90, slack = 24;
    if (stays || inHand_ || moving())
        return;
    const Vec2 way = point - getLookAt();
    drift_ = std::min({drift_ + gain * seconds, fastest, std::max(way.length() - slack, 0.0f)});
    if (drift_ > 0)
        lookAt(getLookAt() + way * (drift_ * seconds / way.length()));
}

// The land goes on a little beyond the map's edges, so a shake shows no gap.
void BattleCamera::shakeScreen()
{
    constexpr float jolts = 10;
    if (moving() || content_.running())
        return;
    content_.run(tween(0.3, nothingDone, [force = chance_.between(5, 11)](Node& node, float, float part) {
        node.pos(Vec2{1, 1} * (force * (1 - part) * (static_cast<int>(part * jolts) % 2 ? 1 : -1)));
    }));
}

}
