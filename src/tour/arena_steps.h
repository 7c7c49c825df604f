#pragma once

#include "arena/model/arena_mgr.h"
#include "tour/tower_steps.h"

// Steps into the arenas and back to them, for walks and tests.

namespace vq
{

inline constexpr const char *arenaMain = "app.arena.view.ArenaMainView",
                            *crossArenaMain = "app.CrossArena.view.CrossArenaMainView";

// As a player does, in the hub.
inline void askTheArenaMaster(Visit& visit, bool ofAllWorlds = false)
{
    visit.game().routes.goTo("arena_npc");
    awaitNpcDialog(visit);
    visit.tap(ofAllWorlds ? "btn_npc_cross_entry" : "btn_npc_entry");
    awaitView(visit, ofAllWorlds ? crossArenaMain : arenaMain);
    visit.wait();
}

// Wherever he is.
inline void openArena(Visit& visit, bool ofAllWorlds = false)
{
    visit.game().routes.goTo(ofAllWorlds ? "CROSS_ARENA" : "ARENA");
    awaitView(visit, ofAllWorlds ? crossArenaMain : arenaMain);
    visit.wait();
}

// The opponents, the strongest first.
inline std::vector<ArenaFighter> arenaOpponents(const Arena& arena)
{
    std::vector<ArenaFighter> all;
    for (const auto& [place, fighter] : arena.opponents.get())
        all.push_back(fighter);
    std::ranges::stable_sort(all, std::greater(), &ArenaFighter::sword);
    return all;
}

// Taps him as he stands there.
inline void tapFighter(Visit& visit, int place)
{
    visit.tap(visit.part<CamelotActor>(fmt::format("place{}", place)).touchArea());
}

}
