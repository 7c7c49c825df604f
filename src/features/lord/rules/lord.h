#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "core/table.h"

namespace vq
{

// One piece of the lord's equipment. It keeps its key (`eq_idu`) for life, wherever it lies and whatever it becomes.
struct LordEquip {
    std::string id;
    int streng = 0;                 // how often it was strengthened
    int gem_s = 0;                  // how far its sockets are forged
    std::map<int, std::string> gem; // by socket, from 1
    std::string eq_idu;             // only while it is worn: in the bag the key tells

    static void fields(auto& f)
    {
        f("id", &LordEquip::id, needed, orZero);
        f("streng", &LordEquip::streng);
        f("gem_s", &LordEquip::gem_s);
        f("gem", &LordEquip::gem, orZero);
        f("eq_idu", &LordEquip::eq_idu);
    }
};

struct OwnedFashion {
    int strength = 0;
    static void fields(auto& f) { f("strength", &OwnedFashion::strength); }
};

struct PeerageInfo {
    int peerageLv = 0;
    int isShow = 0;

    static void fields(auto& f)
    {
        f("peerageLv", &PeerageInfo::peerageLv);
        f("isShow", &PeerageInfo::isShow);
    }
};

// The player's avatar.
struct Lord {
    static constexpr auto block = "lord";

    std::string uid; // the player's id everywhere; his world stands behind a "_"
    Observable<std::string> name;
    Observable<std::int64_t> exp{0}; // all of it, since level 1
    Observable<int> lv{1};
    Observable<std::int64_t> sword{0}; // combat power
    int vip_lv = 0;
    std::int64_t kill_num = 0;
    Observable<int> achievemnet{0}; // points; so it is spelt on the wire

    Observable<int> power{0};            // stamina
    Observable<int> day_power{0};        // of it from items today
    Observable<int> use_power_potion{0}; // bought today

    Observable<std::string> title;   // the one he wears, if any
    std::int64_t title_end_time = 0; // 0 for one that lasts

    BindableArray<LordEquip, int> equip_on; // by slot, from 1
    BindableArray<LordEquip> equip_bag;     // by key
    BindableArray<int> have_skill;          // levels

    Observable<int> head{1001};
    std::string img;               // a portrait of his own
    Observable<int> fashion{1001}; // 1001, 2001 and 3001 are the looks to begin with
    int weapon = 0;
    BindableArray<std::map<int, OwnedFashion>, int> dress; // by site, then by id
    BindableArray<int, int> dressOn;                       // by site: 7 sword, 8 clothes, 9 wings
    Observable<std::string> mount;                         // that he rides

    static void fields(auto& f)
    {
        f("uid", &Lord::uid, needed);
        f("name", &Lord::name);
        f("exp", &Lord::exp);
        f("lv", &Lord::lv, within(1, 999));
        f("sword", &Lord::sword, apart);
        f("vip_lv", &Lord::vip_lv);
        f("kill_num", &Lord::kill_num);
        f("achievemnet", &Lord::achievemnet);
        f("power", &Lord::power, apart);
        f("day_power", &Lord::day_power);
        f("use_power_potion", &Lord::use_power_potion);
        f("title_end_time", &Lord::title_end_time);
        f("title", &Lord::title, orZero);
        f("equip_on", &Lord::equip_on);
        f("equip_bag", &Lord::equip_bag);
        f("have_skill", &Lord::have_skill);
        f("head", &Lord::head);
        f("img", &Lord::img, orZero);
        f("fashion", &Lord::fashion);
        f("weapon", &Lord::weapon);
        f("dress", &Lord::dress);
        f("dressOn", &Lord::dressOn);
        f("mount", &Lord::mount, orZero);
    }
};

// The experience at which a level begins, in rows "lordlv_1" and so on.
struct LordLevel {
    static constexpr auto table = "lord_exp";
    std::int64_t exp_need = 0;
    static void fields(auto& f) { f("exp_need", &LordLevel::exp_need, needed); }
};

// Adds experience and the levels that come with it. Gives how much of it he could still use: nothing at the very top.
std::int64_t gainExp(Lord& lord, const Table<LordLevel>& levels, std::int64_t gain);

// What a lord is dressed in, by ids of four digits: his figure from 1 to 3, the kind of piece, and two for its model.
struct LordLook {
    int clothes = 1001;
    int sword = 1101;
    int wing = 0; // none

    int figure() const { return clothes / 1000; }
};
// What he wears, and for the rest what his figure begins with.
LordLook lookOf(const Lord& lord);

}
