#pragma once

#include "session/rules/ledger.h"

namespace vq
{

// Servers may call a world young, in which some rewards hold fewer diamonds.
struct YoungWorld {
    static constexpr auto table = "new_sever_coefficient";
    static constexpr auto growth = "1", starBoxes = "2"; // what is rewarded

    double diamond_coefficient = 1;
    static void fields(auto& f) { f("diamond_coefficient", &YoungWorld::diamond_coefficient, needed); }
};
// Whether the basic information says so.
bool isYoungWorld(const Value& basicInfo);
Items withFewerDiamonds(Tables& tables, const char* rewarded, Items reward);

}
