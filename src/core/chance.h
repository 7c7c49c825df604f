#pragma once

#include <cstdint>

// Chance for what is only seen: where a stroller goes, how sparks fly. Nothing secret and nothing that counts may
// rest on it.

namespace vq
{

// Both ends included.
int anyFrom(int least, int most);
// For whoever draws very often from an engine of his own.
std::uint32_t anySeed();

// From now on this thread's chance follows the seed, so that a script goes the same way again.
void loadChance(std::uint32_t seed);

}
