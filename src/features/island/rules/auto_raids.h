#pragma once

#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"

// Raids that run by themselves, one after the other, on whoever is clearly weaker.

namespace vq
{

struct RaidTarget : PlayerPicture {
    static constexpr auto guards = "NPC"; // their name, when nobody leads them

    std::string name, uid_w;
    std::int64_t sword = 0;
    int lv = 1;
    Items reward;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("name", &RaidTarget::name), f("uid_w", &RaidTarget::uid_w), f("sword", &RaidTarget::sword);
        f("lv", &RaidTarget::lv), f("reward", &RaidTarget::reward, within(0, mostOfAnything));
    }
};

struct RaidList {
    std::int64_t my_sword = 0;              // the power of the army, which sinks when soldiers are missing
    std::map<std::string, int> soldier;     // fit for battle, by the number of their kind
    std::map<std::string, RaidTarget> list; // by point

    static void fields(auto& f)
    {
        f("my_sword", &RaidList::my_sword, within(0, mostOfAnything));
        f("soldier", &RaidList::soldier);
        f("list", &RaidList::list);
    }
};

// Whether the player wins almost every time: the foe has at most seven tenths of his power.
inline bool isRaidSafe(std::int64_t own, std::int64_t foe)
{
    return foe * 10 <= own * 7;
}

}
