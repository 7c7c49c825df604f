#pragma once

#include "ui/view.h"

namespace vq
{

// What the player sees while the next scene loads: a picture of the valley, how far it is, and a tip for the way.
class TransitionView final : public View, public LoadingView
{
public:
    explicit TransitionView(Game& its) : View(its, "transition") {}

    void build() override;
    void updatePercent(float part) override;

private:
    void showTip();

    int tip_ = 0;
};

}
