/*
 * Runs the island map as a scene. The constructor centres the map on the castle; each entry then
 * reopens the journal if it was left open, starts the music, calls on the island, challenge and
 * city managers, and last of all selects the point the scene was opened with, which so wins over
 * the castle.
 */
#include "island/view/island_scene.h"

#include "city/model/city_mgr.h"
#include "game/plot_event.h"
#include "island/model/challenge_mgr.h"
#include "island/model/island_mgr.h"
#include "island/model/journal_mgr.h"
#include "island/view/map/island_map.h"
#include "overlay/model/ui_mgr.h"
#include "overlay/view/overlay.h"

namespace vq
{

ResIslandScene::ResIslandScene(Game& its, const ViewArgs& args)
    : GameScene(its, id), map_(add<ResIslandMap>(its)), shown_(args.as<IslandEntry>().selected_build_id)
{
    map_.lookAt(map_.castle().pos());
    addOverlay(*this);
    game.events.addTaskListener(*this, PlotEvent::EnterForeground,
                                [this](const TaskEvent&) { game.get<ResIslandMgr>().view(); });
}

void ResIslandScene::onEnter()
{
    // First, so that the day's greeting, which any scene may bring, lies over it.
    if (IslandJournalMgr& journal = game.get<IslandJournalMgr>(); journal.isOpen)
        journal.openView(IslandJournalMgr::journalView);
    GameScene::onEnter();
    game.device.music.playMusic("warofisland");
    ResIslandMgr& islands = game.get<ResIslandMgr>();
    islands.view();
    islands.viewDay({1});
    game.get<WorldChallengeMgr>().look();
    game.get<CityMgr>().refresh();
    if (!shown_.empty())
        selectBuildByBuildId(shown_);
}

void ResIslandScene::selectBuildByBuildId(const std::string& point)
{
    map_.lookAtByResId(point, {.finger = false, .selected = true});
}

void ResIslandScene::onResize()
{
    map_.checkBorder();
}

void ResIslandScene::setBackgroundVisible(bool seen)
{
    map_.visible(seen);
    // The hold is kept for as long as the background is hidden; putting an empty one in its place
    // lets go of it again.
    covered_ = seen ? Hold() : game.get<CommunicateUIMgr>().hide();
}

}
