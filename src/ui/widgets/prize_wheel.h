#pragma once

#include "session/rules/ledger.h"
#include "ui/icons/icon.h"

namespace vq
{

// How long the light stays at each slot that it passes, until it has gone round seven times and stands at this one:
// faster and faster, and slower again over the last eight. Slots count from 1.
std::vector<double> wheelPace(int slots, int slot);

// Prizes on the rim of a wheel. A light runs round, and stops at the one that the server has drawn:
//
//     wheel.show({{"D", 50}, {"SPD2", 1}, ...});
//     wheel.spinTo(answer.index, [this] { showRewards(game, {answer.item_list}); });
//
// What stands in the middle is the layout's business.
class PrizeWheel : public Node
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit PrizeWheel(const Options& = {});

    // One each, from the top and clockwise.
    void show(const std::vector<Items>& prizes);
    // `ended` follows when the light stands, unless the wheel has gone.
    void spinTo(int slot, std::function<void()> ended);
    bool spins() const { return !pace_.empty(); }

protected:
    void onResize() override { arrange(); }

private:
    void arrange();
    void advance(double seconds);
    void light(std::size_t slot, bool isPrize);

    Sprite& wheel_;
    Node& slots_;
    Sprite &light_, &prize_;
    std::vector<double> pace_; // of the spin under way
    std::size_t step_ = 0;
    double left_ = 0; // until the next step
    std::function<void()> ended_;
};

}
