#pragma once

#include "campaign/model/campaign_mgr.h"
#include "tour/formation_steps.h"

// Steps that walks and tests take through a stage of the campaign.

namespace vq
{

// From the formation screen, past its warnings.
inline void startFight(Visit& visit)
{
    visit.tap("duel");
    for (const char* warning : {"view_lack_hero_pop", "view_addsoldier"})
        if (const BaseView* top = visit.views().top(); top && top->path() == warning)
            visit.tapText("word_battle");
    visit.waitFor("the battle", [&] { return visit.game().scenes.getScene()->getSceneId() == battleScene; });
}

// Until the result has shown its buttons.
inline void watchResult(Visit& visit)
{
    watchUntil(visit, UserBattleMgr::resultView);
    visit.waitFor("the result's buttons", [&] { return visit.find("btn_battle_confirm") != nullptr; });
    visit.wait();
}

inline void leaveResult(Visit& visit, std::string_view scene = User::cityScene)
{
    visit.tap("close");
    visit.waitFor(scene, [&] { return visit.game().scenes.getScene()->getSceneId() == scene; });
    visit.wait(1.5);
}

// After a battle, past a new level, a shard and a box that offers itself.
inline void enterFirstChapter(Visit& visit)
{
    while (visit.find("glass"))
        visit.tap("glass", 3);
    if (!visit.views().get(CampaignDungeonMgr::MAP_DETAIL))
        visit.tap("CP1", 2);
    if (visit.views().get(CampaignDungeonMgr::BOX_RECV_VIEW))
        visit.tap("dim", 4);
}

}
