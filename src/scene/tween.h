#pragma once

#include "scene/node.h"

// For writing new kinds of actions in two small functions.

namespace vq
{

// A change over time. `start` notes what it sets out from, `apply` gets the part of the way, from 0 to 1.
template <class Start, class Apply>
class Tween final : public Action
{
public:
    Tween(double seconds, Start start, Apply apply)
        : Action(seconds), start_(std::move(start)), apply_(std::move(apply))
    {
    }
    void begin(Node& node) override { from_ = start_(node); }
    void at(Node& node, double seconds) override
    {
        apply_(node, from_, duration() > 0 ? static_cast<float>(seconds / duration()) : 1.0f);
    }

private:
    Start start_;
    Apply apply_;
    std::invoke_result_t<Start, Node&> from_{};
};

template <class Start, class Apply>
ActionPtr tween(double seconds, Start start, Apply apply)
{
    return std::make_unique<Tween<Start, Apply>>(seconds, std::move(start), std::move(apply));
}

// For changes by an amount: the part of the way that was done before, so that several may run at once.
inline float nothingDone(Node&)
{
    return 0;
}

}
