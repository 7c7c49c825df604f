#pragma once

#include "session/rules/ledger.h"

// Who has paid for most diamonds in a week. Nobody learns another's name, and only those at the top see what the others
// have spent.

namespace vq
{

struct TopUpRanking {
    static constexpr auto block = "AccumulatedRankReward";

    struct Place {
        int rank = 0;
        std::string uid;
        std::int64_t num = 0; // diamonds

        static void fields(auto& f)
        {
            f("rank", &Place::rank);
            f("uid", &Place::uid);
            f("num", &Place::num, within(0, mostOfAnything));
        }
    };
    struct Reward {
        Items reward;
        static void fields(auto& f) { f("reward", &Reward::reward, within(0, mostOfAnything)); }
    };

    std::int64_t my_num = 0;
    int my_rank = 0, last_my_rank = 0; // 0 for none
    std::map<int, Place> rank_list, last_rank_list;
    std::int64_t last_reward_time = 0;
    std::map<int, Reward> top_reward;
    std::int64_t end_time = 0;

    static void fields(auto& f)
    {
        f("my_num", &TopUpRanking::my_num, within(0, mostOfAnything));
        f("my_rank", &TopUpRanking::my_rank);
        f("last_my_rank", &TopUpRanking::last_my_rank);
        f("rank_list", &TopUpRanking::rank_list);
        f("last_rank_list", &TopUpRanking::last_rank_list);
        f("last_reward_time", &TopUpRanking::last_reward_time);
        f("top_reward", &TopUpRanking::top_reward);
        f("end_time", &TopUpRanking::end_time);
    }
};

// "***4567": all but its first three signs.
std::string maskedUid(const std::string& uid);
// Whether somebody in a place of his own sees what another one has spent.
bool showsAmount(int own, int rank);

}
