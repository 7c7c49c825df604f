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
    // Goods, and then medals. Nobody says who has won, nor whether a mine was lost; but who carries something off has
    // won.
    std::pair<std::int64_t, std::int64_t> taken() const
    {
        std::pair<std::int64_t, std::int64_t> all;
        for (const auto& [id, amount] : res)
            (id == medals ? all.second : all.first) += std::abs(amount);
        return all;
    }
    bool hasCost() const { return taken() > std::pair<std::int64_t, std::int64_t>(); }

    static void fields(auto& f)
    {
        f("offensive", &IslandAttack::offensive), f("res", &IslandAttack::res);
        f("is_world_protect", &IslandAttack::is_world_protect), f("refresh", &IslandAttack::refresh);
    }
};

// Those that came while he was away, in their order.
struct AttackLog : BindableArray<IslandAttack, int> {
    static constexpr auto block = "island_tips_log";

    // The one that took the most, the first of several; null when there is no news among them.
    const IslandAttack* worst() const
    {
        const IslandAttack* most = nullptr;
        for (const auto& [number, attack] : *this)
            if (attack.isNews() && (!most || attack.taken() > most->taken()))
                most = &attack;
        return most;
    }
};

}
