#pragma once

#include "guild/rules/tables.h"
#include "session/rules/agreed.h"
#include "tavern/rules/summon.h"

// A wheel that turns for guild honour, some times a day.

namespace vq
{

struct TreasureRules {
    static constexpr auto table = "union_lottery_general";

    int price = 0; // in honour
    int times = 0; // a day

    static void fields(auto& f)
    {
        f("price", &TreasureRules::price, needed);
        f("times", &TreasureRules::times, needed);
    }
};
inline const TreasureRules& treasureRules(Tables& tables)
{
    return tables.get<TreasureRules>().at("all");
}
// What can be won, slot by slot.
inline std::vector<PoolEntry> treasures(Tables& tables)
{
    constexpr int pool = 60;
    return prizePool(tables, pool);
}

struct TreasureTries {
    int today_num = 0, max = 0;
    std::optional<std::int64_t> honor; // that he has left

    static void fields(auto& f)
    {
        f("today_num", &TreasureTries::today_num);
        f("max", &TreasureTries::max);
        f("honor", &TreasureTries::honor);
    }
};
struct TreasureFound : TreasureTries {
    int index = 1; // its slot, from 1
    Items item_list;

    static void fields(auto& f)
    {
        TreasureTries::fields(f);
        f("index", &TreasureFound::index, within(1, 1000));
        f("item_list", &TreasureFound::item_list, within(0, mostOfAnything));
    }
};
// A turn of the wheel.
inline void takeTreasure(Ledger& me, const NoParams&, const TreasureFound& found)
{
    me.pay({{guildHonour, treasureRules(me.tables()).price}});
    me.grant(found.item_list);
    me.setHeld(guildHonour, found.honor);
}

}
