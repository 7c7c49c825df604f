#pragma once

#include "lord/rules/player_picture.h"
#include "session/rules/claimable.h"
#include "shop/rules/shop.h"
#include "tower/rules/floors.h"

// What client and server say to each other about the towers, and what that pays.

namespace vq
{

// ---- The towers side by side

struct TowerEntry {
    static constexpr int ready = 1, received = 2;

    int open = 0;
    int attack = 0; // 1: it has been run today, so a new run needs a reset
    int reward = 0; // of the whole tower
    int lv = 0, star = 0;

    static void fields(auto& f)
    {
        f("open", &TowerEntry::open);
        f("attack", &TowerEntry::attack);
        f("reward", &TowerEntry::reward, within(0, received));
        f("lv", &TowerEntry::lv);
        f("star", &TowerEntry::star, within(0, 9999));
    }
};

struct TowerList {
    std::map<std::string, TowerEntry> dnf_list;
    int refresh_num = 0; // resets left

    // The number of the highest one that is open; 1 when none is.
    int highestOpen() const;
    // Those that the player gets to see, in order: the open ones and a few more.
    std::vector<std::string> inSight() const;

    static void fields(auto& f)
    {
        f("dnf_list", &TowerList::dnf_list, needed);
        f("refresh_num", &TowerList::refresh_num);
    }
};

// ---- A run up one of them

struct FloorRecord {
    std::optional<int> dc_lv;         // at which it was won in this run
    std::vector<PlayerPicture> group; // other lords who have come so far
    int video = 0;

    static void fields(auto& f)
    {
        f("dc_lv", &FloorRecord::dc_lv, orZero);
        f("group", &FloorRecord::group);
        f("video", &FloorRecord::video);
    }
};

struct TowerRun {
    static constexpr std::size_t floorsShown = 4;

    std::string type;                            // the tower
    int lv = 0, max_lv = 0;                      // floors won in this run, and ever
    std::map<std::string, FloorRecord> dnf_info; // by floor key
    int buy_num = 0, rev_num = 0;                // retries bought and used today
    int challenge_times = 0, star_num = 0;       // battles and stars of this run
    int daily_reward = 0, target_reward = 0;     // 1: one waits

    static void fields(auto& f)
    {
        f("type", &TowerRun::type, needed);
        f("lv", &TowerRun::lv, within(0, 100));
        f("max_lv", &TowerRun::max_lv, within(0, 100));
        f("dnf_info", &TowerRun::dnf_info);
        f("buy_num", &TowerRun::buy_num, within(0, 9999));
        f("rev_num", &TowerRun::rev_num, within(0, 9999));
        f("challenge_times", &TowerRun::challenge_times);
        f("star_num", &TowerRun::star_num);
        f("daily_reward", &TowerRun::daily_reward);
        f("target_reward", &TowerRun::target_reward);
    }
};

// Without a parameter it asks for the run, or for the list while there is none.
struct ViewTowers {
    std::optional<std::string> type; // enters this tower, with a reset where it needs one
    std::optional<int> d_view;       // 1: the list in any case

    static void fields(auto& f)
    {
        f("type", &ViewTowers::type);
        f("d_view", &ViewTowers::d_view);
    }
};

// Where the towers' coins are spent.
inline constexpr ShopWire towerShop{.shop = "DUNGEONSTORE",
                                    .view = "DnfAction.viewShop",
                                    .buy = "DnfAction.buyItem",
                                    .refresh = "DnfAction.resetShop",
                                    .coins = "score"};

struct OfTower {
    std::string type;
    static void fields(auto& f) { f("type", &OfTower::type, needed); }
};

// A lost battle uses up a retry, and without one he can't fight.
int retriesLeft(Tables& tables, int bought, int used);
int retryPrice(Tables& tables, int bought);

Claimable totalReward(Tables& tables, const std::string& tower, const TowerEntry& entry);

// ---- Sweeps

struct TowerSweep {
    std::optional<int> max_lv;                          // the floor that it has reached
    std::optional<std::map<std::string, Items>> reward; // what the boxes held, by floor key

    static void fields(auto& f)
    {
        f("max_lv", &TowerSweep::max_lv, within(0, 100));
        f("reward", &TowerSweep::reward, within(0, mostOfAnything));
    }
};

// What one floor has paid, or the box behind it.
struct SweptFloor {
    int floor = 0;
    bool isBox = false;
    Items item;
};
// The floors that a sweep has won, from the one above the run's last. Each pays as at the hardest difficulty.
std::vector<SweptFloor> sweptFloors(Tables& tables, const TowerRun& before, const TowerSweep& sweep);
void paySweep(Ledger& me, const TowerRun& before, const TowerSweep& sweep);

// ---- Other lords

struct Climber : PlayerPicture {
    std::string name;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &Climber::name);
    }
};

struct RankedClimber : Climber {
    std::string uid_w;
    int lv = 1;
    std::int64_t sword = 0;
    std::string dnf_type;
    int dnf_lv = 0;

    static void fields(auto& f)
    {
        Climber::fields(f);
        f("uid_w", &RankedClimber::uid_w);
        f("lv", &RankedClimber::lv);
        f("sword", &RankedClimber::sword);
        f("dnf_type", &RankedClimber::dnf_type);
        f("dnf_lv", &RankedClimber::dnf_lv);
    }
};

struct TowerRankPage {
    std::optional<int> page;
    static void fields(auto& f) { f("page", &TowerRankPage::page); }
};

struct TowerRanking {
    std::map<int, RankedClimber> rank_list;
    int page = 1, max_page = 1;
    int my_rank = 0; // 0: he has none

    static void fields(auto& f)
    {
        f("rank_list", &TowerRanking::rank_list);
        f("page", &TowerRanking::page);
        f("max_page", &TowerRanking::max_page);
        f("my_rank", &TowerRanking::my_rank);
    }
};

struct OfFloor {
    std::string dnf_type;
    int lv = 1;

    static void fields(auto& f)
    {
        f("dnf_type", &OfFloor::dnf_type, needed);
        f("lv", &OfFloor::lv, needed);
    }
};

using FloorVideos = std::map<std::string, Climber>; // by kind
inline constexpr auto bestVideo = "best";

// ---- The daily reward, and those for floors that are targets

struct TowerGift {
    static constexpr int ready = 1, received = 2;

    int fn = 0;
    Items reward;

    static void fields(auto& f)
    {
        f("fn", &TowerGift::fn);
        f("reward", &TowerGift::reward, within(0, mostOfAnything));
    }
};

struct OfTarget {
    std::string lv; // "DG5" is the fifth floor
    static void fields(auto& f) { f("lv", &OfTarget::lv, needed); }
};

}
