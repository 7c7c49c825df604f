#pragma once

#include "city/rules/town.h"

namespace vq
{

// A kind of building that the player may choose for a free slot, now or later.
struct BuildChoice {
    std::string build_id;
    int unlock_lv = 1; // of the castle
    int lord_lv = 1;
    int build_num = 0; // how many more may stand then
};

// Those that can be built soonest first. A kind of which no more will ever be allowed is left out.
std::vector<BuildChoice> choicesFor(const Town& town, SlotType type);

}
