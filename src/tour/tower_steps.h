#pragma once

#include "tour/campaign_steps.h"
#include "tour/hub_steps.h"
#include "tower/model/tower_mgr.h"

// Steps into the towers and back to them, for walks and tests.

namespace vq
{

inline void awaitView(Visit& visit, const char* path)
{
    visit.waitFor(
        path, [&] { return visit.views().get(path) && visit.views().top()->path() == path; }, 60);
    visit.wait();
}

// As a player does, in the hub.
inline void askTheWarden(Visit& visit)
{
    visit.game().routes.goTo("dnf_npc");
    awaitNpcDialog(visit);
    visit.tap("btn_npc_entry");
    awaitView(visit, ChallengeDungeonMgr::ENTRY);
}

// Wherever he is.
inline void openTowers(Visit& visit)
{
    visit.game().routes.goTo("challenge_dungeon");
    awaitView(visit, ChallengeDungeonMgr::ENTRY);
}

// Out of a battle or a video, by this button.
inline void backToTower(Visit& visit, const char* button)
{
    visit.tap(button);
    awaitView(visit, ChallengeDungeonMgr::MAIN);
}

}
