#pragma once

#include "session/rules/ledger.h"

// Boxes that reach every member of a guild.

namespace vq
{

struct GuildGift {
    int type = 0, index = 0;     // both together are its name
    std::int64_t time = 0;       // until then it can be taken
    std::string item;            // the box
    std::optional<Items> reward; // what was in it, once it has been opened

    bool waits(double now) const { return !reward && double(time) > now; }

    static void fields(auto& f)
    {
        f("type", &GuildGift::type);
        f("index", &GuildGift::index);
        f("time", &GuildGift::time);
        f("item", &GuildGift::item);
        f("reward", &GuildGift::reward);
    }
};
struct GuildGifts {
    std::map<int, GuildGift> data; // by index
    static void fields(auto& f) { f("data", &GuildGifts::data); }
};

struct OfGift {
    int type = 0, index = 0;

    static void fields(auto& f)
    {
        f("type", &OfGift::type, needed);
        f("index", &OfGift::index, needed);
    }
};
struct GiftOpened {
    Items reward_list;
    static void fields(auto& f) { f("reward_list", &GiftOpened::reward_list, within(0, mostOfAnything)); }
};
inline void takeGift(Ledger& me, const OfGift&, const GiftOpened& gift)
{
    me.grant(gift.reward_list);
}

}
