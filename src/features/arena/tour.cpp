/*
 * Scripted walks through the arena windows, which tap controls by name and take named pictures on
 * the way. The steps run in one line, so a tap counts on the window that the steps before it have
 * left open. After a battle, a walk closes the result and waits for the main window before it taps
 * there again. Two walks fight in the home arena, one only looks around in it, and one fights in
 * the arena of all worlds.
 */
#include "tour/arena_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk arenaWalk{"arena", "gladiator", [](Visit& visit) {
                         askTheArenaMaster(visit);
                         visit.picture("main");
                         auto& arena = visit.get<ArenaMgr>();
                         // Takes the last of the listed opponents and passes on his rank, not his
                         // position in the list. The later pictures count on a victory over him.
                         tapFighter(visit, arenaOpponents(arena).back().rank);
                         visit.picture("formation");
                         startFight(visit);
                         visit.wait(4);
                         visit.picture("battle");
                         watchResult(visit);
                         visit.picture("victory");
                         visit.tap("close");
                         awaitView(visit, arenaMain);
                         visit.wait();
                         visit.picture("climbed");
                         visit.tap("log");
                         visit.picture("own-battles");
                         visit.tapTab("word_newBattlefield");
                         visit.picture("latest");
                         // A replay needs a battle in the list, and the fight above has just
                         // supplied one.
                         visit.tap("battles/0/play", 8);
                         visit.picture("video");
                         // The replay ends in the analysis window. Closing that leads back to the
                         // log, which has to be there before it can be closed in its turn.
                         watchUntil(visit, UserBattleMgr::analysisView);
                         visit.wait();
                         visit.tap("frame_close");
                         awaitView(visit, "app.arena.view.ArenaLogView");
                         visit.tap("frame_close");
                         visit.tap("ranking");
                         visit.picture("ranking");
                         visit.tap("ranks/rows/1/act", 5);
                         visit.picture("admired");
                         visit.tap("rewards");
                         visit.picture("rewards");
                         // Two windows are open by now, the rewards on top of the ranking, so it
                         // takes two taps to reach the main window with its shop.
                         visit.tap("frame_close");
                         visit.tap("frame_close");
                         visit.tap("shop");
                         visit.picture("shop");
                         visit.tapTab("arena_tips37");
                         visit.picture("hallowed-shop");
                         visit.tap("frame_close");
                         visit.tap("more");
                         visit.picture("try");
                         // Confirms the purchase of one more try, so this walk spends diamonds.
                         visit.tap("btn_msgbox_confirm");
                         visit.tap("refresh");
                         visit.picture("others");
                         visit.tap("formation");
                         visit.picture("defence");
                     }};

const Walk podium{"arena-podium", "champion", [](Visit& visit) {
                      openArena(visit);
                      visit.picture("champion");
                      // Place 1 belongs to the podium, which opensPodium keeps for places 1 to 20,
                      // so the player of this walk has to stand that high.
                      tapFighter(visit, 1);
                      startFight(visit);
                      watchResult(visit);
                      // This walk counts on losing: only a defeat brings the rest that is pictured
                      // and then ended for diamonds below.
                      visit.picture("defeat");
                      visit.tap("close");
                      awaitView(visit, arenaMain);
                      visit.wait();
                      visit.picture("rest");
                      visit.tap("finish");
                      visit.picture("end-rest");
                      visit.tap("btn_msgbox_confirm");
                  }};

// For a player without a place or any battles: it pictures the empty states and must not fight, or
// the log would no longer be empty.
const Walk newcomer{"arena-first", "lord60", [](Visit& visit) {
                        openArena(visit);
                        visit.picture("unranked");
                        visit.tap("log");
                        visit.picture("no-battles");
                        visit.tap("frame_close");
                        visit.tap("help");
                        visit.picture("rules");
                    }};

const Walk grandArena{"arena-grand", "gladiator", [](Visit& visit) {
                          askTheArenaMaster(visit, true);
                          visit.picture("main");
                          // The map is sorted by place, so its first key is the best one; there
                          // has to be at least one opponent.
                          const int best = visit.get<CrossArenaMgr>().opponents->begin()->first;
                          visit.tap(fmt::format("opponents/{}", best));
                          visit.picture("chosen");
                          // Here choosing an opponent only marks him, and the attack is a tap of
                          // its own before the fight can start.
                          visit.tap("attack");
                          startFight(visit);
                          watchResult(visit);
                          visit.tap("close");
                          awaitView(visit, crossArenaMain);
                          visit.wait();
                          visit.picture("back");
                          visit.tap("ranking");
                          visit.picture("ranking");
                          visit.tap("frame_close");
                          visit.tap("rewards");
                          visit.picture("rewards");
                          visit.tap("frame_close");
                          visit.tap("shop");
                          visit.picture("shop");
                      }};

}

}
