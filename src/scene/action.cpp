/*
 * Builds what can happen to a node over time. Most leaf actions are tweens: one function notes a
 * start value, another applies a part of the way. Sequence, Together, Repeat and Eased own other
 * actions and translate the time they get into the time of their steps, so they nest freely. In
 * each of them begin() has to come before at(), because it resets the progress. Absolute changes
 * such as moveTo overwrite the value from its noted start, while relative ones such as moveBy add
 * just what is new since the last call, so that they can share a node with other movements.
 */
#include "scene/action.h"

#include "core/errors.h"
#include "scene/tween.h"

#include <numbers>

namespace vq
{

namespace
{

// As a number of rounds this makes the duration of Repeat infinite, so its test for the end never
// succeeds.
constexpr double endless = std::numeric_limits<double>::infinity();

// The part may lie outside 0 to 1 when an easing overshoots: mix(10, 20, 1.1) is 21.
float mix(float a, float b, float part)
{
    return a + (b - a) * part;
}

// Runs its steps one after the other. A single at() can finish several: with steps of 1, 0 and 2
// seconds, at(1.5) ends the first with its full second, begins and ends the second, and gives the
// third 0.5.
class Sequence final : public Action
{
public:
    // The base is initialised before the members, so the durations are summed while the list still
    // holds its steps.
    explicit Sequence(std::vector<ActionPtr> steps) : Action(total(steps)), steps_(std::move(steps)) {}

    // Only resets the place. Each step begins when its turn comes, and so sets out from where the
    // one before it left the node.
    void begin(Node&) override
    {
        current_ = 0;
        begun_ = false;
        passed_ = 0;
    }

    void at(Node& node, double seconds) override
    {
        while (current_ < steps_.size()) {
            Action& step = *steps_[current_];
            if (!std::exchange(begun_, true))
                step.begin(node);
            // Added up like the whole, so that the last step ends exactly with it.
            const double end = passed_ + step.duration();
            if (seconds < end)
                return step.at(node, seconds - passed_);
            // The place moves on before the step's last state is applied, so it already points at
            // the next step if the loop is left after an interruption.
            ++current_;
            begun_ = false;
            passed_ = end;
            step.at(node, step.duration());
            if (node.interrupted())
                return;
        }
    }

private:
    // An infinite step makes the sum infinite, and the steps behind it are never reached.
    static double total(const std::vector<ActionPtr>& steps)
    {
        double sum = 0;
        for (const auto& step : steps)
            sum += step->duration();
        return sum;
    }

    std::vector<ActionPtr> steps_;
    std::size_t current_ = 0;
    double passed_ = 0;
    bool begun_ = false;
};

// Runs its steps side by side and lasts as long as the longest. Steps of 1 and 3 seconds under
// at(0.5), at(2) and at(3) give the short one 0.5, then 1, then nothing more.
class Together final : public Action
{
public:
    explicit Together(std::vector<ActionPtr> steps) : Action(longest(steps)), steps_(std::move(steps)) {}

    void begin(Node& node) override
    {
        // Below any duration, so that even a step of 0 seconds passes the test in at() once.
        last_ = -1;
        for (const auto& step : steps_)
            step->begin(node);
    }

    void at(Node& node, double seconds) override
    {
        for (const auto& step : steps_)
            if (last_ < step->duration())
                step->at(node, std::min(seconds, step->duration()));
        last_ = seconds;
    }

private:
    static double longest(const std::vector<ActionPtr>& steps)
    {
        double most = 0;
        for (const auto& step : steps)
            most = std::max(most, step->duration());
        return most;
    }

    std::vector<ActionPtr> steps_;
    double last_ = -1;
};

// Plays one step again and again. With a step of 1 second and three rounds, at(2.5) finishes two
// rounds, begins the third and gives it 0.5.
class Repeat final : public Action
{
public:
    Repeat(double times, ActionPtr step) : Action(times * step->duration()), step_(std::move(step))
    {
        // With endless rounds a step of 0 seconds would keep the loop in at() from ever ending:
        // infinity times 0 is NaN, and no comparison with it holds.
        require(step_->duration() > 0, "an action that takes no time can't be repeated");
    }

    void begin(Node& node) override
    {
        rounds_ = 0;
        step_->begin(node);
    }

