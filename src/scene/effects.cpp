/*
 * Puts short actions together into whole effects and starts them on the node that is passed in.
 * The helpers at the top mostly build an action that does nothing until a node runs it, and the
 * functions below them choose the times, add the removal or the endless loop and run the result.
 * Many read the node's position or scale when they are called and lead back to it, so the node
 * should already be at rest in its final place. Covers, shots and rockets are new children of the
 * parent. Places on the screen are laid out for 960 x 640.
 */
#include "scene/effects.h"

#include "core/chance.h"
#include "scene/animation.h"
#include "scene/shapes.h"
#include "scene/stage.h"

#include <charconv>
#include <random>
#include <span>

namespace vq
{

namespace
{

constexpr Color white, red = rgb(0xff0000), green = rgb(0x00ff00);

// Scales both axes by their own value, so a stretched or mirrored node keeps its proportions: {-2,
// 1} times 1.5 becomes {-3, 1.5}.
ActionPtr grow(double seconds, Vec2 scale, float factor)
{
    return scaleTo(seconds, scale.x * factor, scale.y * factor);
}

// Both factors count from `scale`, not from each other: with {2, 2}, 1.25 and 1 the node goes to
// 2.5 and then back to 2. Without a scale they are the final values themselves.
ActionPtr pulse(double firstSeconds, float first, double secondSeconds, float second, Vec2 scale = {1, 1})
{
    return sequence(grow(firstSeconds, scale, first), grow(secondSeconds, scale, second));
}

ActionPtr fadeBetween(double seconds, float first, float second)
{
    return sequence(fadeTo(seconds, first), fadeTo(seconds, second));
}

// The angles are absolute and the first swing goes to -angle. The node is left at the side of the
// last step, so whoever wants it upright adds a turn to 0. No steps give an empty sequence.
ActionPtr swing(int steps, double seconds, float angle)
{
    std::vector<ActionPtr> all;
    for (int i = 0; i < steps; ++i)
        all.push_back(rotateTo(seconds, i % 2 == 0 ? -angle : angle));
    return sequence(std::move(all));
}

// Takes no time, so a loop that ends with it jumps to its beginning instead of running backwards.
ActionPtr back(float scale, float opacity)
{
    return together(scaleTo(0, scale), fadeTo(0, opacity));
}

// Hides the nodes at once and lets each appear when its turn comes: an interval of 0.2 starts
// three nodes after 0, 0.2 and 0.4 seconds. The effect is called only then, so it reads the node's
// position and scale at that time.
void inOrder(const std::vector<Node*>& nodes, double interval, void (*effect)(Node&))
{
    double delay = 0;
    for (Node* node : nodes) {
        node->visible(false);
        node->performWithDelay([node, effect] { effect(node->visible(true)); }, delay);
        delay += interval;
    }
}

float screenWidth(const Node& node)
{
    return node.stage() ? node.stage()->size().width : 960;
}

// Overshoots by 50 on the far side and settles back. From -100 to a place at 300 the node runs to
// 350 and then returns to 300. The place is read here, before the node is moved away from it.
void slideIn(Node& node, float from)
{
    const Vec2 place = node.pos();
    node.pos(from, place.y);
    node.run(sequence(moveTo(0.15, place + Vec2{from < place.x ? 50.0f : -50.0f, 0}), moveTo(0.05, place)));
}

// Where a shot is after each tenth of a second, on a screen of 960 x 640.
struct Leg {
    // The scale is a tenth of the one that is set; fly() multiplies it by ten.
    Vec2 at, scale;
    float turn;
};

// The first leg is the state in which the shot starts and each further one takes 0.1 seconds, so
// five legs last 0.4 seconds. There has to be at least one leg.
void fly(Node& parent, std::span<const Leg> legs, std::function<void()> hit)
{
    const Size screen = parent.stage() ? parent.stage()->size() : Size{960, 640};
    // Only the places are stretched to the real screen: on one of 1920 x 640, x = 480 becomes 960.
    // The size of the shot stays the same.
    const Vec2 stretch{screen.width / 960, screen.height / 640};
    std::vector<ActionPtr> steps;
    for (const Leg& leg : legs.subspan(1))
        steps.push_back(together(moveTo(0.1, leg.at * stretch), scaleTo(0.1, leg.scale.x * 10, leg.scale.y * 10),
                                 rotateTo(0.1, leg.turn)));
    if (hit)
        steps.push_back(call(std::move(hit)));
    // Comes after `hit`, so the shot is still there when that is called.
    steps.push_back(removal());
    auto& shot = parent.add<Sprite>("glow");
    shot.glowing(true).pos(legs[0].at * stretch).setScale(legs[0].scale.x * 10, legs[0].scale.y * 10);
    shot.rotation(legs[0].turn).run(sequence(std::move(steps)));
}

}

void popEffectSlow(Node& node)
{
    // Has to be read before the node is set to 0, or the pulse would have nothing to grow back to.
    const Vec2 scale = node.scale();
    node.setScale(0).run(pulse(0.2, 1.25f, 0.2, 1, scale));
}

void toBigEffect(Node& node)
{
    node.setScale(0).run(scaleTo(0.2, 1));
}

void toLongEffect(Node& node, double duration)
{
    node.setScale(0, node.scale().y).run(scaleTo(duration, 1));
}

// The rise starts as a second action after 0.2 seconds, and it is that one which removes the node.
void popStayRiseDisappear(Node& node)
{
    node.setScale(0).run(sequence(pulse(0.05, 1.25f, 0.05, 1), wait(0.1), call([&node] { riseAndDisappear(node); })));
}

void riseAndDisappear(Node& node, float distance, double duration)
{
    node.run(sequence(together(moveBy(duration, {0, distance}), fadeOut(duration)), removal()));
}

void removeSelfDelay(Node& node, double delay)
{
    node.run(sequence(wait(delay), removal()));
}

// The node is left in place with scale 0 when `done` is called, 0.4 seconds after the start.
// Removing it is up to the caller.
void shrinkEffect(Node& node, Vec2 to, std::function<void()> done)
{
    node.run(sequence(scaleTo(0.2, 1.25f), together(scaleTo(0.2, 0), moveTo(0.2, to)), call(std::move(done))));
}

void printEffect(double delay, Node& node, float factor, std::function<void()> shown)
{
    const Vec2 place = node.pos();
    node.visible(false);
    // The middle of the screen is looked up when the delay is over, so the node needs a parent and
    // a stage by then, not yet at the call. With a factor of 1 the scale goes from 10 to 1, then
    // to 1.2 and back to 1.
    node.run(sequence(wait(delay), call([&node, factor, shown = std::move(shown)] {
                          node.visible(true).opacity(100).setScale(10 * factor);
                          node.pos(node.parent()->fromWorld(node.stage()->centre()));
                          if (shown)
                              shown();
                      }),
                      together(moveTo(0.2, place), fadeIn(0.2), scaleTo(0.2, 1)),
                      pulse(0.07, 1.2f * factor, 0.07, factor)));
}

// Both actions start together: the slide takes 0.2 of the 2.2 seconds, which leaves the node
// standing for 2.
void popFromLeftAndDisappear(Node& node)
{
    slideIn(node, -100);
    removeSelfDelay(node, 2.2);
}

void popFromRight(Node& node)
{
    slideIn(node, screenWidth(node));
}

// Side 1 is the left, any other number the right. The target lies a whole node's width beyond the
// edge, in the parent's units.
void popToLeftAndDisappear(Node& node, int side)
{
    const float width = node.size().width;
    node.run(sequence(moveTo(0.1, {side == 1 ? -width : screenWidth(node) + width, node.pos().y}), removal()));
}

// Leaves by one screen's width, jumps unseen to the other side and comes in from there. On a width
// of 960, a node at 480 goes to -480, jumps to 1440 and returns to 480; with `back` the two ends
// change places.
void pageTurnEffect(Node& node, bool back)
{
    const Vec2 place = node.pos(), page{back ? -screenWidth(node) : screenWidth(node), 0};
    node.run(sequence(moveBy(0.2, page * -1), moveTo(0, place + page), moveTo(0.2, place)));
}

void moveWaitMove(Node& node, Vec2 first, double firstDuration, double stay, Vec2 second, double secondDuration,
                  std::function<void()> done)
{
    node.run(sequence(moveTo(firstDuration, first), wait(stay), moveTo(secondDuration, second), call(std::move(done))));
}

void orderPop(const std::vector<Node*>& nodes, double interval)
{
    inOrder(nodes, interval, popEffectSlow);
}

void orderPopFromRight(const std::vector<Node*>& nodes, double interval)
{
    inOrder(nodes, interval, popFromRight);
}

void ScaleEffect2(Node& node, float first, float second)
{
    node.run(pulse(0.1, first, 0.1, second));
}

void bigEffect(Node& node, double duration)
{
    node.run(pulse(duration, 1.25f, duration, 1));
}

// Each round grows for a second and shrinks to nothing for another, so the last step is needed to
// leave the node visible at scale 1.
void scaleEffect(Node& node, int times)
{
    node.setScale(0).run(sequence(repeat(times, pulse(1, 1, 1, 0)), scaleTo(0, 1)));
}

void scaleAndOpacityChange(Node& node, int times, float low, float high)
{
    node.run(repeat(times, together(pulse(0.6, 0.8f, 0.6, 1, node.scale()), fadeBetween(0.6, low, high))));
}

void rotationShake(Node& node)
{
    node.run(sequence(swing(10, 0.03, 7), rotateTo(0.08, 0)));
}

// Counts in steps of 0.05 seconds and drops what is left over: one second gives 20 steps, less
// than 0.05 gives none.
void shakeNode(Node& node, double duration, float angle)
{
    node.run(swing(static_cast<int>(duration / 0.05), 0.05, angle));
}

void floating(Node& node, bool upFirst, float distance, double duration, bool loop)
{
    const Vec2 way{0, upFirst ? distance : -distance};
    if (loop)
        node.run(forever(sequence(moveBy(duration, way), moveBy(duration, way * -1))));
    else
        node.run(moveBy(duration, way));
}

// One turn here is 720 degrees, so 0.5 gives a single full rotation within the duration.
void rotateEffect(Node& node, double duration, bool forEver, float turns)
{
    ActionPtr turn = rotateBy(duration, 720 * turns);
    node.run(forEver ? forever(std::move(turn)) : std::move(turn));
}

// Swings between the present angle and that angle plus `angle`, not to both sides of it.
void pendulumEffect(Node& node, double duration, float angle)
{
    node.run(forever(sequence(rotateBy(duration, angle), rotateBy(duration, -angle))));
}

void fadeForever(Node& node, double duration, float low, float high)
{
    node.run(forever(fadeBetween(duration, low, high)));
}

// Two separate loops, because their rounds differ in length: the fade takes 3 seconds whatever the
// period is.
void rotateAndFade(Node& node, double period, bool reverse)
{
    node.run(forever(rotateBy(period, reverse ? -360 : 360)));
    node.run(forever(fadeBetween(1.5, 100, 255)));
}

void rotateAndScale(Node& node)
{
    node.run(forever(rotateBy(8, 360)));
    node.run(forever(pulse(1, 1.2f, 1, 1)));
}

// The scale is read once, before the loop starts, so the rounds don't build up on each other.
void scaleAndOpacity(Node& node, float up, float down)
{
    node.run(forever(together(pulse(1, up, 1, down, node.scale()), fadeBetween(1, 100, 200))));
}

void ScaleChangeEffect(Node& node)
{
    node.run(forever(pulse(0.7, 1.2f, 0.7, 1, node.scale())));
}

void shakeVertical(Node& node)
{
    node.run(forever(sequence(moveBy(0.04, {0, 7}), moveBy(0.04, {0, -7}))));
}

void alarmClockEffect(Node& node, float angle)
{
    node.run(forever(sequence(swing(10, 0.05, angle), rotateTo(0, 0), wait(0.5))));
}

void frameBlink(Node& node)
{
    node.run(forever(sequence(together(scaleTo(1, 1.5f), fadeTo(1, 100)), back(1, 255))));
}

void biggerAndFade(Node& node, float factor)
{
    node.run(forever(sequence(together(scaleTo(1, factor), fadeOut(1)), back(1, 255))));
}

void tintEffectRedWhite(Node& node, double duration, int tag)
{
    node.run(forever(sequence(tintTo(duration, red), tintTo(duration, white))), tag);
}

void tintEffectRedGreen(Node& node, double duration, int tag)
{
    node.run(forever(sequence(tintTo(duration, red), tintTo(duration, green))), tag);
}

// Reads the number at the beginning of the text; where there is none it counts from 0. The sixteen
// steps of 0.05 seconds take 0.8 seconds.
void dynamicAdd(Label& label, std::int64_t amount)
{
    constexpr int ticks = 16;
    std::int64_t start = 0;
    const std::string& text = label.text();
    std::from_chars(text.data(), text.data() + text.size(), start);
    // The step is rounded down and the last tick adds the whole amount instead, so nothing is
    // lost: 100 plus 50 goes up by 3 to 145 after fifteen ticks and then to 150.
    const auto step = static_cast<std::int64_t>(std::floor(static_cast<double>(amount) / ticks));
    label.schedule(
        [&label, start, amount, step, tick = 0]() mutable {
            ++tick;
            label.text(std::to_string(start + (tick < ticks ? step * tick : amount)));
        },
        0.05, ticks);
}

void dynamicAddOrder(const std::vector<Label*>& labels, double interval, std::int64_t amount)
{
    double delay = 0;
    for (Label* label : labels) {
        label->performWithDelay([label, amount] { dynamicAdd(*label, amount); }, delay);
        delay += interval;
    }
}

std::unique_ptr<Particles> getParticleEffect(std::string_view name)
{
    return std::make_unique<Particles>(name);
}

std::unique_ptr<Sprite> beatenAnimation(std::string_view key)
{
    auto sprite = std::make_unique<Sprite>();
    sprite->run(sequence(getAnimation(fmt::format("beating_{}", key)), fadeOut(0.24), removal()));
    return sprite;
}

// The parent's point for the world's origin becomes the lower left corner, so the box starts at
// the corner of the screen wherever the parent is. Its size isn't converted, so it fits a parent
// that is shown unscaled.
static Node& cover(Node& parent, Color colour)
{
    const Size screen = parent.stage() ? parent.stage()->size() : Size{960, 640};
    return parent.add<Box>(screen, colour).anchor(0, 0).pos(parent.fromWorld({}));
}

void inkEffect(Node& parent)
{
    cover(parent, rgb(0x181018)).run(sequence(wait(1), fadeOut(1), removal()));
}

void redInkEffect(Node& parent, int times)
{
    cover(parent, red).run(sequence(repeat(times, fadeBetween(0.5, 0, 200)), removal()));
}

void firework(Node& parent, int count, std::function<void()> bang)
{
    // The generator lives in the closure and is seeded once, so each rocket takes the next numbers
    // of the same series. Eight rockets take about two seconds.
    parent.schedule(
        [&parent, bang = std::move(bang), random = std::minstd_rand(anySeed())]() mutable {
            const float x = std::uniform_real_distribution<float>(100, 900)(random);
            const float y = std::uniform_real_distribution<float>(50, 600)(random);
            parent.add<Particles>("reward").pos(x, y).z(20);
            if (bang)
                bang();
        },
        0.25, count);
}

// Runs from the left edge to the middle while it shrinks from scale 4 to 0.6, as if it flew away
// from the viewer.
void shootAnimation(Node& parent, std::function<void()> hit)
{
    static constexpr Leg legs[] = {{{-1, 342}, {0.4f, 0.3f}, -4},
                                   {{161, 361}, {0.33f, 0.23f}, -1},
                                   {{410, 348}, {0.2f, 0.1f}, -1},
                                   {{461, 332}, {0.12f, 0.06f}, 11},
                                   {{480, 320}, {0.06f, 0.02f}, 12}};
    fly(parent, legs, std::move(hit));
}

// Paths start in the middle and grow outwards: 1 to the right, 2 as its mirror image (519 becomes
// 960 - 519 = 441), 3 down to the left. The negative widths mirror the picture. Other numbers are
// clamped, so 0 flies path 1 and 7 flies path 3.
void shotAnimation(Node& parent, int path, std::function<void()> hit)
{
    static constexpr Leg paths[3][5] = {{{{480, 320}, {0.06f, 0.02f}, 0},
                                         {{519, 348}, {0.1f, 0.1f}, -2},
                                         {{689, 375}, {0.2f, 0.15f}, -3},
                                         {{854, 368}, {0.2f, 0.3f}, 0},
                                         {{1099, 349}, {0.5f, 0.4f}, 5}},
                                        {{{480, 320}, {-0.06f, 0.02f}, 0},
                                         {{441, 348}, {-0.1f, 0.1f}, 2},
                                         {{271, 375}, {-0.2f, 0.15f}, 3},
                                         {{106, 368}, {-0.2f, 0.3f}, 0},
                                         {{-139, 349}, {-0.5f, 0.4f}, -5}},
                                        {{{480, 320}, {-0.06f, 0.02f}, 0},
                                         {{424, 328}, {-0.1f, 0.1f}, -5},
                                         {{226, 282}, {-0.2f, 0.15f}, -10},
                                         {{127, 226}, {-0.3f, 0.2f}, -18},
                                         {{-100, 43}, {-0.6f, 0.4f}, -33}}};
    fly(parent, paths[std::clamp(path, 1, 3) - 1], std::move(hit));
}

}
