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

}
