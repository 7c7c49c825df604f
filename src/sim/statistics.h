#pragma once

#include "sim/start_data.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace vq::sim
{

// The result of a battle: what the server judges it by, the result windows show, and a replay needs.
struct BattleStatistics {
    // What became of the team that started at one place, as far as something did.
    struct Team {
        std::optional<int> soldierDead;
        std::optional<std::string> heroDead;             // the hero's id
        std::optional<double> output;                    // all damage dealt, counted when the blow starts
        std::optional<double> soldier;                   // the soldiers' part of it
        std::optional<double> residualHp, residualAnger; // the hero's, when the team or the battle was over
    };
    using Camp = std::array<Team, 10>; // by place, 1 to 9

    std::array<Camp, 2> camps;
    std::vector<BattleReplayEvent> replay;
    std::int64_t seed = 0;
    int winner = 0;
    int time = 0;              // seconds on the wall clock; the fight itself has no clock
    std::optional<double> fps; // the display's
};

// The record as it is sent and stored.
Value writeStatistics(const BattleStatistics& statistics);

// JSON with every number in its shortest exact form, so that equal records are equal texts on every machine.
std::string writeExact(const Value& value);

}
