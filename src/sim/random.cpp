#include "sim/random.h"

#include <array>

namespace vq::sim
{

namespace
{
constexpr std::array<int, 100> fixedRandomNumbers{
    481, 200, 332, 263, 443, 923, 635, 710, 950, 362, 866, 804, 409, 566, 342, 603, 562, 237, 441, 791,
    583, 529, 473, 970, 991, 217, 416, 163, 501, 189, 82,  71,  271, 178, 191, 214, 210, 119, 883, 634,
    122, 401, 301, 527, 384, 45,  450, 986, 190, 21,  392, 526, 85,  727, 116, 165, 540, 579, 577, 383,
    274, 905, 657, 868, 376, 117, 626, 862, 929, 972, 175, 496, 530, 229, 811, 244, 152, 843, 57,  942,
    645, 512, 278, 647, 678, 70,  208, 329, 222, 746, 493, 258, 155, 65,  786, 150, 543, 725, 103, 644};
}

double getFixedRandom(std::int64_t n)
{
    const std::int64_t place = (n % 100 + 100) % 100;
    return (fixedRandomNumbers[static_cast<std::size_t>(place)] % 101) / 100.0;
}

double getFixedRand9_11(std::int64_t n)
{
    return 0.9 + 0.2 * getFixedRandom(n);
}

// SplitMix64, whose first numbers are already good for neighbouring seeds.
int BattleRandom::draw(int n)
{
    std::uint64_t z = state_ += 0x9E3779B97F4A7C15;
    z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
    z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
    z ^= z >> 31;
    return 1 + static_cast<int>(((z >> 32) * static_cast<std::uint64_t>(n)) >> 32);
}

}