    void at(Node& node, double seconds) override
    {
        const double round = step_->duration();
        while (seconds >= (rounds_ + 1) * round) {
            step_->at(node, round);
            ++rounds_;
            // Leaves before begin(), so that a finished action isn't started once more. The
            // product is the same as in the constructor, so the last round meets the duration
            // without a rounding error.
            if (rounds_ * round >= duration() || node.interrupted())
                return;
            step_->begin(node);
        }
        step_->at(node, seconds - rounds_ * round);
    }

private:
    ActionPtr step_;
    double rounds_ = 0; // that are over
};

class Eased final : public Action
{
public:
    Eased(Ease kind, ActionPtr step, float power)
        : Action(step->duration()), step_(std::move(step)), kind_(kind), power_(power)
    {
    }
    void begin(Node& node) override { step_->begin(node); }
    void at(Node& node, double seconds) override
    {
        // The end is passed on exactly, whatever rounding the curve has, and a duration of 0 never
        // gets to the division below.
        if (seconds >= duration())
            return step_->at(node, duration());
        const auto time = static_cast<float>(seconds / duration());
        step_->at(node, static_cast<double>(eased(kind_, time, power_)) * duration());
    }

private:
    ActionPtr step_;
    Ease kind_;
    float power_;
};

class Call final : public Action
{
public:
    explicit Call(std::function<void()> step) : Action(0), step_(std::move(step)) {}
    void begin(Node&) override {}
    void at(Node&, double) override
    {
        // An empty function is skipped, since calling it would throw.
        if (step_)
            guard("action", step_);
    }

private:
    std::function<void()> step_;
};

// Makes a change into a tween of 0 seconds. In a sequence it happens within the same at() that
// ends the step before it, unless that step interrupts the node.
template <class Change>
ActionPtr atOnce(Change change)
{
    return tween(0, nothingDone, [change](Node& node, float, float) { change(node); });
}

}

ActionPtr moveTo(double seconds, Vec2 to)
{
    return tween(
        seconds, [](Node& node) { return node.pos(); },
        [to](Node& node, Vec2 from, float part) { node.pos(from + (to - from) * part); });
}

// Adds the difference to the part already done: for 100 units, parts of 0.25 and then 0.6 move the
// node by 25 and then 35.
ActionPtr moveBy(double seconds, Vec2 by)
{
    return tween(seconds, nothingDone, [by](Node& node, float& done, float part) {
        node.pos(node.pos() + by * (part - done));
        done = part;
    });
}

ActionPtr scaleTo(double seconds, float to)
{
    return scaleTo(seconds, to, to);
}

ActionPtr scaleTo(double seconds, float toX, float toY)
{
    return tween(
        seconds, [](Node& node) { return node.scale(); },
        [toX, toY](Node& node, Vec2 from, float part) {
            node.setScale(mix(from.x, toX, part), mix(from.y, toY, part));
        });
}

// Goes straight from number to number, not the shorter way round: from 350 to 10 it turns back by
// 340.
ActionPtr rotateTo(double seconds, float to)
{
    return tween(
        seconds, [](Node& node) { return node.rotation(); },
        [to](Node& node, float from, float part) { node.rotation(mix(from, to, part)); });
}

ActionPtr rotateBy(double seconds, float by)
{
    return tween(seconds, nothingDone, [by](Node& node, float& done, float part) {
        const float turned = node.rotation() + by * (part - done);
        // Keeps the angle below a full turn in either direction, so that endless turning doesn't
        // wear away the precision of a float: 370 becomes 10, and -370 becomes -10.
        node.rotation(std::abs(turned) < 360 ? turned : std::fmod(turned, 360.0f));
        done = part;
    });
}

ActionPtr fadeTo(double seconds, float opacity)
{
    return tween(
        seconds, [](Node& node) { return node.opacity(); },
        [opacity](Node& node, float from, float part) { node.opacity(mix(from, opacity, part)); });
}

ActionPtr fadeIn(double seconds)
{
    return fadeTo(seconds, 255);
}
ActionPtr fadeOut(double seconds)
{
    return fadeTo(seconds, 0);
}

ActionPtr tintTo(double seconds, Color to)
{
    return tween(
        seconds, [](Node& node) { return node.color(); },
        [to](Node& node, Color from, float part) {
            auto between = [part](std::uint8_t a, std::uint8_t b) {
                // Clamped because an overshooting part could leave the range of a byte, where the
                // cast is undefined. The half rounds to the nearest: 127.5 becomes 128.
                return static_cast<std::uint8_t>(mix(a, b, std::clamp(part, 0.0f, 1.0f)) + 0.5f);
            };
            // The alpha stays as it was at the start; only the other three channels are mixed.
            node.color({between(from.r, to.r), between(from.g, to.g), between(from.b, to.b), from.a});
        });
}

ActionPtr blink(double seconds, int times)
{
    return tween(
        seconds, [](Node& node) { return node.visible(); },
        [times](Node& node, bool before, float part) {
            // Each round is hidden in its first half and seen in its second: with two times, a
            // part of 0.1 hides the node and 0.3 shows it. The end restores what was noted at the
            // start.
            const float round = part * static_cast<float>(times);
            node.visible(part >= 1 ? before : round - std::floor(round) > 0.5f);
        });
}

ActionPtr jumpBy(double seconds, Vec2 by, float height, int times)
{
    return tween(
        seconds, [](Node&) { return Vec2(); },
        [by, height, times](Node& node, Vec2& done, float part) {
            // How far the current leap has got, from 0 up to 1. At the end of the whole jump it is
            // 0 again, so the height is gone and just `by` remains.
            const float leap = part * static_cast<float>(times) - std::floor(part * static_cast<float>(times));
            // The parabola peaks at `height` halfway through a leap; a quarter of the way into one
            // of height 30 it stands at 22.5.
            const Vec2 now = by * part + Vec2{0, height * 4 * leap * (1 - leap)};
            node.pos(node.pos() + now - done);
            done = now;
        });
}

ActionPtr bezierTo(double seconds, Vec2 control1, Vec2 control2, Vec2 to)
{
    return tween(
        seconds, [](Node& node) { return node.pos(); },
        [control1, control2, to](Node& node, Vec2 from, float t) {
            const float u = 1 - t;
            // The four weights add up to 1. At 0 only the start counts and at 1 only the goal, so
            // the curve ends exactly there.
            node.pos(from * (u * u * u) + control1 * (3 * u * u * t) + control2 * (3 * u * t * t) + to * (t * t * t));
        });
}

ActionPtr wait(double seconds)
{
    return tween(seconds, nothingDone, [](Node&, float, float) {});
}

ActionPtr call(std::function<void()> step)
{
    return std::make_unique<Call>(std::move(step));
}

ActionPtr show()
{
    return atOnce([](Node& node) { node.visible(true); });
}

ActionPtr hide()
{
    return atOnce([](Node& node) { node.visible(false); });
}

ActionPtr removal()
{
    return atOnce([](Node& node) { node.removeNow(); });
}

ActionPtr sequence(std::vector<ActionPtr> steps)
{
    return std::make_unique<Sequence>(std::move(steps));
}
ActionPtr together(std::vector<ActionPtr> steps)
{
    return std::make_unique<Together>(std::move(steps));
}
// With no rounds the step is dropped unused, and an action that ends at once takes its place.
ActionPtr repeat(int times, ActionPtr step)
{
    return times > 0 ? std::make_unique<Repeat>(times, std::move(step)) : wait(0);
}
// Only an interruption or whoever runs it can end it. In a sequence nothing after it gets a turn.
ActionPtr forever(ActionPtr step)
{
    return std::make_unique<Repeat>(endless, std::move(step));
}
ActionPtr ease(Ease kind, ActionPtr step, float power)
{
    return std::make_unique<Eased>(kind, std::move(step), power);
}

float eased(Ease kind, float t, float power)
{
    constexpr float pi = std::numbers::pi_v<float>;
    constexpr float back = 1.70158f;
    constexpr float backBoth = back * 1.525f;
    switch (kind) {
    case Ease::sineIn:
        return t >= 1 ? 1 : 1 - std::cos(t * pi / 2);
    case Ease::sineOut:
        return std::sin(t * pi / 2);
    case Ease::sineInOut:
        return (1 - std::cos(t * pi)) / 2;
    case Ease::backIn:
        return t * t * ((back + 1) * t - back);
    case Ease::backOut:
        // The curve of backIn turned round: its dip below 0 at the start, about -0.088 at half
        // time, becomes an overshoot above 1 before the end.
        return 1 - eased(Ease::backIn, 1 - t);
    case Ease::backInOut:
        return t < 0.5f ? 2 * t * t * ((backBoth + 1) * 2 * t - backBoth) : 1 - eased(kind, 1 - t);
    case Ease::exponentialIn:
        // The power alone would start at about 0.001, so 0 is given outright; exponentialOut does
        // the same for its end.
        return t <= 0 ? 0 : std::exp2(10 * (t - 1));
    case Ease::exponentialOut:
        return t >= 1 ? 1 : 1 - std::exp2(-10 * t);
    case Ease::exponentialInOut:
        // The halves meet at 0.5: the exponent is -1 on both sides there.
        return t <= 0 ? 0 : t >= 1 ? 1 : t < 0.5f ? std::exp2(20 * t - 11) : 1 - std::exp2(9 - 20 * t);
    case Ease::powerIn:
        return std::pow(t, power);
    case Ease::powerOut:
        return 1 - std::pow(1 - t, power);
    case Ease::powerInOut:
        return t < 0.5f ? std::pow(2 * t, power) / 2 : 1 - std::pow(2 - 2 * t, power) / 2;
    }
    return t;
}

}
