#include "lord/rules/lord.h"

namespace vq
{

void gainExp(Lord& lord, const Table<LordLevel>& levels, std::int64_t gain)
{
    std::int64_t exp = lord.exp + gain;
    int level = lord.lv;
    const LordLevel* next = nullptr;
    while ((next = levels.find(fmt::format("lordlv_{}", level + 1))) && next->exp_need <= exp)
        ++level;
    if (!next)
        exp = levels.at(fmt::format("lordlv_{}", level)).exp_need;
    lord.exp = exp;
    if (level != lord.lv)
        lord.lv = level;
}

}
