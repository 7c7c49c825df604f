#pragma once

#include "core/record.h"

namespace vq
{

// A world to play in, as the sign-in knows it.
struct World {
    int front_id = 0; // shown to players, "S7"
    int back_id = 0;  // sent with the sign-in
    int lv = 0;       // of the player's lord there
    int zone = 0;

    static void fields(auto& f)
    {
        f("front_id", &World::front_id, needed);
        f("back_id", &World::back_id, needed);
        f("lv", &World::lv);
        f("zone", &World::zone);
    }
};

// All worlds by war zone, those the player was in last (the first is where he is), and the newest.
struct Worlds {
    std::map<int, std::vector<World>> server;
    std::map<int, World> user_server;
    World new_server;

    static void fields(auto& f)
    {
        f("server", &Worlds::server, needed);
        f("user_server", &Worlds::user_server);
        f("new_server", &Worlds::new_server, needed);
    }

    // The war zone of a world; nothing when no list holds it.
    std::optional<int> getZoneByServerId(int backId) const
    {
        for (const auto& [zone, worlds] : server)
            for (const World& world : worlds)
                if (world.back_id == backId)
                    return zone;
        return std::nullopt;
    }
};

}
