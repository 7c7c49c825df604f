/*
 * Turns a column of children about one number, turned_, the fractional index of the child in the
 * middle. A moving finger changes it through arrange(); once the finger lifts, turnTo() eases it
 * to a whole index, and arrange() places the children anew at each step of the way.
 */
#include "city/view/map/wheel.h"

#include "scene/tween.h"

namespace vq
{

namespace
{

constexpr float wheelSpacing = 120, radius = 500, overshoot = 20;
constexpr float grip = 1.0f / 3; // so much of the finger's way
constexpr float tapReach = 10;
constexpr int turnTag = 1;

}

Wheel::Wheel(const Options&)
{
    onTouch([this](Touch& touch) { return touched(touch); });
}

bool Wheel::touched(const Touch& touch)
{
    const float dragged = touch.at().y - touch.finger.start.y;
    if (touch.moved()) {
        stop(turnTag);
        // A third of the finger's way, in spacings: 36 upwards makes 12, so turned_ falls by 0.1
        // and the things rise.
        arrange(turned_ - (touch.at().y - touch.finger.before.y) * grip / wheelSpacing);
    } else if (touch.ended() && std::abs(dragged) > tapReach) {
        // Goes on to the next whole index in the direction of the drag: let go at 1.1 after a pull
        // downwards it turns to 2, at 0.9 after one upwards to 0.
        turnTo(static_cast<int>(dragged < 0 ? std::floor(turned_) + 1 : std::ceil(turned_) - 1), true);
    } else if (!touch.began()) {
        const auto under =
            std::ranges::find_if(children(), [&](const auto& each) { return each->containsWorld(touch.at()); });
        const bool tapped = touch.ended() && under != children().end();
        turnTo(tapped ? static_cast<int>(under - children().begin()) : static_cast<int>(std::round(turned_)), true);
    }
    return !touch.byWheel();
}

void Wheel::turnTo(int index, bool softly)
{
    if (children().empty())
        return;
    index = std::clamp(index, 0, static_cast<int>(children().size()) - 1);
    const auto goal = static_cast<float>(index);
    const auto to = [this](float end) {
        return tween(
            0.1, [this](Node&) { return turned_; },
            [this, end](Node&, float from, float part) { arrange(std::lerp(from, end, part)); });
    };
    stop(turnTag);
    // Shoots past by a sixth of a spacing, from 1 to about 2.17, and then settles on 2.
    if (softly && goal != turned_)
        run(sequence(to(goal + std::copysign(overshoot / wheelSpacing, goal - turned_)), to(goal)), turnTag);
    else
        arrange(goal);
    chosen.raise(index);
}

void Wheel::arrange(float turned)
{
    turned_ = turned;
    const Vec2 middle = size().vec() * 0.5f;
    for (float index = 0; const auto& thing : children()) {
        const float above = (index++ - turned) * wheelSpacing;
        // Further off than the radius the root would be of a negative number, so it is held at 0.
        const float back = radius - std::sqrt(std::max(0.0f, radius * radius - above * above));
        const float near = std::max(0.0f, 1 - std::abs(above) / middle.y);
        thing->pos(middle.x - back, middle.y + above).opacity(255 * near).setScale(0.75f + 0.25f * near);
    }
}

}
