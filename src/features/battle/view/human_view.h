#pragma once

#include "scene/figure.h"

namespace vq
{

// A point on its way to another, at an even pace.
struct Glide {
    Vec2 at, goal;
    float left = 0; // seconds

    void to(Vec2 place, float seconds)
    {
        goal = place;
        left = seconds;
        if (seconds <= 0)
            at = place;
    }
    void pass(float seconds)
    {
        if (left > 0)
            at += (goal - at) * std::min(seconds / left, 1.0f);
        left -= seconds;
    }
    // Still for a moment after it has arrived, so that a march doesn't stumble from cell to cell.
    bool moves() const { return left > -0.12f; }
};

// A hero or a soldier on the field. It stands or runs, and between that plays one move at a time, unless a weightier
// one is under way.
class BattleHumanView final : public Figure
{
public:
    enum class Act { none, hurt, attack, fall, skill, last };

    BattleHumanView(std::string_view model, std::string_view camp, float size);

    void carryOn(bool running);
    void act(Act act, std::string_view move);
    void setFrozen(bool frozen) { frozen_ = frozen; }
    void rejoice();
    // Falls, slides so far, lies for a while and fades away.
    void die(Vec2 knockBack);

    // It grows a little for its skill.
    void grow();
    void setNormalScale();

    float height() const { return height_; }
    bool isFrozen() const { return frozen_; }

    Glide place{.left = -1}; // in its team's block
    float barLeft = 0;       // seconds for which a wound still shows its bar

private:
    float size_, height_;
    Act act_ = Act::none;
    bool running_ = false, frozen_ = false;
};

}
