#pragma once

#include "core/record.h"

// How far a player has come in the campaign. The three modes stand under "no_", "el_" and "he_".

namespace vq
{

struct StageToday {
    int num = 0;   // battles
    int reset = 0; // bought resets

    static void fields(auto& f)
    {
        f("num", &StageToday::num);
        f("reset", &StageToday::reset);
    }
};

struct Campaign {
    static constexpr auto block = "dungeonView";

    template <class T>
    using ByMode = std::map<std::string, std::map<std::string, T>>;

    ByMode<int> dungeon; // stars by stage
    ByMode<StageToday> dayoff;
    ByMode<std::map<std::string, int>> box; // by chapter: the star boxes that were opened
    std::map<std::string, int> boss_reward; // by stage: 2 when its box was opened

    static void fields(auto& f)
    {
        f("dungeon", &Campaign::dungeon);
        f("dayoff", &Campaign::dayoff);
        f("box", &Campaign::box);
        f("boss_reward", &Campaign::boss_reward);
    }
};

}
