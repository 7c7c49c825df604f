/*
 * Writes seconds as clock text or as words, and reads a table's date back into seconds. Forms for
 * a length of time divide the seconds themselves, while forms for a moment go through the local
 * calendar. Dates of the tables are reckoned in the server's zone instead.
 */
#include "core/time_text.h"

#include "core/errors.h"

#include <algorithm>
#include <cmath>
#include <ctime>

namespace vq
{

namespace
{
constexpr double year10000 = 253402300800;
constexpr int longestAge = 14; // days
}

std::string getTimeString(double seconds, TimeForm form, std::string_view d, std::string_view t)
{
    // Put as a negation so that NaN ends here too; the upper limit keeps the year at four digits.
    if (!(seconds > 0 && seconds < year10000))
        return "00:00:00";
    const auto s = static_cast<std::time_t>(seconds);
    std::tm at{};
    localtime_r(&s, &at);
    const int year = at.tm_year + 1900, month = at.tm_mon + 1;
    switch (form) {
    case TimeForm::duration:
        return fmt::format("{:02}{}{:02}{}{:02}", s / 3600, t, s / 60 % 60, t, s % 60);
    case TimeForm::hoursMinutes:
        return fmt::format("{:02}{}{:02}", s / 3600, t, s / 60 % 60);
    case TimeForm::minuteSecond:
        return fmt::format("{:02}{}{:02}", s / 60 % 60, t, s % 60);
    case TimeForm::date:
        return fmt::format("{}{}{:02}{}{:02}", year, d, month, d, at.tm_mday);
    case TimeForm::dateClock:
        return getTimeString(seconds, TimeForm::date, d, t) + " " + getTimeString(seconds, TimeForm::clock, d, t);
    case TimeForm::monthDay:
        return fmt::format("{:2}{}{:02}", month, d, at.tm_mday);
    case TimeForm::clock:
        return fmt::format("{:02}{}{:02}{}{:02}", at.tm_hour, t, at.tm_min, t, at.tm_sec);
    }
    return {};
}

std::string changeTimeFormat(double seconds, const std::function<std::string(const char* key, int, int)>& text)
{
    // Rounds up, so 61 seconds count as 2 minutes; the cap at 1e9 keeps the result within an int.
    const int minutes = seconds > 0 ? static_cast<int>(std::ceil(std::min(seconds, 1e9) / 60)) : 0;
    const int hours = minutes / 60;
    if (hours < 1)
        return text("word_timeTips1", minutes, 0);
    // Days begin at 25 hours: 24 hours 30 minutes still come as 24 and 30.
    if (hours <= 24)
        return text("word_timeTips2", hours, minutes % 60);
    const int days = hours / 24;
    return days > longestAge ? text("word_timeTips3", longestAge, 0) : text("word_timeTips3", days, hours % 24);
}

double changeTimeToSec(const std::string& text)
{
    std::tm at{};
    const char* end = strptime(text.c_str(), "%Y-%m-%d %H:%M:%S", &at);
    if (!end || *end)
        throw DataError(fmt::format("a date like 2016-12-22 00:00:00, not \"{}\"", text));
    // timegm takes the fields as UTC; with a zone of 28800, midnight becomes 16:00 UTC of the day
    // before.
    return static_cast<double>(timegm(&at)) - serverZone();
}

int checkTimeDifferDay(double a, double b)
{
    return static_cast<int>(std::abs(dayOf(a) - dayOf(b)));
}

}
