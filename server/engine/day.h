#pragma once

#include "core/days.h"
#include "server/engine/call.h"

// Hours, days, and what begins anew at midnight.

namespace vq::server
{

inline constexpr std::int64_t hour = 3600;

// Seconds until a moment; 0 once it has come.
inline std::int64_t secondsTo(const Call& call, std::int64_t moment)
{
    return std::max<std::int64_t>(0, moment - call.now());
}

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
