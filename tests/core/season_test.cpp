/*
 * Checks that seasonAt picks, from two date texts and a moment, the run that is on or comes next.
 * Texts with a year give one run, those without give one each year, which may cross New Year.
 */
#include "core/season.h"
#include "core/time_text.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(SeasonTimes, comesOnceWithAYearAndEveryYearWithout)
{
    struct Case {
        const char *begin, *end, *now;
        bool isOn;
        const char* ends; // of the one that runs or comes next
    };
    const char *winter = "12-22 00:00:00", *epiphany = "01-05 00:00:00";
    // The end itself still belongs to the season, and one second later the next year's run is
    // given. A dated run that is over keeps its old end.
    const Case cases[] = {
        {"2016-12-22 00:00:00", "2017-01-05 00:00:00", "2017-01-05 00:00:00", true, "2017-01-05 00:00:00"},
        {"2016-12-22 00:00:00", "2017-01-05 00:00:00", "2027-01-01 00:00:00", false, "2017-01-05 00:00:00"},
        {winter, epiphany, "2026-12-22 00:00:00", true, "2027-01-05 00:00:00"},
        {winter, epiphany, "2027-01-05 00:00:00", true, "2027-01-05 00:00:00"},
        {winter, epiphany, "2027-01-05 00:00:01", false, "2028-01-05 00:00:00"},
        {"07-07 00:00:00", "08-06 00:00:00", "2027-08-07 00:00:00", false, "2028-08-06 00:00:00"},
    };
    for (const Case& it : cases) {
        const double now = changeTimeToSec(it.now);
        EXPECT_EQ(seasonAt(it.begin, it.end, now).isOn(now), it.isOn) << it.now;
        EXPECT_EQ(seasonAt(it.begin, it.end, now).ends, changeTimeToSec(it.ends)) << it.now;
    }
    EXPECT_TRUE(seasonAt("", "", 0).isOn(0));
}

}
