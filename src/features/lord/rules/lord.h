#pragma once

#include "core/observable.h"
#include "core/table.h"

namespace vq
{

// The player's avatar.
struct Lord {
    static constexpr auto block = "lord";

    std::string uid; // the player's id everywhere; his world stands behind a "_"
    Observable<std::string> name;
    Observable<int> lv{1};
    Observable<std::int64_t> exp{0};   // all of it, since level 1
    Observable<std::int64_t> sword{0}; // combat power
    Observable<int> power{0};          // stamina
    Observable<int> head{1001};
    Observable<int> fashion{1001}; // 1001, 2001 and 3001 are the looks to begin with

    static void fields(auto& f)
    {
        f("uid", &Lord::uid, needed);
        f("name", &Lord::name);
        f("lv", &Lord::lv);
        f("exp", &Lord::exp);
        f("sword", &Lord::sword);
        f("power", &Lord::power);
        f("head", &Lord::head);
        f("fashion", &Lord::fashion);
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

// The limits of stamina, in the one row "PW".
struct StaminaRule {
    static constexpr auto table = "lord_power";

    int power_restore = 0; // it comes back by itself up to here
    int power_max = 0;     // items fill it up to here
    int power_item = 0;    // the most that items give in a day

    static void fields(auto& f)
    {
        f("power_restore", &StaminaRule::power_restore, needed);
        f("power_max", &StaminaRule::power_max, needed);
        f("power_item", &StaminaRule::power_item, needed);
    }
};

}
