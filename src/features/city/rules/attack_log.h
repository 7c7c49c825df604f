#pragma once

#include "bag/rules/items.h"
#include "lord/rules/player_picture.h"

namespace vq
{

struct Attacker : PlayerPicture {
    std::string name;
    int lv = 1;
    std::string group_name; // his guild
    std::int64_t sword = 0;

    static void fields(auto& f)
    {
        f("name", &Attacker::name, needed), f("lv", &Attacker::lv), f("group_name", &Attacker::group_name);
        f("sword", &Attacker::sword);
        PlayerPicture::fields(f);
    }
};

// Another player's attack on the island, of which the city tells.
struct IslandAttack {
    static constexpr auto medals = "medal_change";

    std::optional<Attacker> offensive;
    Items res; // what was lost, the medals among it
    int is_world_protect = 0;
    int refresh = 0; // 1: it only says that the island has changed

    bool isNews() const { return offensive && refresh == 0; }
    // Nobody says who has won; but who carries something off has, if only medals.
    bool hasCost() const
    {
        return std::ranges::any_of(res, [](const auto& lost) { return lost.second != 0; });
    }
    bool tookGoods() const
    {
        return std::ranges::any_of(res, [](const auto& lost) { return lost.second != 0 && lost.first != medals; });
    }

    static void fields(auto& f)
    {
        f("offensive", &IslandAttack::offensive), f("res", &IslandAttack::res);
        f("is_world_protect", &IslandAttack::is_world_protect), f("refresh", &IslandAttack::refresh);
    }
};

// Those that came while he was away, in their order.
struct AttackLog : BindableArray<IslandAttack, int> {
    static constexpr auto block = "island_tips_log";
};

}
