/*
 * Sorts steps by the index under which they are claimed.
 */
#include "activity/rules/steps.h"

namespace vq
{

std::map<int, ActivityStep> byIndex(std::vector<ActivityStep> steps)
{
    std::map<int, ActivityStep> sorted;
    // Of two steps with the same index the first stays, as `emplace` doesn't overwrite.
    for (ActivityStep& step : steps)
        sorted.emplace(step.index, std::move(step));
    return sorted;
}

}
