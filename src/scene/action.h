#pragma once

#include "scene/geometry.h"

#include <functional>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

// Steps in time that run on a node, as long as it is on stage:
//
//     node.run(sequence(ease(Ease::backOut, scaleTo(0.2, 1)), wait(2), fadeOut(0.3), removal()));
//
// An action belongs to the node it runs on and is used once; write a function to make the same one again.

namespace vq
{

class Node;

class Action
{
public:
    explicit Action(double seconds) : duration_(seconds) {}
    virtual ~Action() = default;

    // Infinite for one that never ends by itself.
    double duration() const { return duration_; }

    // The start, where the action notes what it sets out from. It may come again, when the action is repeated.
    virtual void begin(Node& node) = 0;
    // The state after so many seconds, never less than before nor more than the duration, which always comes last.
    virtual void at(Node& node, double seconds) = 0;

private:
    double duration_;
};

using ActionPtr = std::unique_ptr<Action>;

ActionPtr moveTo(double seconds, Vec2 to);
ActionPtr moveBy(double seconds, Vec2 by);
ActionPtr scaleTo(double seconds, float to);
ActionPtr scaleTo(double seconds, float toX, float toY);
ActionPtr rotateTo(double seconds, float to);
ActionPtr rotateBy(double seconds, float by);
ActionPtr fadeTo(double seconds, float opacity);
ActionPtr fadeIn(double seconds);
ActionPtr fadeOut(double seconds);
ActionPtr tintTo(double seconds, Color to);
ActionPtr blink(double seconds, int times);
ActionPtr jumpBy(double seconds, Vec2 by, float height, int times = 1);
// A cubic Bezier from where the node stands.
ActionPtr bezierTo(double seconds, Vec2 control1, Vec2 control2, Vec2 to);

ActionPtr wait(double seconds);
ActionPtr call(std::function<void()> step);
ActionPtr show();
ActionPtr hide();
// Takes the node off the stage for good.
ActionPtr removal();

ActionPtr sequence(std::vector<ActionPtr> steps);
ActionPtr together(std::vector<ActionPtr> steps);
ActionPtr repeat(int times, ActionPtr step);
ActionPtr forever(ActionPtr step);

template <class... More>
std::vector<ActionPtr> actionList(ActionPtr first, More... more)
{
    std::vector<ActionPtr> list;
    list.reserve(1 + sizeof...(more));
    list.push_back(std::move(first));
    (list.push_back(std::move(more)), ...);
    return list;
}
template <class... More>
ActionPtr sequence(ActionPtr first, More... more)
{
    return sequence(actionList(std::move(first), std::move(more)...));
}
template <class... More>
ActionPtr together(ActionPtr first, More... more)
{
    return together(actionList(std::move(first), std::move(more)...));
}

enum class Ease {
    sineIn,
    sineOut,
    sineInOut,
    backIn,
    backOut,
    backInOut,
    exponentialIn,
    exponentialOut,
    exponentialInOut,
    powerIn,
    powerOut,
    powerInOut,
};

// The part of the way done after a part of the time; `power` is the exponent of the power kinds.
float eased(Ease kind, float time, float power = 2);
ActionPtr ease(Ease kind, ActionPtr step, float power = 2);

}
