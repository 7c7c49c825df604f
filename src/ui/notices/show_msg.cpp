/*
 * Floats short labels over the scene; each runs one sequence that ends in its own removal, so
 * nobody has to take it away.
 */
#include "ui/notices/show_msg.h"

namespace vq
{

namespace
{

constexpr double growing = 0.45, drifting = 1.35, fading = 0.5;

QELabel::Options outlined(QELabel::Options options)
{
    if (options.outline.empty())
        options.outline = "black";
    return options;
}

}

QEShowMsg::QEShowMsg(Options options) : QELabel(outlined(std::move(options))) {}

void QEShowMsg::motion(Vec2 target)
{
    run(sequence(scaleTo(growing, 1), moveTo(drifting, target), fadeOut(fading), removal()));
}

void QEShowMsg::motion2()
{
    run(sequence(scaleTo(growing, 2), fadeOut(fading), removal()));
}

void showGainOf(Node& number, std::int64_t gain)
{
    constexpr double untilHeLooks = 0.8;
    constexpr float below = 50, above = 10;
    const Rect at = number.bounds();
    auto& rise = number.parent()->add<QEShowMsg>(TextOptions{.size = "qe_30", .color = "grassgreen", .face = "bold"});
    // Scale 0 hides the number through the wait, until motion grows it to 1. With at.y at 200 it
    // starts at 150 and drifts to 190.
    rise.plain(fmt::format("+{}", gain)).pos(at.centre().x, at.y - below).z(9).setScale(0);
    rise.performWithDelay([&rise, to = Vec2{at.centre().x, at.y - above}] { rise.motion(to); }, untilHeLooks);
}

}
