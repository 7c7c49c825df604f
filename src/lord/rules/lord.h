#pragma once

#include "core/observable.h"
#include "core/record.h"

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

}
