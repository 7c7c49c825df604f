#include "scene/pinch.h"

namespace vq
{

namespace
{

constexpr float unitsAStep = 10;

struct Pinch {
    float distance = 0; // up to where the fingers have been followed
    Vec2 middle;        // the point of the node that stays where it is
};

}

void scaleNode(Node& node, PinchHandler handler, float least, float most, float step)
{
    node.onTouch([&node, handler = std::move(handler), least, most, step, pinch = Pinch()](Touch& touch) mutable {
        if (touch.began())
            pinch = {};
        if (handler)
            handler(touch, pinch.distance);
        if (touch.fingers.size() < 2)
            return true;
        const Vec2 a = touch.fingers[0].at, b = touch.fingers[1].at;
        if (touch.began())
            pinch = {distance(a, b), node.fromWorld((a + b) * 0.5f)};
        const float steps = std::trunc((distance(a, b) - pinch.distance) / unitsAStep);
        pinch.distance += steps * unitsAStep;
        const float scale = node.scale().x * std::pow(1 + step, steps);
        if (steps == 0 || scale < least || scale > most)
            return true;
        const Vec2 before = node.toParent().apply(pinch.middle);
        node.setScale(scale);
        node.pos(node.pos() + before - node.toParent().apply(pinch.middle));
        return true;
    });
}

void applyMultiTouchScale(Node& node, std::function<void(Touch&)> onSingle, float least, float most)
{
    scaleNode(
        node,
        [onSingle = std::move(onSingle)](Touch& touch, float) {
            if (touch.fingers.size() < 2)
                onSingle(touch);
        },
        least, most);
}

}
