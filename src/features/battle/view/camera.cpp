/*
 * Moves the view over the battle map, in points that are PanMap's less the strip of land at its
 * side. A timed move goes to one point, following draws the view softly after a part of the field,
 * and a shake moves only the content node. Following gives way to fingers and timed moves, and
 * takes up again from rest.
 */
#include "battle/view/camera.h"

#include "battle/view/field_space.h"
#include "scene/tween.h"

namespace vq
{

namespace
{
constexpr float usualScale = 0.86f, nearest = 1.2f;
constexpr Vec2 opening{520, 330}; // the player's army

// Draws a value to its goal as a soft spring does, which overshoots nothing.
template <class T>
T drawn(T now, T goal, T& speed, float seconds)
{
    constexpr float pull = 1.3f;
    // The pull grows with the distance and the brake with the speed, balanced so that it just
    // doesn't swing. From rest and 100 away, 0.1 seconds give a speed of 16.9 and a step of 1.69.
    speed = speed + ((goal - now) * pull - speed * 2) * (pull * std::min(seconds, 0.1f));
    return now + speed * seconds;
}
}

BattleCamera::BattleCamera()
    : PanMap(
          {.size = {FieldSpace::mapSize.width + 2 * home.x, FieldSpace::mapSize.height}, .least = 0.6f, .most = 1.3f}),
      content_(add<Node>())
{
    content_.pos(home);
    constexpr float afterTouch = 6;
    touched.bind(*this, [this](const Touch& touch) {
        // A mere tap doesn't count as moving the map.
        if (distance(touch.at(), touch.finger.start) > tapReach)
            inHand_ = afterTouch;
    });
}

void BattleCamera::onEnter()
{
    lookAt(opening, {.scale = usualScale});
}

void BattleCamera::lookAt(Vec2 point, Move move)
{
    // Half of what will be seen at the move's final scale, where 0 stands for the present one. The
    // point keeps that far from both edges. When more than the whole map is seen, both limits meet
    // in its middle.
    const float seen = parent()->size().width / (move.scale > 0 ? move.scale : scale().x);
    const float half = std::min(seen, FieldSpace::mapSize.width) / 2;
    point.x = std::clamp(point.x, half, FieldSpace::mapSize.width - half);
    PanMap::lookAt(point + home, std::move(move));
}

void BattleCamera::moveScreen(Vec2 point, float speed, Hold meanwhile)
{
    if (stays)
        return;
    // A shake may be cut off in mid-jolt, so the content has to be put back by hand.
    content_.stopAll();
    content_.pos(home);
    // From now on follow glides from here instead of jumping.
    looked_ = true;
    // Members are set in this order, so the hold is still there to be asked when scale and
    // locksTouch are worked out; it is moved away last.
    lookAt(point, {.seconds = distance(getLookAt(), point) / std::max(speed, 1.0f),
                   .scale = meanwhile ? std::max(scale().x, usualScale) : 0, // the guide shows things from near
                   .locksTouch = bool(meanwhile),
                   .meanwhile = std::move(meanwhile)});
}

void BattleCamera::follow(const Rect& part, float seconds)
{
    inHand_ -= seconds;
    if (stays || inHand_ > 0 || moving()) {
        drift_ = {}, zoom_ = 0;
        return;
    }
    const Size window = parent()->size();
    const float fits =
        std::clamp(std::min(window.width / part.width, window.height / part.height), smallestScale(), nearest);
    if (!std::exchange(looked_, true))
        return lookAt(part.centre(), {.scale = fits});
    // The speed below is divided by the seconds.
    if (seconds <= 0)
        return;
    const Vec2 before = getLookAt();
    const float zoomed = drawn(scale().x, fits, zoom_, seconds);
    lookAt(drawn(before, part.centre(), drift_, seconds), {.scale = zoomed});
    drift_ = (getLookAt() - before) * (1 / seconds); // none past the map's edges
}

// The land goes on a little beyond the map's edges, so a shake shows no gap.
void BattleCamera::shakeScreen()
{
    constexpr float jolts = 10;
    if (moving() || content_.running())
        return;
    content_.run(tween(0.3, nothingDone, [force = chance_.between(5, 11)](Node& node, float, float part) {
        // With a force of 10 it starts at -10 on both axes, is at +5 half-way, and ends exactly at
        // home.
        node.pos(home + Vec2{1, 1} * (force * (1 - part) * (static_cast<int>(part * jolts) % 2 ? 1 : -1)));
    }));
}

}
