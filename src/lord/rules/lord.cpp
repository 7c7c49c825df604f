/*
 * Adds experience up to the last level's amount; the level follows it upwards, never down.
 */
#include "lord/rules/lord.h"

#include "core/exp_levels.h"

namespace vq
{

void gainExp(Lord& lord, const Table<LordLevel>& levels, std::int64_t gain)
{
    lord.exp = std::min(lord.exp + gain, expAt(levels, static_cast<int>(levels.size())));
    if (const int level = levelAt(levels, lord.exp); level > lord.lv)
        lord.lv = level;
}

}
