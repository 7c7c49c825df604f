/*
 * Makes the arenas known to the rest of the game: their managers, windows, red dots and the named
 * targets that lead to them. Each target fetches its manager when it is followed, and the shops
 * open only after the arena has answered.
 */
#include "arena/view/arena.h"

#include "activity/model/entry_mgr.h"
#include "arena/model/arena_mgr.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

template <class Manager>
void addAdmireDot(Features& features, RedDot id)
{
    features.redDots.push_back({id, "", [](Game& game) { return Value(game.get<Manager>().bolAdmiredTimes()); },
                                [](Game& game, RedDotWatch& watch) {
                                    // Whatever bolAdmiredTimes depends on is watched here: the
                                    // counters, the lord's level for the unlock, and the entries
                                    // that say whether the cross arena is open.
                                    const ActorInfo& info = game.user.actorInfo;
                                    watch.on(info.arena_red).on(info.cross_arena_red).on("lordLvUp");
                                    watch.on(game.get<ActivityEntryMgr>().entries);
                                }});
}

}

void registerArenas(Features& features)
{
    features.manager<ArenaMgr>();
    features.manager<CrossArenaMgr>();
    registerArenaMain(features);
    registerCrossArenaMain(features);
    registerArenaLists(features);
    addAdmireDot<ArenaMgr>(features, RedDot::ARENA_ADMIRED);
    addAdmireDot<CrossArenaMgr>(features, RedDot::CROSS_ARENA_ADMIRED);

    features.target("view_arena", [](Game& game, const Value&) { game.get<ArenaMgr>().openArenaView(); });
    features.target("view_cross_arena", [](Game& game, const Value&) { game.get<CrossArenaMgr>().openArenaView(); });
    features.target("view_arenaShop", [](Game& game, const Value&) {
        auto& arena = game.get<ArenaMgr>();
        // The shop goes in as the follow-up, so that it opens over the main window once that has
        // its data.
        arena.openArenaView([&arena] { arena.openShop(); });
    });
    features.target("view_crossArenaShop", [](Game& game, const Value&) {
        auto& arena = game.get<CrossArenaMgr>();
        arena.openArenaView([&arena] { arena.openShop(); });
    });
    // Without the arena itself, at the tab that is asked for.
    features.target("view_specialShop", [](Game& game, const Value& params) {
        // Tabs count from 1 in the parameters and from 0 in the window: tab_index 2 becomes AtTab
        // 1, and a missing one the first tab.
        const int tab = params.value("tab_index", 1);
        auto& arena = game.get<ArenaMgr>();
        arena.look([&arena, tab] { arena.openWindow(Arena::SHOP, AtTab{tab - 1}); });
    });
}

}
