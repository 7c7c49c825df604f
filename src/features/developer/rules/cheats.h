#pragma once

#include "city/rules/army.h"
#include "lord/rules/lord.h"

// What accounts of administrators may give themselves.

namespace vq
{

struct AddProps {
    std::string item_id;
    std::int64_t num = 0;

    static void fields(auto& f)
    {
        f("item_id", &AddProps::item_id, needed);
        f("num", &AddProps::num, needed);
    }
};

struct AddedProps {
    std::map<std::string, LordEquip> equips; // the new pieces by their keys

    static void fields(auto& f) { f("equips", &AddedProps::equips); }
};

struct AddSoldiers {
    std::string soldier_id;
    int soldier_num = 0;

    static void fields(auto& f)
    {
        f("soldier_id", &AddSoldiers::soldier_id, needed);
        f("soldier_num", &AddSoldiers::soldier_num, needed);
    }
};

// Whether the player's first formation would win it.
struct StageToTry {
    std::optional<std::string> id;
    static void fields(auto& f) { f("id", &StageToTry::id); }
};

inline void addProps(Ledger& me, const AddProps& wanted, const AddedProps& added)
{
    me.grant({{wanted.item_id, wanted.num}});
    for (const auto& [key, piece] : added.equips)
        me.mine<Lord>().equip_bag.set(key, piece);
}

}
