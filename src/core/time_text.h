#pragma once

#include "core/days.h"

#include <functional>
#include <string>
#include <string_view>

// Seconds as people read them, and dates of the tables as seconds.

namespace vq
{

enum class TimeForm {
    duration,     // 25:01:01, hours aren't wrapped
    hoursMinutes, // 25:01
    minuteSecond, // 01:01, without the hours
    date,         // 2017/03/07; this and the following are moments, in the player's own time zone
    dateClock,    // 2017/03/07 09:05:00
    monthDay,     // " 3/07"
    clock,        // 09:05:00
};

// Nothing left, and a moment that nobody set, is "00:00:00" in every form.
std::string getTimeString(double seconds, TimeForm form = TimeForm::duration, std::string_view dateSeparator = "/",
                          std::string_view timeSeparator = ":");

// A duration or an age in words, such as "3 days 2 hours". `text` gives the player's words for a key with two numbers.
std::string changeTimeFormat(double seconds, const std::function<std::string(const char* key, int, int)>& text);

// The moment that a table writes as "2016-12-22 00:00:00", in the server's zone. Throws for another text.
double changeTimeToSec(const std::string& text);
// How many of the server's midnights lie between two moments.
int checkTimeDifferDay(double a, double b);

}
