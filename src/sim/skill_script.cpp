#include "sim/skill_script.h"

#include "sim/constants.h"

#include <algorithm>

namespace vq::sim
{

double getDuration1To2(const SkillScript& script)
{
    return script.steps[0].next.value_or(0) * frameTime;
}

// The additions are agreed between client and server: keep their order.
double getPlayingTime(const SkillScript& script, int firstStep, Point from, Point to)
{
    constexpr std::size_t lastStep = 10;
    double total = 0;
    for (auto i = static_cast<std::size_t>(firstStep); i <= std::min(script.steps.size(), lastStep); ++i) {
        const ScriptStep& step = script.steps[i - 1];
        if (step.hitTrigger)
            return total + *step.hitTrigger * frameTime;
        if (step.id.empty() && !step.next) {
            total += step.delay;
        } else if (step.action != ScriptAction::none && step.speed != 0) {
            total += getDistanceByPoints(step.startPos.value_or(from), to) / step.speed;
        } else if (step.next) {
            total += *step.next * frameTime * step.repeatTimes;
        }
    }
    return total;
}

}
