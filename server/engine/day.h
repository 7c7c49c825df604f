#pragma once

#include "core/days.h"
#include "server/engine/call.h"

// Hours and days, and what begins anew at midnight.

namespace vq::server
{

inline constexpr std::int64_t hour = 3600;

using vq::dayOf;
inline std::int64_t dayOf(const Call& call)
{
    return dayOf(double(call.now()));
}

// Whether the day that a record remembers is over. From now on it remembers this one.
inline bool isNewDay(const Call& call, std::int64_t& day)
{
    const std::int64_t today = dayOf(call);
    return std::exchange(day, today) != today;
}

}
