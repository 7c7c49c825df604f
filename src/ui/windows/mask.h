#pragma once

#include "scene/shapes.h"
#include "ui/widgets/label.h"

#include <optional>

namespace vq
{

// An arrow beside a spot of the screen, and the place for a text behind it.
struct Pointing {
    float rotation = 0; // of an arrow that points down by itself
    Vec2 arrow, text;   // their centres
    Vec2 bob;           // towards the spot, for an arrow that beckons
};
// The first side with room for both: above, then the side towards the middle of the screen, the other one, below. An
// arrow doesn't point the same way as the one before (`not_`) if another side has room too. Without any room the side
// with the most of it is taken, and the text moved back onto the screen.
Pointing pointAt(const Rect& spot, Size screen, Size arrow, Size text = {}, std::optional<float> not_ = {});

// A sheet over the whole screen that darkens what lies below it and keeps touches from it, but for its holes.
class QEMask : public Node
{
public:
    struct Options {
        float alpha = 100;
        std::string color = "black";
        std::vector<Rect> holes; // in the screen's own units
        bool round = false;      // circles as wide as the longer side
        bool frame = false;      // a gold line around each hole
        enum class Passes { holes, nothing, all } passes = Passes::holes;
        bool arrow = false;                // points at the first hole
        std::optional<Pointing> flyFrom{}; // where the arrow comes from: the place of the one before
        std::string tips;                  // a text beside the arrow
    };
    explicit QEMask(const Options& options);
    QEMask() : QEMask(Options()) {}

    // Every phase of every touch.
    void onTouched(Owner& owner, std::function<void(const Touch&)> step) { touched_.bind(owner, std::move(step)); }
    // A tap anywhere.
    void onClicked(Owner& owner, std::function<void()> step) { clicked_.bind(owner, std::move(step)); }
    // A finger that came down in a hole was lifted in one.
    void onClipAreaTouch(Owner& owner, std::function<void()> step) { holeTouched_.bind(owner, std::move(step)); }

    bool isOnClipArea(Vec2 at) const;
    // Where the arrow stands, for the next one to fly from.
    const std::optional<Pointing>& pointing() const { return pointing_; }

protected:
    void onEnter() override;
    // Called once, when the size of the screen is known.
    virtual void build();

private:
    void darken();
    void point();

    Options options_;
    std::optional<Pointing> pointing_;
    Signal<const Touch&> touched_;
    Signal<> clicked_, holeTouched_;
};

// Shows which drag to make: only the two spots can be touched, and a finger goes from one to the other, again and
// again.
class QEGuideFinger : public QEMask
{
public:
    QEGuideFinger(const Rect& from, const Rect& to);

protected:
    void build() override;

private:
    Vec2 from_, to_;
};

}
