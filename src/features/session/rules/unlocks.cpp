/*
 * Tests a feature's conditions in turn and returns the first that fails, leaving each question
 * about the player to the caller's function.
 */
#include "session/rules/unlocks.h"

namespace vq
{

Awaits awaitedBy(const FunctionUnlock& feature, FunctionRef<bool(Fact, int, const std::string&)> reaches)
{
    if (feature.open != FunctionUnlock::State::open)
        return Awaits::release;
    // SVIP stands in for the lord level only. With lord_lv 40 and svip_level 3, a player of level
    // 10 with SVIP 3 gets past this check, but still needs the task, the building and the day.
    const bool favoured = feature.svip_level > 0 && reaches(Fact::svipLevel, feature.svip_level, {});
    if (!favoured && !reaches(Fact::lordLevel, feature.lord_lv, {}))
        return Awaits::lordLevel;
    if (!feature.task_id.empty() && !reaches(Fact::taskDone, 1, feature.task_id))
        return Awaits::task;
    if (!feature.need_build.empty() && !reaches(Fact::buildingLevel, feature.build_lv, feature.need_build))
        return Awaits::building;
    if (feature.server_day > 0 && !reaches(Fact::serverDay, feature.server_day, {}))
        return Awaits::serverDay;
    return Awaits::nothing;
}

}
