/*
 * Moves one figure by rank. Beneath lies a loop, running or standing, which carryOn() sets; act()
 * lays a single move over it, and that move's callback brings the loop back. pass() counts down
 * glide, wound bar and jolt in battle time, and recoil() and draw() read the jolt. rejoice() and
 * die() take the highest rank, after which act() is refused.
 */
#include "battle/view/human_view.h"

#include "scene/gpu/canvas.h"

namespace vq
{

namespace
{
constexpr int scaleTag = 1;
constexpr double lying = 3, fading = 1; // seconds
constexpr float joltTime = 0.18f, flashTime = 0.08f;
}

BattleHumanView::BattleHumanView(std::string_view model, std::string_view camp, float size, double phase)
    : Figure(model, camp), size_(size), height_((point("top").y - point("feet").y) * size), phase_(phase)
{
    setScale(size);
    skip(phase);
}

void BattleHumanView::goRound(std::string_view move)
{
    loop(move).skip(phase_);
}

void BattleHumanView::carryOn(bool running)
{
    if (frozen_ || std::exchange(running_, running) == running)
        return;
    // Setting out cuts short an urge, a hurt or a blow. A fall or a skill plays on, and its
    // callback then picks the loop from running_.
    if (running && act_ <= Act::attack)
        act_ = Act::none;
    if (act_ == Act::none)
        goRound(running ? "run" : "stand");
}

void BattleHumanView::act(Act act, std::string_view move)
{
    // A blow follows a blow at once: the fight doesn't wait for a move to end.
    if (frozen_ || act < act_ || (act == act_ && act != Act::attack && act != Act::skill))
        return;
    act_ = act;
    play(move, [this] {
        act_ = Act::none;
        goRound(running_ ? "run" : "stand");
    });
}

void BattleHumanView::rejoice()
{
    act_ = Act::last;
    goRound("cheer");
}

void BattleHumanView::jolt(Vec2 back)
{
    back_ = back;
    jolted_ = joltTime;
}

void BattleHumanView::pass(float seconds)
{
    place.pass(seconds);
    barLeft -= seconds;
    jolted_ = std::max(jolted_ - seconds, 0.0f);
}

Vec2 BattleHumanView::recoil() const
{
    // Quick at first, then slower: with 0.09 of the 0.18 seconds left, a quarter of the push
    // remains.
    const float left = jolted_ / joltTime;
    return back_ * (left * left);
}

// A figure that has just been struck flashes: it is drawn over itself once more, as light.
void BattleHumanView::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    Figure::draw(canvas, at, shade);
    if (jolted_ <= joltTime - flashTime || shade.a < 255)
        return;
    const Blend usual = canvas.blend();
    canvas.setBlend(Blend::screen);
    Figure::draw(canvas, at, shade);
    canvas.setBlend(usual);
}

void BattleHumanView::die(Vec2 knockBack)
{
    act_ = Act::last;
    jolted_ = 0;
    filter({}).color({}).visible(true);
    speed(1).play("dead");
    const double falling = lengthOf("dead");
    run(ease(Ease::sineOut, moveBy(falling / 2, knockBack)));
    // The tint takes 0.6 of the 3 seconds on the ground, so the wait is 2.4; one second of fading
    // follows, then the removal.
    run(sequence(wait(falling), call([this] { z(-1); }), tintTo(0.6, rgb(0xb0a8a0)), wait(lying - 0.6), fadeOut(fading),
                 removal()));
}

void BattleHumanView::grow()
{
    run(scaleTo(0.1, size_ * 1.2f), scaleTag);
}

void BattleHumanView::setNormalScale()
{
    run(sequence(wait(0.3), scaleTo(0.2, size_)), scaleTag);
}

}
