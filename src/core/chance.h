#pragma once

#include <cstdint>
#include <random>

namespace vq
{

// Random numbers, which differ in each run until a seed is given.
class Luck
{
public:
    // Both ends included.
    template <class Whole>
    Whole from(Whole least, Whole most)
    {
        return std::uniform_int_distribution<Whole>(least, most)(engine_);
    }
    // From now on it goes the way of this seed, so that a script sees the same again.
    void load(std::uint64_t seed) { engine_.seed(seed); }

private:
    std::mt19937_64 engine_{std::random_device{}()};
};

// Chance for what is only seen: where a stroller goes, how sparks fly. Nothing secret and nothing that counts may
// rest on it.

int anyFrom(int least, int most);
// A seed for a generator of one's own, for whoever needs very many numbers.
std::uint32_t anySeed();

void loadChance(std::uint64_t seed);

}
