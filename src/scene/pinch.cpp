/*
 * Follows two fingers over successive touches and turns the change of their distance into whole
 * steps of a node's scale.
 */
#include "scene/pinch.h"

namespace vq
{

void Pinch::scaleNode(Node& node, const Touch& touch, float least, float most)
{
    constexpr float unitsAStep = 10, step = 1.02f;
    if (touch.fingers.size() < 2)
        return;
    const Vec2 a = touch.fingers[0].at, b = touch.fingers[1].at;
    if (!touch.moved()) {
        distance_ = distance(a, b);
        middle_ = node.fromWorld((a + b) * 0.5f);
    }
    const float steps = std::trunc((distance(a, b) - distance_) / unitsAStep);
    // Moves on even if the scale is refused below, so fingers that turn back take effect at once.
    distance_ += steps * unitsAStep;
    const float scale = node.scale().x * std::pow(step, steps);
    if (steps == 0 || scale < least || scale > most)
        return;
    const Vec2 before = node.toParent().apply(middle_);
    node.setScale(scale);
    node.pos(node.pos() + before - node.toParent().apply(middle_));
}

}
