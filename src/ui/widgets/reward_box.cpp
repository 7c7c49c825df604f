/*
 * Draws a chest in one of three states: show() swaps picture, filter and movements, and onResize
 * keeps chest and glow centred.
 */
#include "ui/widgets/reward_box.h"

#include "scene/gpu/filters.h"

namespace vq
{

namespace
{

constexpr Size usualSize{70, 70};

ActionPtr rattling()
{
    constexpr double jolt = 0.065, rest = 1.25;
    // One round takes 4 * 0.065 + 1.25 = 1.51 seconds.
    return forever(sequence(repeat(2, sequence(rotateTo(jolt, 7.5f), rotateTo(jolt, 0))), wait(rest)));
}

}

RewardBox::RewardBox(const Options& options)
    : chest_(options.chest), glow_(add<Sprite>("rays_gold")), box_(add<Sprite>())
{
    size(usualSize);
    swallowTouch(false);
    show(ClaimState::locked);
}

RewardBox& RewardBox::show(ClaimState state)
{
    // state_ starts empty, so the constructor's show(locked) gets through; later a repeated state
    // leaves the running movements alone.
    if (std::exchange(state_, state) == state)
        return *this;
    // The angle is set back because a rattle can be cut short in the middle of a jolt.
    box_.picture(picture(state == ClaimState::taken)).size(size()).rotation(0);
    box_.filter(state == ClaimState::locked ? greyFilter() : Filter());
    box_.stopAll();
    glow_.visible(state == ClaimState::ready).stopAll();
    if (state == ClaimState::ready) {
        box_.run(rattling());
        glow_.run(forever(rotateBy(12, 360)));
    }
    return *this;
}

void RewardBox::onResize()
{
    const Vec2 middle{size().width / 2, size().height / 2};
    box_.size(size()).pos(middle);
    glow_.size(size().width * 1.6f, size().height * 1.6f).pos(middle);
}

}
