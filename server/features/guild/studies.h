#pragma once

#include "guild/rules/technology.h"
#include "server/features/guild/guild.h"

namespace vq::server
{

// A guild's knowledge, and the points that its members have earned for it. The boss takes some of those.
struct Studies {
    static constexpr auto block = "guild_studies";

    bool begun = false;
    TechProgresses techs;
    std::string rising; // the technology under study
    std::int64_t risenAt = 0;
    std::int64_t points = 0;
    std::int64_t day = 0;
    std::map<std::string, std::int64_t> given, givenToday; // by uid; the latter on that day

    static void fields(auto& f)
    {
        f("begun", &Studies::begun);
        f("techs", &Studies::techs);
        f("rising", &Studies::rising);
        f("risenAt", &Studies::risenAt);
        f("points", &Studies::points);
        f("day", &Studies::day);
        f("given", &Studies::given);
        f("givenToday", &Studies::givenToday);
    }
};
Studies& studiesOf(Call& call, Guild& guild);

// A member has left.
void forgetStudies(Call& call, const Guild& guild, const std::string& uid);

}
