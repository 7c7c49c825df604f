#include "sim/battle_field.h"

namespace vq::sim
{

// The additions are agreed between client and server: keep their order.
double playingTime(const SkillScript& script, int firstStep, Point from, Point to)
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
            const Point start = step.startPos ? Point{step.startPos->x, step.startPos->y} : from;
            total += getDistanceByPoints(start, to) / step.speed;
        } else if (step.next) {
            total += *step.next * frameTime * step.repeatTimes;
        }
    }
    return total;
}

}
