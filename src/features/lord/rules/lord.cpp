/*
 * Raises a lord's experience no further than where the last level begins, and picks the ids of
 * what he is seen in.
 */
#include "lord/rules/lord.h"

#include "core/exp_levels.h"
#include "lord/rules/fashion.h"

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

LordLook lookOf(const Lord& lord)
{
    // Fashion 2001 gives 2000, so the defaults are 2001 and 2101; other values are held to figures
    // 1 to 3.
    const int figure = std::clamp(lord.fashion / 1000, 1, 3) * 1000;
    const auto worn = [&](int site, int otherwise) {
        const int id = lord.dressOn.get(site);
        return id > 0 ? id : otherwise;
    };
    return {worn(clothesSite, figure + 1), worn(swordSite, figure + 101), worn(wingSite, 0)};
}

}
