#include "core/chance.h"

#include <random>

namespace vq
{

namespace
{

std::mt19937& luck()
{
    thread_local std::mt19937 engine(std::random_device{}());
    return engine;
}

}

int anyFrom(int least, int most)
{
    return std::uniform_int_distribution(least, most)(luck());
}

std::uint32_t anySeed()
{
    return static_cast<std::uint32_t>(luck()());
}

void loadChance(std::uint32_t seed)
{
    luck().seed(seed);
}

}
