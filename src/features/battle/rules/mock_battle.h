#pragma once

#include "core/tables.h"

namespace vq
{

// A camp of heroes as players usually have them, each with twelve soldiers.
struct MockCamp {
    std::vector<std::string> heroes; // for the places 1, 2, 3 ...; an empty id leaves its place free
    int level = 40;
    std::vector<std::string> lordSkills;
    double soldierHealth = 1; // a factor
};

// Start data that is nobody's army: for the prologue, the tour, for tests and for measurements.
Value mockBattle(Tables& tables, const MockCamp& own, const MockCamp& enemy, int seed = 10);

}
