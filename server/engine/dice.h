#pragma once

#include <cstdint>

namespace vq::server
{

// From now on the server's luck follows this seed: for a test that must go the same way again.
void loadDice(std::uint64_t seed);

}
