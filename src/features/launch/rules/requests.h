#pragma once

#include "session/rules/ledger.h"

// What client and server say to each other about a launch, its opening days and codes.

namespace vq
{

// ---- Activities

struct ClaimLaunch {
    std::string type; // the activity's key
    int index = 1;

    static void fields(auto& f)
    {
        f("type", &ClaimLaunch::type, needed);
        f("index", &ClaimLaunch::index, needed);
    }
};

struct LaunchWon {
    Items item_list;
    static void fields(auto& f) { f("item_list", &LaunchWon::item_list, within(0, mostOfAnything)); }
};
template <class Asked>
void takeLaunchWon(Ledger& me, const Asked&, const LaunchWon& won)
{
    me.grant(won.item_list);
}

// ---- Opening days

// A day of the world's first month on which everybody gets something, by its number in the list.
struct OpeningDay {
    static constexpr auto table = "server_start";

    int day = 1; // the first is that on which the world was opened
    Items reward;

    static void fields(auto& f)
    {
        f("day", &OpeningDay::day, needed);
        f("reward", &OpeningDay::reward, needed);
    }
};

struct OpeningDays {
    static constexpr int ahead = 0, ready = 1, taken = 2, expired = 3;

    std::map<int, int> list;   // how each of them stands
    std::int64_t overTime = 0; // seconds until today ends

    static void fields(auto& f)
    {
        f("list", &OpeningDays::list);
        f("overTime", &OpeningDays::overTime, within(0, 1'000'000'000));
    }
};

struct ClaimOpeningDay {
    int index = 1;
    static void fields(auto& f) { f("index", &ClaimOpeningDay::index, needed); }
};

// ---- Codes

// A gift's code, or that of a friend who has invited the player.
struct EnterCode {
    static constexpr int ofFriend = 1;

    std::optional<int> type;
    std::string code;

    static void fields(auto& f)
    {
        f("type", &EnterCode::type);
        f("code", &EnterCode::code, needed);
    }
};

}
