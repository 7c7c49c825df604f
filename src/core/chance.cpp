/*
 * Draws from one generator per thread, so loadChance fixes the sequence only for the thread that
 * calls it.
 */
#include "core/chance.h"

#include <limits>

namespace vq
{

namespace
{

Luck& luck()
{
    thread_local Luck luck;
    return luck;
}

}

int anyFrom(int least, int most)
{
    return luck().from(least, most);
}

std::uint32_t anySeed()
{
    return luck().from<std::uint32_t>(0, std::numeric_limits<std::uint32_t>::max());
}

void loadChance(std::uint64_t seed)
{
    luck().load(seed);
}

}
