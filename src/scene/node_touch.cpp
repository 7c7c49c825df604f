/*
 * Turns touches into clicks and long presses and stores handlers and touch settings in the node's
 * extras. onClick(), onLongClick() and stopTouches() build on onTouch(): each adds one more
 * handler. The handlers of a click and a long press keep state between touch events, and a long
 * press also runs a repeating action under pressTag.
 */
#include "scene/node.h"

#include "scene/stage.h"

// What a node does with fingers and keys.

namespace vq
{

namespace
{

constexpr float clickTolerance = 20;
constexpr float pressTolerance = 10;
constexpr double pressInterval = 0.5;
constexpr int pressTag = 999;

}

void Node::onTouch(TouchHandler handler)
{
    extras().touch.push_back(std::make_shared<TouchHandler>(std::move(handler)));
}

Node& Node::stopTouches()
{
    onTouch([](Touch&) { return true; });
    return *this;
}

void Node::onTouchFirst(TouchHandler handler)
{
    extras().touchFirst.push_back(std::make_shared<TouchHandler>(std::move(handler)));
}

void Node::onClick(std::function<void(const Touch&)> step)
{
    // `armed` lives in the stored handler from one event to the next. A finger that strays over 20
    // from its start disarms it, and coming back doesn't arm it again.
    onTouch([step = std::move(step), armed = false](Touch& touch) mutable {
        if (touch.began())
            armed = true;
        else if (touch.cancelled() || distance(touch.at(), touch.finger.start) > clickTolerance)
            armed = false;
        if (touch.ended() && std::exchange(armed, false))
            step(touch);
        return true;
    });
}

void Node::onLongClick(std::function<void()> step, std::function<void(int)> end)
{
    struct Press {
        bool held = false;
        int steps = 0;
    };
    auto press = std::make_shared<Press>();
    // Held for about 1.2 seconds, `step` runs at 0.5 and 1.0 and `end` gets 2. Let go before 0.5,
    // it runs once from here and `end` gets 1. A finger that strays over 10 stops the steps, and
    // `end` isn't called.
    onTouch([this, press, step = std::move(step), end = std::move(end)](Touch& touch) {
        auto letGo = [&] {
            press->held = false;
            stop(pressTag);
        };
        if (touch.began()) {
            *press = {true, 0};
            schedule(
                [press, step] {
                    ++press->steps;
                    step();
                },
                pressInterval, 0, pressTag);
        } else if (touch.cancelled() || distance(touch.at(), touch.finger.start) > pressTolerance) {
            letGo();
        } else if (touch.ended() && press->held) {
            letGo();
            if (press->steps == 0) {
                press->steps = 1;
                step();
            }
            if (end)
                end(press->steps);
        }
        return true;
    });
}

Node& Node::enableTouch(bool enabled)
{
    touchEnabled_ = enabled;
    if (!enabled && stage_)
        stage_->touches_.forget(*this);
    return *this;
}

Node& Node::swallowTouch(bool swallows)
{
    extras().swallows = swallows;
    return *this;
}

Node& Node::touchMargin(float units)
{
    extras().touchMargin = units;
    return *this;
}

void Node::onKey(std::function<bool(const std::string&)> handler)
{
    extras().key = std::move(handler);
}

}
