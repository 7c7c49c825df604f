/*
 * Works out experience, stars and revival prices from table rows; starsOf finds its answer by
 * trying expForStars star by star.
 */
#include "guild/rules/tables.h"

#include <cmath>

namespace vq
{

namespace
{

// The part of a level's experience that each star takes, in rows "1" to "5".
struct StarRate {
    static constexpr auto table = "union_technology_exprate";
    double rate = 0;
    static void fields(auto& f) { f("rate", &StarRate::rate, needed); }
};

}

std::int64_t GuildTechnology::expBefore(int level) const
{
    std::int64_t sum = 0;
    // The level itself counts: needs of 100, 200 and 300 give 300 for level 2.
    for (const auto& [number, row] : levels)
        if (number <= level)
            sum += row.exp_need;
    return sum;
}

std::int64_t expForStars(Tables& tables, const GuildTechLevel& level, int stars)
{
    // The last star takes exp_need itself, whatever the rates add up to.
    if (stars >= GuildTechnology::stars)
        return level.exp_need;
    double part = 0;
    for (int star = 1; star <= stars; ++star)
        part += tables.get<StarRate>().at(std::to_string(star)).rate;
    return std::llround(part * double(level.exp_need));
}

int starsOf(Tables& tables, const GuildTechLevel& level, std::int64_t exp)
{
    int stars = 0;
    while (stars < GuildTechnology::stars && exp >= expForStars(tables, level, stars + 1))
        ++stars;
    return stars;
}

int GuildBossRules::priceFor(int wait) const
{
    // The first match wins, so the longest wait must come first. With brackets at 600 and 0, a
    // wait of 600 takes the second.
    const auto bracket =
        std::ranges::find_if(revive_price, [&](const RevivePrice& it) { return it.remain_time < wait; });
    return bracket == revive_price.end() ? 0 : bracket->D;
}

}
