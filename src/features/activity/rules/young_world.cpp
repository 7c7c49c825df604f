/*
 * Reads from the basic information whether the world is young, and scales the diamonds of a reward
 * by a factor from the table. The scaling doesn't check for a young world itself.
 */
#include "activity/rules/young_world.h"

namespace vq
{

bool isYoungWorld(const Value& basicInfo)
{
    const auto told = basicInfo.find("reward_coefficient");
    return told != basicInfo.end() && readWire<int>(*told, "reward_coefficient") == 1;
}

Items withFewerDiamonds(Tables& tables, const char* rewarded, Items reward)
{
    const YoungWorld* row = tables.get<YoungWorld>().find(rewarded);
    // With a factor of 0.5, 50 diamonds become 25 and 5 become 3, as halves round up. Without a
    // row or diamonds the reward stays as it is.
    if (const auto diamonds = reward.find("D"); row && diamonds != reward.end())
        diamonds->second = std::llround(static_cast<double>(diamonds->second) * row->diamond_coefficient);
    return reward;
}

}
