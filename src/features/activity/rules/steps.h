#pragma once

#include "session/rules/claimable.h"

namespace vq
{

enum class StepState { ready, locked, taken, ended };

// One step of an activity: what it asks, how far the player has come, and what he gets for it. Replies have codes of
// their own for how a step stands. The record that reads a reply turns them into these, and nobody else knows them.
struct ActivityStep {
    int index = 1;                       // by which it is claimed
    std::int64_t target = 1;             // a level, a day, diamonds
    std::optional<std::int64_t> reached; // of the target, where a bar shows it
    Items rewards;
    StepState state = StepState::locked;
    std::optional<double> until;      // on the server's clock: a locked one opens then, a ready one is lost
    std::optional<std::int64_t> left; // rewards that are left, where all players share them

    // Whether it calls for the player.
    bool waits() const { return state == StepState::ready && left.value_or(1) > 0; }

    static void fields(auto& f)
    {
        f("index", &ActivityStep::index);
        f("target", &ActivityStep::target);
        f("reached", &ActivityStep::reached);
        f("rewards", &ActivityStep::rewards);
        f("state", &ActivityStep::state);
        f("until", &ActivityStep::until);
        f("left", &ActivityStep::left);
    }
    bool operator==(const ActivityStep&) const = default;
};
// For a list that shows them.
std::map<int, ActivityStep> byIndex(std::vector<ActivityStep> steps);

}
