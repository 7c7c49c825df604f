#pragma once

#include <string>

namespace vq
{

// When something is to be had, with both its ends.
struct SeasonTimes {
    double begins = 0, ends = 0;

    bool isOn(double moment) const { return begins <= moment && moment <= ends; }
};

// What a table writes as "2016-12-22 00:00:00" and "2017-01-05 00:00:00"; without the one or the other it has no end on
// that side. Without their years, "12-22 00:00:00" and "01-05 00:00:00", it comes back every year, and this is the
// season that runs at that moment, or else the next one.
SeasonTimes seasonAt(const std::string& begin, const std::string& end, double moment);

}
