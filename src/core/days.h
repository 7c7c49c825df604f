#pragma once

#include <cstdint>

// The server's days decide when counters begin anew and sales end, wherever the player is. Client and server count
// them with these functions, in the zone that the build names (VORQUILL_SERVER_ZONE). A moment is seconds since the
// epoch on the server's clock.

namespace vq
{

inline constexpr std::int64_t secondsADay = 86400;

// How many seconds the server's clocks are ahead of UTC.
int serverZone();

// The number of a moment's day: equal for two moments of one day, and one more for each midnight between them.
std::int64_t dayOf(double moment);
// The midnight with which the day began, and the one with which it ends.
std::int64_t dayStart(double moment);
std::int64_t nextDayStart(double moment);
// What the server's clocks show: 0 at midnight.
std::int64_t secondsIntoDay(double moment);

// 1 for Monday to 7 for Sunday.
int weekdayOf(double moment);
// The midnight with which the week's Monday began.
std::int64_t weekStart(double moment);

}
