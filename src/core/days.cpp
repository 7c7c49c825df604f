/*
 * Shifts a moment by the zone and floors it to a day number, from which the other functions derive
 * midnights and weekdays.
 */
#include "core/days.h"

#include <cmath>

namespace vq
{

int serverZone()
{
    return SERVER_ZONE_MINUTES * 60;
}

std::int64_t dayOf(double moment)
{
    return std::llround(std::floor((moment + serverZone()) / secondsADay));
}

std::int64_t dayStart(double moment)
{
    return dayOf(moment) * secondsADay - serverZone();
}

std::int64_t nextDayStart(double moment)
{
    return dayStart(moment) + secondsADay;
}

std::int64_t secondsIntoDay(double moment)
{
    return std::llround(std::floor(moment)) - dayStart(moment);
}

int weekdayOf(double moment)
{
    constexpr int sinceMonday = 3; // day 0 was a Thursday
    // The remainder is negative before the epoch, hence the + 7: day -1 gives (-1 + 7 + 3) % 7 + 1
    // = 3, a Wednesday.
    return static_cast<int>((dayOf(moment) % 7 + 7 + sinceMonday) % 7) + 1;
}

std::int64_t weekStart(double moment)
{
    return dayStart(moment) - (weekdayOf(moment) - 1) * secondsADay;
}

}
