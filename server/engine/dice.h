#pragma once

#include <cstdint>
#include <limits>

namespace vq::server
{

// From now on the server's luck follows this seed: for a test that must go the same way again.
void loadDice(std::uint64_t seed);

// Luck that can be had again: the same seed throws the same, on every machine.
class Dice
{
public:
    using result_type = std::uint64_t;

    explicit Dice(std::uint64_t seed) : state_(seed) {}

    result_type operator()()
    {
        std::uint64_t mixed = state_ += 0x9e3779b97f4a7c15;
        mixed = (mixed ^ (mixed >> 30)) * 0xbf58476d1ce4e5b9;
        mixed = (mixed ^ (mixed >> 27)) * 0x94d049bb133111eb;
        return mixed ^ (mixed >> 31);
    }
    static constexpr result_type min() { return 0; }
    static constexpr result_type max() { return std::numeric_limits<result_type>::max(); }

    // A number below this one.
    std::size_t roll(std::size_t sides) { return (*this)() % sides; }
    // From 0 up to, but not including, 1.
    double share() { return double((*this)() >> 11) * 0x1p-53; }
    bool happens(double chance) { return share() < chance; }

private:
    std::uint64_t state_;
};

}
