/*
 * Plays both trails through the interface and takes pictures of their maps, chests, battle and
 * end. The expedition and the ancient walk share travel(), which wins stage 5 and comes back to
 * the map with that chest still closed. The walks rely on an account for which stage 5 is next,
 * and the last one on an account that has finished both trails.
 */
#include "expedition/model/expedition_mgr.h"
#include "tour/formation_steps.h"
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// Tries chest 5 before the battle, while it is still locked, and leaves it waiting after the
// victory. The callers go on from there.
void travel(Visit& visit, const char* route, const char* map)
{
    visit.game().routes.goTo(route);
    awaitView(visit, map);
    visit.picture("map");
    visit.tap("chest5");
    visit.picture("chest-locked");
    visit.tap("take");
    visit.tap("stage5/tap");
    visit.wait(2);
    visit.picture("formation");
    startFight(visit);
    watchResult(visit);
    visit.picture("victory");
    visit.tap("close");
    awaitView(visit, map);
    visit.picture("won");
}

const Walk expedition{"expedition", "traveller", [](Visit& visit) {
                          travel(visit, "expedition", ExpeditionMgr::MAP);
                          // Asked for while the chest waits, to show the warning that it would be
                          // lost. The walk has to cancel here, or there would be no chest to open
                          // next.
                          visit.tap("reset");
                          visit.picture("chest-lost");
                          visit.tapText("word_cancel");
                          visit.tap("chest5");
                          visit.picture("chest");
                          // With five stages done and the chest open the next is 6, and (6 + 5 -
                          // 1) / 5 gives page 2, so the map moves on.
                          visit.wait(4);
                          visit.picture("second-map");
                          visit.tap("shop");
                          visit.picture("shop");
                          visit.tap("frame_close");
                          visit.tap("reset");
                          visit.picture("reset");
                          visit.tap("btn_msgbox_confirm", 1.5);
                          visit.picture("anew");
                          // Comes after a confirmed reset, so that the answer for a player with
                          // none left is seen.
                          visit.tap("reset");
                          visit.picture("no-resets");
                      }};

const Walk ancient{"expedition-ancient", "traveller", [](Visit& visit) {
                       travel(visit, "ancient_expedition", ExpeditionMgr::ANCIENT_MAP);
                       visit.tap("chest5");
                       visit.picture("chest");
                       visit.tap("take");
                       visit.wait(4);
                       visit.picture("second-map");
                   }};

// Fights nothing: it opens each map once to show how a finished trail looks.
const Walk home{"expedition-end", "homecomer", [](Visit& visit) {
                    visit.game().routes.goTo("expedition");
                    awaitView(visit, ExpeditionMgr::MAP);
                    visit.picture("end");
                    visit.game().routes.goTo("ancient_expedition");
                    awaitView(visit, ExpeditionMgr::ANCIENT_MAP);
                    visit.picture("ancient-end");
                }};

}

}
