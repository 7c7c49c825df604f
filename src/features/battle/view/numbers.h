#pragma once

#include "battle/view/painter.h"

#include <deque>

namespace vq
{

// Damage and healing as numbers that jump up and fade, and words such as "Dodged" above them. However many come in one
// step, at most two appear in a frame.
class BattleNumbers final : public Node
{
public:
    enum class Kind { ownLoss, enemyLoss, healing };

    struct Drop {
        Vec2 at;
        double num = 0; // nothing is written for 0
        Kind kind = Kind::ownLoss;
        bool isHero = false;
        std::string_view tips; // "crit", "aegis", "dodge", "absorb" or "immune"
    };

    BattleNumbers();

    void show(const Drop& drop);

private:
    struct Risen {
        Drop drop;
        float age = 0;
    };

    void step(float seconds);
    void raise(Drop drop);
    void say(std::string_view tips, Vec2 at);
    void draw(Canvas& canvas, const Matrix& at, Color shade) override;

    std::array<std::array<Picture, 11>, 3> digits_; // by kind; the last is a plus
    Picture shadow_;                                // sets a number off from whatever lies behind it
    std::deque<Drop> waiting_;
    std::vector<Risen> risen_;
};

}
