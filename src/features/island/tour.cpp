/*
 * Walks through the islands as a player would and takes named pictures on the way. Each walk names
 * itself, then a second string, then the function that acts on the visit. The steps build on each
 * other: a tap needs the window that the step before it has opened, and the waits give the views
 * time to settle before a picture.
 */
#include "island/view/pages.h"
#include "tour/formation_steps.h"
#include "tour/island_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk firstVisit{
    "island-first", "lord60", [](Visit& visit) {
        sailToIslands(visit);
        visit.picture("arrival");
        lookAtPoint(visit, "IS_C", 1);
        visit.picture("far");
        tapPoint(visit, "F_84");
        visit.picture("fog");
        // Answers the question that the tap on the fog has raised; without it the next picture
        // would still show the box.
        visit.tap("btn_msgbox_confirm", 2);
        visit.picture("fog-lifted");
        tapPoint(visit, "IS_W01");
        visit.picture("menu");
        visit.tap("island_spy", 1.5);
        visit.picture("guards");
        visit.tap("duel");
        visit.picture("formation");
        visit.tap("duel", 2);
        visit.picture("march");
        // A battle has no fixed length, so the walk waits for the result view itself instead of a
        // set time.
        visit.waitFor(
            "the result", [&] { return visit.views().get(UserBattleMgr::resultView) != nullptr; }, 200);
        visit.wait(6);
        visit.picture("result");
        visit.tap("close", 1.4);
        visit.picture("back");
        visit.pass(7200);
        lookAtPoint(visit, "IS_W01");
        // The tap goes to a place on the map worked out from a tile, moved by 36, rather than to a
        // point by its id.
        visit.tapAt(islandMap(visit).worldOf(getMapPosByTile(MICRO_GUIDE_MAP_POS) + Vec2{0, 36}), 0.9);
        visit.picture("harvest");
        visit.open(IslandPath::thankRevenge, ThankArgs{"17_1", "Aldric Ashford", "none"});
        visit.wait();
        visit.picture("thanks");
    }};

const Walk holdings{"island-holdings", "islander", [](Visit& visit) {
                        sailToIslands(visit);
                        visit.picture("land");
                        for (const char* place : {"IS_G07", "IS_G14", "IS_W10", "IS_S20"}) {
                            lookAtPoint(visit, place);
                            // The place becomes part of the name, so IS_G07 gives "at-IS_G07" and
                            // no picture replaces another.
                            visit.picture(std::string("at-") + place);
                        }
                        // Sets the led point straight in the manager, with no task or tap to bring
                        // it about.
                        visit.get<ResIslandMgr>().lead_id = "IS_W10";
                        visit.wait(1.5);
                        visit.picture("led");
                        islandMap(visit).showRoute("IS_W10", ResIslandMap::Route::underWay);
                        islandMap(visit).showRoute("IS_S04", ResIslandMap::Route::planned);
                        islandMap(visit).addAutoFencingAction("IS_W10", {});
                        lookAtPoint(visit, "IS_C", 1);
                        visit.picture("routes");
                        // The drawn routes must go before the next pictures, which are about
                        // single points.
                        islandMap(visit).removeRoutes();
                        const std::string own = pointOf(visit, OCCUPIED_BY::eMine, false);
                        tapPoint(visit, own);
                        visit.picture("own-point");
                        visit.tap("formation", 1.5);
                        visit.picture("own-guards");
                        visit.tap("back");
                        visit.tap("frame_close");
                        tapPoint(visit, pointOf(visit, OCCUPIED_BY::eOther, true));
                        visit.picture("lord");
                        visit.tap("island_spy", 1.5);
                        visit.picture("lord-guards");
                    }};

}
}
