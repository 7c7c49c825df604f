/*
 * Checks the writing of durations, dates and ages, the reading of date texts, and the reckoning of
 * days and weeks. Moments are seconds since 1970 held in a double, so fractions, NaN and huge
 * values can occur. Moments are written in the local time zone, while date texts are read in the
 * server's.
 */
#include "core/errors.h"
#include "core/time_text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <ctime>

namespace vq
{

TEST(TimeText, writesDurationsAndMoments)
{
    // POSIX counts zones westward, so -5:30 lies east of UTC and 08:05:05 is written as 13:35:05.
    // The C library takes up the change with tzset.
    setenv("TZ", "IST-5:30", 1);
    tzset();
    const double march7 = 1488873905; // 2017-03-07 08:05:05 UTC
    // 90061 seconds are 25:01:01, of which minuteSecond drops the hours. Negative, NaN and
    // unrepresentable moments give zeros.
    const std::tuple<double, TimeForm, const char*> cases[] = {
        {90061, TimeForm::duration, "25:01:01"},  {90061.9, TimeForm::hoursMinutes, "25:01"},
        {march7, TimeForm::date, "2017/03/07"},   {march7, TimeForm::dateClock, "2017/03/07 13:35:05"},
        {march7, TimeForm::monthDay, " 3/07"},    {march7, TimeForm::clock, "13:35:05"},
        {90061, TimeForm::minuteSecond, "01:01"}, {0, TimeForm::minuteSecond, "00:00:00"},
        {-5, TimeForm::date, "00:00:00"},         {NAN, TimeForm::duration, "00:00:00"},
        {1e300, TimeForm::date, "00:00:00"},
    };
    for (const auto& [seconds, form, text] : cases)
        EXPECT_EQ(getTimeString(seconds, form), text) << seconds;
    EXPECT_EQ(getTimeString(march7, TimeForm::dateClock, "-", "."), "2017-03-07 13.35.05");
}

TEST(TimeText, writesAgesInWords)
{
    const auto words = [](const char* key, int a, int b) { return fmt::format("{} {} {}", key, a, b); };
    // Minutes are rounded up before the unit is chosen: 3541 seconds make 60 minutes and so one
    // hour. Ages stop at 14 days.
    const std::pair<double, const char*> cases[] = {
        {-1, "word_timeTips1 0 0"},        {59, "word_timeTips1 1 0"},
        {3541, "word_timeTips2 1 0"},      {24.5 * 3600, "word_timeTips2 24 30"},
        {25 * 3600, "word_timeTips3 1 1"}, {20 * 86400, "word_timeTips3 14 0"},
        {1e300, "word_timeTips3 14 0"},
    };
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(changeTimeFormat(seconds, words), text) << seconds;
}

TEST(TimeText, readsDatesInTheServersTimeZone)
{
    // The number is this date read as UTC, so the server's offset is taken off.
    EXPECT_EQ(changeTimeToSec("2016-12-22 00:00:00"), 1482364800 - serverZone());
    for (const char* text : {"", "2016-12-22", "2016-12 00:00:00", "2016-12-22 00:00:00x", "2016-13-22 00:00:00"})
        EXPECT_THROW(changeTimeToSec(text), DataError) << text;

    const double lastSecond = changeTimeToSec("2016-12-31 23:59:59");
    EXPECT_EQ(checkTimeDifferDay(lastSecond, lastSecond + 1), 1);
    // This goes back to 00:00:00 of the same day, so no day lies between, while a single second
    // over midnight makes one.
    EXPECT_EQ(checkTimeDifferDay(lastSecond, lastSecond - secondsADay + 1), 0);
}

TEST(Days, beginAtTheServersMidnight)
{
    // The half second puts Sunday past its last whole second, where rounding up would already give
    // Monday.
    const double monday = changeTimeToSec("2016-12-19 00:00:00"), sunday = changeTimeToSec("2016-12-25 23:59:59") + 0.5;
    EXPECT_EQ(dayStart(monday), monday);
    EXPECT_EQ(nextDayStart(monday - 0.5), monday);
    EXPECT_EQ(dayOf(sunday) - dayOf(monday), 6);
    EXPECT_EQ(secondsIntoDay(sunday), secondsADay - 1);
    EXPECT_EQ(weekdayOf(monday), 1);
    // Sunday closes the week as 7, not 0, so its week began six days earlier.
    EXPECT_EQ(weekdayOf(sunday), 7);
    EXPECT_EQ(weekStart(sunday), monday);
    EXPECT_EQ(weekStart(sunday + 1), monday + 7 * secondsADay);
}

}
