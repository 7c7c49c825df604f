#pragma once

#include <cmath>
#include <cstdint>

// Whole amounts from rates, which are decimal fractions: what is meant to be whole may lie a hair beside it.

namespace vq
{

inline constexpr double hair = 1e-6;

inline std::int64_t down(double amount)
{
    return std::int64_t(std::floor(amount + hair));
}

inline std::int64_t up(double amount)
{
    return std::int64_t(std::ceil(amount - hair));
}

}
