#pragma once

#include "server/engine/call.h"

namespace vq::server
{

// Whether something with this chance, from 0 to 1, comes about now.
inline bool happens(double chance)
{
    constexpr std::size_t sides = 1'000'000;
    return static_cast<double>(Call::roll(sides)) < chance * sides;
}

}
