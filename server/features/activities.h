#pragma once

#include "activity/rules/steps.h"
#include "server/engine/call.h"

namespace vq::server
{

// All that the server keeps of one activity for one player. Steps and their states are worked out from it at every
// look:
//
//     std::vector<ActivityStep> stepsOf(Call& call)
//     {
//         ActivityCourse& course = courseOf(call, "growth");
//         const int lv = call.mine<Lord>().lv;
//         std::vector<ActivityStep> steps;
//         for (const auto& [level, row] : call.table<RewardConditions>().at(byLevel))
//             steps.push_back(stepOf(course, {.index = level, .target = level, .reached = lv, .rewards = row.reward}));
//         return steps;
//     }
//
//     claimStep(call, courseOf(call, "growth"), stepsOf(call), order.index); // refuses, or grants and marks
struct ActivityCourse {
    std::int64_t began = 0;            // when it began for him; 0 before he has seen it
    std::int64_t measure = 0;          // what the activity counts by itself
    std::map<int, std::int64_t> taken; // the steps that he has claimed, and when

    std::int64_t lastTaken() const; // when he claimed the last of them; 0 before any

    static void fields(auto& f)
    {
        f("began", &ActivityCourse::began);
        f("measure", &ActivityCourse::measure);
        f("taken", &ActivityCourse::taken);
    }
};
// By a name of the activity's own.
ActivityCourse& courseOf(Call& call, const std::string& activity);

// On Saturdays and Sundays stages drop twice as much, and what comes for staying is doubled.
bool isDoubled(Call& call);

// Fills in how a step stands, by what is reached of its target and whether it was claimed.
ActivityStep stepOf(const ActivityCourse& course, ActivityStep step);
// Gives what a step brings, once. Answers nothing: each reply has fields of its own.
Items claimStep(Call& call, ActivityCourse& course, const std::vector<ActivityStep>& steps, int index);

}
