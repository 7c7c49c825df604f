/*
 * Draws a bar and a ball of water that show a rate between 0 and 1. In the bar, rate_ is the goal
 * and shown_ what is drawn at the moment; `updateScale` moves one to the other, at once or over
 * time, and `fill` lays out the parts from shown_. The ball has no such run and takes its level
 * directly.
 */
#include "ui/widgets/progress_bar.h"

#include "core/time_text.h"
#include "game/lang_manager.h"
#include "scene/animation.h"
#include "scene/clip.h"
#include "scene/tween.h"

namespace vq
{

namespace
{

constexpr double fillTime = 0.7;
constexpr int fillTag = 4135;
constexpr float edge = 3; // of the bar's back

// The ball's picture: where its water begins, and how high it can stand.
constexpr float bottom = 9, depth = 82;

// Keeps a rate between 0 and 1. One that isn't a number, as 0 out of 0, counts as 0.
float partOf(float rate)
{
    return rate > 0 ? std::min(rate, 1.0f) : 0;
}

}

QEProgressBar::QEProgressBar(const Options& options)
    : animated_(options.animated), back_(add<Sprite>("bar_back")), front_(add<Sprite>("bar_" + options.color)),
      rider_(options.loadIcon.empty() ? nullptr : &add<Sprite>(options.loadIcon)),
      label_(add<QELabel>(TextOptions{.size = options.font, .outline = "darkbrown"}))
{
    size(200, back_.size().height);
    updateScale(options.rate);
}

void QEProgressBar::updateScale(float rate)
{
    rate_ = partOf(rate);
    stop(fillTag);
    if (!animated_) {
        shown_ = rate_;
        return fill();
    }
    // Starts from what is drawn now, so a new rate in the middle of a run causes no jump. From 0.2
    // to 0.8, half the way shows 0.5.
    auto from = [this](Node&) { return shown_; };
    run(tween(fillTime, from,
              [this](Node&, float start, float part) {
                  shown_ = start + (rate_ - start) * part;
                  fill();
              }),
        fillTag);
}

void QEProgressBar::restart(float rate)
{
    shown_ = 0;
    updateScale(rate);
}

void QEProgressBar::fill()
{
    const auto [width, height] = size();
    // A rate above 0 gets at least a piece as wide as it is high: in a bar of 200 by 20, 1% would
    // be 1.9 wide and becomes 14.
    const float length = shown_ > 0 ? std::max(height - 2 * edge, (width - 2 * edge) * shown_) : 0;
    back_.size(size()).pos(width / 2, height / 2);
    front_.size(length, height - 2 * edge).pos(edge + length / 2, height / 2).visible(length > 0);
    label_.pos(width / 2, height / 2);
    if (rider_)
        rider_->pos(edge + length, height / 2);
}

void QEProgressBar::setRate(double current, double maximum, bool max)
{
    label_.plain(max ? "MAX" : convertNumber(current) + "/" + convertNumber(maximum));
}

void QEProgressBar::setTime(double seconds)
{
    label_.plain(getTimeString(seconds));
}

QEExpWater::QEExpWater(const Options& options)
{
    const Node& back = add<Sprite>("ball_empty");
    size(back.size());
    const Vec2 centre = size().vec() * 0.5f;
    water_ = &add<Progress>("ball_water", Progress::Fill::up);
    auto& inside = add<Mask>();
    inside.anchor(0, 0);
    inside.shapes().add<Sprite>("ball_water").pos(centre);
    ripple_ = &inside.addChild(getPlayingAnimation("ball_ripple"));
    add<Sprite>("ball_glass");
    for (const auto& part : children())
        if (part.get() != &inside)
            part->pos(centre);
    setRate(options.rate);
}

void QEExpWater::setRate(float rate)
{
    // Serves both as the percentage of the fill and as the height of the ripple: 0 gives 9, 0.5
    // gives 50, 1 gives 91.
    const float level = bottom + depth * partOf(rate);
    water_->percent(level);
    // An empty or full ball has no ripple.
    ripple_->pos(size().width / 2, level).visible(rate > 0 && rate < 1);
}

}
