#pragma once

#include "session/rules/ledger.h"

namespace vq
{

// The thanks for having the whole large pack.
struct PackReward {
    static constexpr auto table = "complete_res_reward";

    std::vector<Items> reward; // in the order in which they are shown

    static void fields(auto& f) { f("reward", &PackReward::reward, needed); }
};
Items packReward(Tables& tables);

struct PackRewardTold {
    Items reward_list;
    static void fields(auto& f) { f("reward_list", &PackRewardTold::reward_list, within(0, mostOfAnything)); }
};

bool hasPackReward(Ledger& me);
void takePackReward(Ledger& me, const PackRewardTold& told);

// A part of the large pack has come by itself, over this kind of network.
struct QuietLoad {
    int load = 0; // the part's number
    std::string network;

    static void fields(auto& f) { f("load", &QuietLoad::load, needed), f("network", &QuietLoad::network); }
};

}
