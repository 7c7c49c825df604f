/*
 * Turns a table's two time texts into seconds, and for a yearly season finds the first year whose
 * season isn't over yet.
 */
#include "core/season.h"

#include "core/time_text.h"

#include <ctime>
#include <fmt/format.h>
#include <limits>

namespace vq
{

namespace
{

int yearOf(double moment)
{
    const auto shown = static_cast<std::time_t>(moment) + serverZone();
    std::tm at{};
    gmtime_r(&shown, &at);
    return at.tm_year + 1900;
}

}

SeasonTimes seasonAt(const std::string& begin, const std::string& end, double moment)
{
    constexpr std::string_view withoutYear = "12-22 00:00:00";
    constexpr double never = std::numeric_limits<double>::infinity();
    if (begin.size() != withoutYear.size() || end.size() != withoutYear.size())
        return {begin.empty() ? -never : changeTimeToSec(begin), end.empty() ? never : changeTimeToSec(end)};
    // Both texts have the same width, so comparing them as text compares the dates: "01-05" before
    // "12-22" means that the season ends in the following year.
    const int intoTheNext = end < begin ? 1 : 0;
    // On 2017-01-03 a season from 12-22 to 01-05 is tried from 2016 first and still runs. On
    // 2017-01-10 that one is over, and the one from 2017-12-22 is returned.
    for (int year = yearOf(moment) - intoTheNext;; ++year) {
        const SeasonTimes season{changeTimeToSec(fmt::format("{}-{}", year, begin)),
                                 changeTimeToSec(fmt::format("{}-{}", year + intoTheNext, end))};
        if (moment <= season.ends || year > yearOf(moment))
            return season;
    }
}

}
