#include "lord/rules/lord.h"

#include "core/exp_levels.h"

namespace vq
{

std::int64_t gainExp(Lord& lord, const Table<LordLevel>& levels, std::int64_t gain)
{
    gain = std::min(gain, expAt(levels, static_cast<int>(levels.size())) - lord.exp);
    lord.exp = lord.exp + gain;
    if (const int level = levelAt(levels, lord.exp); level > lord.lv)
        lord.lv = level;
    return gain;
}

}
