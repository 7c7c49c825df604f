/*
 * Holds the data shapes for the medal ranking and the settings of the island shop. Each struct
 * lists its members once in a fields function that pairs a name with a member. Only the reward row
 * marks its field as needed; the others leave their fields unmarked.
 */
#pragma once

#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"
#include "shop/rules/shop.h"

// Who has most medals, and the shop where the islands' coins are spent.

namespace vq
{

struct IslandRankPage {
    static constexpr int allRealms = 2;

    // A request made without arguments asks for page 1 of type 2.
    int page = 1, type = allRealms;

    static void fields(auto& f)
    {
        f("page", &IslandRankPage::page);
        f("type", &IslandRankPage::type);
    }
};

struct IslandRanking {
    struct Row {
        std::string uid_w, name;
        int rank = 0, lv = 1;
        std::int64_t sword = 0, num = 0; // num: his medals

        static void fields(auto& f)
        {
            f("uid_w", &Row::uid_w), f("name", &Row::name), f("rank", &Row::rank), f("lv", &Row::lv);
            f("sword", &Row::sword), f("num", &Row::num);
        }
    };

    int page = 1, total_page = 1;
    // Empty as long as no place is given, so check it before reading.
    std::optional<int> myRank;
    // The map keeps its keys in order, so a walk through it goes from the first place down.
    std::map<int, Row> rank; // by place
    std::int64_t nowtime = 0;

    static void fields(auto& f)
    {
        f("page", &IslandRanking::page), f("total_page", &IslandRanking::total_page);
        f("myRank", &IslandRanking::myRank), f("rank", &IslandRanking::rank), f("nowtime", &IslandRanking::nowtime);
    }
};

// What the first places of a ranking are paid, for each cup.
struct RankReward {
    static constexpr auto table = "isres_reward";
    Items for_cup;
    static void fields(auto& f) { f("for_cup", &RankReward::for_cup, needed); }
};

// Designated initializers must follow the order in which ShopWire declares its members.
inline constexpr ShopWire worldShop{.shop = "ISRESSTORE",
                                    .view = "ResourceIslandAction.worldShop",
                                    .buy = "ResourceIslandAction.buyItem",
                                    .renewal = "ResourceIslandAction.resetShop",
                                    .coins = "world_score",
                                    .byItem = true};

}
