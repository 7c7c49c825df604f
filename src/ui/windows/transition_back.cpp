/*
 * Builds the moving overlay of the loading picture from sprites that loop for good. The
 * constructor adds clouds, dust and sparks; each sprite has its path as a function of a part from
 * 0 to 1, and repeat runs it with a head start from scatter, so that they don't move in step.
 */
#include "ui/windows/transition_back.h"

#include "scene/sprite.h"
#include "scene/tween.h"

#include <numbers>

namespace vq
{

namespace
{

constexpr Size whole{1140, 640};
constexpr Vec2 clash{550, 140};
constexpr int puffs = 16, sparks = 12;

// From 0 to 1 again and again. A wait may be short, so everything begins in the middle of its way.
void repeat(Node& node, double seconds, float ahead, std::function<void(Node&, float part)> place)
{
    // Puts the node in its place before the tween first runs. With ahead = 0.6, a part of 0.5
    // makes 1.1, which fmod turns into 0.1.
    place(node, ahead);
    node.run(forever(
        tween(seconds, nothingDone, [=](Node& its, float, float part) { place(its, std::fmod(part + ahead, 1.0f)); })));
}

// Between 0 and 1, and far from the numbers before.
float scatter(int number)
{
    // The numbers 1, 2 and 3 give about 0.62, 0.24 and 0.85.
    return std::fmod(static_cast<float>(number) * std::numbers::phi_v<float>, 1.0f);
}

void addCloud(Node& sky, int number)
{
    // Cloud 0 is the nearest, with full size, 50 seconds for its way and a height of 540. Cloud 3
    // has near = 0.25, which makes a scale of 0.475, 95 seconds and a height of 457.5.
    const float near = 1 - static_cast<float>(number) / 4;
    repeat(sky.add<Sprite>("loading_cloud").setScale(0.3f + 0.7f * near), 110 - 60 * near, scatter(number + 1),
           [near](Node& cloud, float part) { cloud.pos(-140 + part * (whole.width + 280), 430 + 110 * near); });
}

// It stays behind those who kicked it up.
void addDust(Node& field, int number)
{
    // Even numbers lie left of the clash and drift left, odd ones right. The sine makes a puff
    // invisible at both ends of its way, which hides the jump back to the start.
    const float back = number % 2 == 0 ? -1 : 1;
    const Vec2 start{clash.x + back * (70 + 30 * static_cast<float>(number)), 50 + 70 * scatter(number * 3)};
    repeat(field.add<Sprite>("puff").color(rgb(0xf1e0b0)), 1.4, scatter(number), [=](Node& puff, float part) {
        puff.pos(start + Vec2{back * 70, 26} * part).setScale(0.8f + 1.8f * part);
        puff.opacity(220 * std::sin(part * std::numbers::pi_v<float>));
    });
}

void addSpark(Node& field, int number)
{
    // The added half keeps the sparks off the horizontal: the twelve fan out from 7.5 to 172.5
    // degrees, all upwards.
    const float angle = std::numbers::pi_v<float> * (static_cast<float>(number) + 0.5f) / sparks;
    const Vec2 way = Vec2{std::cos(angle), std::sin(angle)} * 130;
    repeat(field.add<Sprite>("loading_spark"), 0.7, scatter(number), [way](Node& spark, float part) {
        spark.pos(clash + way * part - Vec2{0, 50 * part * part}).setScale(1.2f - part).rotation(240 * part);
        spark.opacity(255 * (1 - part * part));
    });
}

}

TransitionSpineBg::TransitionSpineBg()
{
    size(whole);
    for (int cloud = 3; cloud >= 0; --cloud)
        addCloud(*this, cloud);
    for (int puff = 0; puff < puffs; ++puff)
        addDust(*this, puff);
    for (int spark = 0; spark < sparks; ++spark)
        addSpark(*this, spark);
}

}
