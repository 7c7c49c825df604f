#pragma once

#include <cstdint>

// The fight's two sources of chance. Both give the same numbers on every machine, so a battle can be fought again.

namespace vq::sim
{

// Every roll for damage, critical blows, blocks, dodges and buffs reads one fixed list by step number.
double getFixedRandom(std::int64_t n);   // 0.02 to 0.99
double getFixedRand9_11(std::int64_t n); // the spread of damage: 0.904 to 1.098

// Picks the targets of skills that strike at random. It is seeded anew at every step.
class BattleRandom
{
public:
    void seed(std::uint64_t seed) { state_ = seed; }
    int draw(int n); // 1 to n

private:
    std::uint64_t state_ = 0;
};

}
