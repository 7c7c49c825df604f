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
    enum class Act { none, urge, hurt, attack, fall, skill, last };

    // `phase`: so many seconds it is ahead of others in what it does all the time, so that a crowd doesn't move as one.
    BattleHumanView(std::string_view model, std::string_view camp, float size, double phase);

    void carryOn(bool running);
    void act(Act act, std::string_view move);
    void setFrozen(bool frozen) { frozen_ = frozen; }
    // A blow drives it back and lights it up for an instant, whatever it is doing.
    void jolt(Vec2 back);
    void rejoice();
    // Falls, slides so far, lies for a while and fades away.
    void die(Vec2 knockBack);

    // `seconds` of the battle's time.
    void pass(float seconds);
    // How far it is from its place, as one who was struck.
    Vec2 recoil() const;

    // It grows a little for its skill.
    void grow();
    void setNormalScale();

    float height() const { return height_; }
    bool isFrozen() const { return frozen_; }

    Glide place{.left = -1}; // in its team's block
    float barLeft = 0;       // seconds for which a wound still shows its bar

private:
    void goRound(std::string_view move);
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

    float size_, height_;
    double phase_;
    Vec2 back_;
    float jolted_ = 0; // seconds
    Act act_ = Act::none;
    bool running_ = false, frozen_ = false;
};

}
