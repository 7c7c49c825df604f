#pragma once

#include "scene/animation.h"
#include "ui/widgets/button.h"

namespace vq
{

// Flames behind a button that starts a battle. They are out while it can't be pressed.
class BattleFire final : public Sprite
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit BattleFire(const Options& = {}) : Sprite("battle_sword_fire_1")
    {
        run(forever(getAnimation("battle_sword_fire", 0.05)));
    }

protected:
    void draw(Canvas& canvas, const Matrix& at, Color shade) override
    {
        const auto* button = dynamic_cast<const QEButton*>(parent());
        if (!button || button->getIsEnabled())
            Sprite::draw(canvas, at, shade);
    }
};

}
