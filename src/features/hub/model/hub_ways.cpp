/*
 * Takes the player to the hub's people and portals from wherever he is. What is to happen there is
 * passed as a step that gets the HubPlace: it runs at once if the hub is already shown, and
 * otherwise after enterCamelot has changed the scene. It also holds what the hub and the reduced
 * hub have in common: opening the campaign's map, opening dialogs and blocking touches.
 */
#include "hub/model/hub_ways.h"

#include "hub/model/hub_mgr.h"
#include "hub/rules/people.h"
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"

namespace vq
{

namespace
{

constexpr int sparedTheWayToArena = 17, sparedTheWayToDungeon = 18; // levels of the lord

const std::string& sceneOf(Game& game)
{
    return game.scenes.getScene()->getSceneId();
}

// The reduced hub doesn't count as being there.
void inHub(Game& game, const std::function<void(HubPlace&)>& step)
{
    // The step may run long after this returns, so it must own what it uses.
    if (sceneOf(game) != hubScene)
        return enterCamelot(game, EnterPoint::normal, step);
    game.scenes.getScene()->closeAllViewEx();
    step(*HubPlace::current(game));
}

// An unspared lord walks the whole way. A spared one jumps to the person if he is in the hub; from
// elsewhere he enters at `beside` and walks only from there.
void leadTo(Game& game, int npc, EnterPoint beside, bool spared)
{
    if (!spared)
        runAndTalkWithNPCByIdInOtherScene(game, npc);
    else if (sceneOf(game) == hubScene)
        goToTransferTalkNPC(game, npc);
    else
        enterCamelot(game, beside, [npc](HubPlace& hub) { hub.runAndTalkWithNPCById(npc, {}, true); });
}

}

HubPlace* HubPlace::current(Game& game)
{
    return dynamic_cast<HubPlace*>(game.scenes.getScene());
}

void HubPlace::runToTransferMatrix3(const DungeonChoice& choice)
{
    // The map opens by itself for a given stage, or in any case once the guide is over. The type
    // is passed only without a stage, and 0 means none.
    Value params{{"bAutoOpen", !choice.stage.empty() || !scene_.game.get<CommunicateUIMgr>().tracked->guideOver}};
    if (!choice.stage.empty())
        params.update({{"lead_stage", choice.stage}, {"lead_task", choice.task}});
    else if (choice.type != 0)
        params["type"] = choice.type;
    scene_.game.routes.goTo("dungeon", params);
}

void HubPlace::disableClick()
{
    // Calls aren't counted: a second one adds no sheet, and a single enableClick takes it away.
    if (sheet_)
        return;
    sheet_ = scene_.add<Node>().anchor(0, 0).size(scene_.size()).z(SceneManager::GUIDE_LEVEL);
    sheet_->stopTouches();
}

void HubPlace::enableClick()
{
    if (sheet_)
        sheet_->removeNow();
}

void HubPlace::showNPCDlg(int npc)
{
    // The arena goes before a stage if a task has both, and with neither the talk just ends. The
    // inner step copies the task, since it runs only after the jump.
    scene_.game.get<HubMgr>().talk(npc, [this, &game = scene_.game](const NpcTask& task) {
        if (task.arena)
            jumpToNpc(arenaNpc);
        else if (!task.stage.empty())
            goToTransferDungeon(game, [task](HubPlace& hub) { hub.runToTransferMatrix3({task.stage, task.id}); });
    });
}

void enterCamelot(Game& game, EnterPoint point, std::function<void(HubPlace&)> entered)
{
    const char* name = game.unlocks.reaches(Fact::packHere, 1, "camelot") ? hubScene : smallHubScene;
    // Handed over before the change below, as it is meant for the next scene. The place is looked
    // up when that scene runs, not now.
    if (entered)
        game.scenes.openViewInNextScene(name, [&game, entered] { entered(*HubPlace::current(game)); });
    // The reduced hub shows the city, so coming from there nothing has to be loaded.
    if (name == smallHubScene && sceneOf(game) == User::cityScene)
        game.scenes.replaceScene(game.device.features.scenes.at(name).make(game, {}));
    else
        game.scenes.enterNextScene(name, HubEntry{point});
}

void runAndTalkWithNPCByIdInOtherScene(Game& game, int npc, HubPlace::Then then)
{
    const auto lead = [npc, then](HubPlace& hub) { hub.runAndTalkWithNPCById(npc, then, true); };
    const std::string& here = sceneOf(game);
    // The reduced hub can lead him itself, whereas inHub would enter anew. From a scene that is
    // neither this nor a home, nothing happens and `then` never runs.
    if (here == smallHubScene)
        lead(*HubPlace::current(game));
    else if (isHome(here))
        inHub(game, lead);
}

void goToTransferTalkNPC(Game& game, int npc)
{
    inHub(game, [npc](HubPlace& hub) { hub.jumpToNpc(npc); });
}

void goToTransferDungeon(Game& game, std::function<void(HubPlace&)> then)
{
    inHub(game, [then](HubPlace& hub) { hub.jumpToDungeon([then, &hub] { then(hub); }); });
}

void goToDNFDungeon(Game& game)
{
    const auto open = [](HubPlace& hub) { hub.runToTransferMatrix3(); };
    // Unlike inHub, this leaves open windows alone and enters at the dungeon's portal.
    if (sceneOf(game) == hubScene)
        open(*HubPlace::current(game));
    else
        enterCamelot(game, EnterPoint::dungeon, open);
}

void gotoKingGiftInOtherScene(Game& game, int pid, HubPlace::Then then)
{
    inHub(game, [pid, then](HubPlace& hub) { hub.runToGiftWithPid(pid, then, true); });
}

void goToArenaNPC(Game& game, bool forced)
{
    // At level 16 he still walks, from 17 on he is spared; `forced` spares him at any level.
    leadTo(game, arenaNpc, EnterPoint::arena, forced || game.get<UserLordMgr>().lord.lv >= sparedTheWayToArena);
}

void goToDNFNPC(Game& game)
{
    leadTo(game, dungeonNpc, EnterPoint::dnf, game.get<UserLordMgr>().lord.lv >= sparedTheWayToDungeon);
}

}
