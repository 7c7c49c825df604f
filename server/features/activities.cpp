/*
 * Works out where a player stands in an activity and pays each step once. A feature takes the
 * stored course from courseOf, has stepOf set the state of its steps anew, and passes both to
 * claimStep, which refuses, or marks the step in the course and grants its rewards. States aren't
 * stored, so a changed target takes effect at the next look.
 */
#include "server/features/activities.h"

#include "core/days.h"

namespace vq::server
{

namespace
{

struct ActivityCourses {
    static constexpr auto block = "activityCourses";
    std::map<std::string, ActivityCourse> courses;
    static void fields(auto& f) { f("courses", &ActivityCourses::courses); }
};

}

std::int64_t ActivityCourse::lastTaken() const
{
    std::int64_t last = 0;
    for (const auto& [index, moment] : taken)
        last = std::max(last, moment);
    return last;
}

ActivityCourse& courseOf(Call& call, const std::string& activity)
{
    return call.mine<ActivityCourses>().courses[activity];
}

bool isDoubled(Call& call)
{
    constexpr int saturday = 6;
    return weekdayOf(static_cast<double>(call.now())) >= saturday;
}

ActivityStep stepOf(const ActivityCourse& course, ActivityStep step)
{
    // Taken goes first, so a claimed step stays taken even if its target rises. With target 10, 9
    // is locked and 10 is ready; a missing reached counts as 0.
    step.state = course.taken.contains(step.index)         ? StepState::taken
                 : step.reached.value_or(0) >= step.target ? StepState::ready
                                                           : StepState::locked;
    return step;
}

Items claimStep(Call& call, ActivityCourse& course, const std::vector<ActivityStep>& steps, int index)
{
    const auto step = std::ranges::find(steps, index, &ActivityStep::index);
    call.require(step != steps.end());
    call.require(step->state != StepState::taken, "claim_taken");
    call.require(step->state != StepState::ended, "activity_alreadyEnd");
    call.require(step->left.value_or(1) > 0, "activity_none_left");
    call.require(step->state == StepState::ready, "claim_locked");
    course.taken[index] = call.now();
    call.grant(step->rewards);
    return step->rewards;
}

}
