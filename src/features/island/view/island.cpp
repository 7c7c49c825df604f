/*
 * Registers the island manager and scene, then passes the same Features on to a function for each
 * group of windows, so that one call brings in the whole of the islands.
 */
#include "island/view/island.h"

#include "island/model/island_mgr.h"
#include "island/view/island_scene.h"
#include "island/view/pages.h"

namespace vq
{

void registerIslands(Features& features)
{
    features.manager<ResIslandMgr>(true);
    features.scene<ResIslandScene>(ResIslandScene::id, {"island*", "city_signs*"}, {"hero_windows*", "formation*"});
    registerScanInfo(features);
    registerScanGuard(features);
    registerThanks(features);
    registerIslandOverlay(features);
    registerIslandPrizes(features);
    registerIslandJournal(features);
    registerWorldChallenge(features);
    registerAutoRaids(features);
}

}
