/*
 * Lays prizes on a rim and runs a light round them to a given slot. `spinTo` has `wheelPace` work
 * out how long each step stays lit, and `advance` uses up these times frame by frame. A filled
 * pace_ means that the wheel spins, and a second spin is refused until it is cleared.
 */
#include "ui/widgets/prize_wheel.h"

#include <cmath>
#include <numbers>

namespace vq
{

namespace
{

constexpr float rimRadius = 184, prizeSide = 66; // as the picture of the wheel has it

}

std::vector<double> wheelPace(int slots, int slot)
{
    constexpr int rounds = 7, slowing = 8;
    constexpr double change = 1.5, fastest = 0.05, slowest = 1;
    std::vector<double> pace;
    double stay = slowest;
    // 8 slots and slot 3 make 59 steps; the last has index 58, and 58 % 8 is 2, the third slot
    // counted from 0.
    const int steps = rounds * slots + slot;
    for (int step = 0; step < steps; ++step) {
        // The stay falls from 0.67 over 0.44 to 0.05, and the last eight steps raise it from 0.075
        // to 1.
        stay = std::clamp(step < steps - slowing ? stay / change : stay * change, fastest, slowest);
        pace.push_back(stay);
    }
    return pace;
}

PrizeWheel::PrizeWheel(const Options&)
    : wheel_(add<Sprite>("prize_wheel")), slots_(add<Node>()), light_(add<Sprite>("select")),
      prize_(add<Sprite>("select"))
{
    light_.visible(false).z(1);
    prize_.visible(false).z(1);
    onFrame([this](float seconds) { advance(seconds); });
}

void PrizeWheel::show(const std::vector<Items>& prizes)
{
    slots_.removeAllChildren();
    for (const Items& prize : prizes)
        slots_.add<QEIcons>(QEIcons::Options{.tips = true})
            .show({.id = prize.begin()->first, .num = prize.begin()->second})
            .size(prizeSide, prizeSide);
    arrange();
}

void PrizeWheel::arrange()
{
    const Vec2 centre = size().vec() * 0.5f;
    wheel_.pos(centre);
    const auto& all = slots_.children();
    for (std::size_t slot = 0; slot < all.size(); ++slot) {
        const double angle = 2 * std::numbers::pi * double(slot) / double(all.size());
        // Sine for x and cosine for y start at the top and go clockwise.
        all[slot]->pos(centre.x + rimRadius * float(std::sin(angle)), centre.y + rimRadius * float(std::cos(angle)));
    }
}

void PrizeWheel::light(std::size_t slot, bool isPrize)
{
    constexpr float rim = 14;
    Sprite& frame = isPrize ? prize_ : light_;
    frame.size(prizeSide + rim, prizeSide + rim);
    frame.pos(slots_.children()[slot]->pos());
    light_.visible(!isPrize);
    prize_.visible(isPrize);
}

void PrizeWheel::spinTo(int slot, std::function<void()> ended)
{
    const int slots = int(slots_.children().size());
    if (spins() || slots == 0)
        return;
    pace_ = wheelPace(slots, std::clamp(slot, 1, slots));
    ended_ = std::move(ended);
    step_ = 0, left_ = 0;
    advance(0);
}

void PrizeWheel::advance(double seconds)
{
    if (!spins())
        return;
    const std::size_t slots = slots_.children().size();
    // A long frame passes several steps, and what is left over counts for the next.
    for (left_ -= seconds; left_ <= 0 && step_ < pace_.size(); ++step_) {
        light(step_ % slots, false);
        left_ += pace_[step_];
    }
    if (left_ > 0)
        return;
    light((pace_.size() - 1) % slots, true);
    // Cleared before the call, so that `ended` may start another spin.
    pace_.clear();
    std::exchange(ended_, {})();
}

}
