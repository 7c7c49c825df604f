/*
 * Drives the loading screen: a bar that follows the reported progress with a knob and a runner at
 * its end, and a tip that changes every five seconds.
 */
#include "ui/transition_view.h"

#include "scene/animation.h"

#include <random>

namespace vq
{

namespace
{

constexpr int tips = 14;
constexpr double tipTime = 5;

}

void TransitionView::build()
{
    updatePercent(0);
    picture("runner").setScale(-1, 1).run(forever(getHumanAnimation("MS1", "run", "front", "blue")));
    // Starts at 0 to 13; showTip moves on before it shows, so the first tip is 1 to 14, and 14 is
    // followed by 1.
    tip_ = static_cast<int>(std::random_device()() % tips);
    showTip();
    schedule([this] { showTip(); }, tipTime);
}

void TransitionView::updatePercent(float part)
{
    Node& fill = picture("fill");
    const float whole = fill.parent()->size().width - 2 * fill.pos().x;
    fill.size(whole * std::clamp(part, 0.0f, 1.0f), fill.size().height);
    for (const char* follower : {"knob", "runner"})
        picture(follower).pos(fill.pos().x + fill.size().width, picture(follower).pos().y);
}

// Another one each time, so that a long wait has something to read.
void TransitionView::showTip()
{
    tip_ = tip_ % tips + 1;
    label("tip").tr("loading_tip", tr(fmt::format("loding_tips{}", tip_)));
}

}
