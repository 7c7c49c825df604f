#pragma once

#include "ui/view.h"

namespace vq
{

// What the player sees while the next scene loads: a picture, how far it is, and a tip for the way. The guild war has a
// picture of its own, and before his first battles a new player learns which soldiers beat which.
class TransitionView final : public View, public LoadingView
{
public:
    explicit TransitionView(Game& its) : View(its, "transition") {}

    void build() override;
    void show(const ViewArgs& args) override;
    void updatePercent(float part) override;

    enum class Look { field, siege, lesson };
    void setLook(Look look);

private:
    bool needsLesson() const;
    void showTip();

    int tip_ = 0;
};

}
