/*
 * Plays three scripted visits to the towers and takes pictures on the way: a first climb, a player
 * far up who sweeps and resets, and one who loses. The steps depend on their order, since a tap
 * needs the window that the steps before it have opened. A path such as floor2/tap names a node
 * and then a part inside it, so renaming either in the views breaks the walk.
 */
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk firstTower{"tower-first", "lord60", [](Visit& visit) {
                          askTheWarden(visit);
                          visit.picture("towers");
                          visit.tap("DG1/chest");
                          visit.picture("chest-locked");
                          visit.tap("take");
                          visit.tap("help");
                          visit.picture("rules");
                          visit.tap("frame_close");
                          visit.tap("DG1/enter");
                          visit.picture("first-floor");
                          visit.tap("challenge");
                          visit.picture("formation");
                          startFight(visit);
                          watchResult(visit);
                          visit.picture("victory");
                          backToTower(visit, "close");
                          visit.picture("second-floor");
                          // Floor 1 is won by now, so choosing it swaps the ways to fight for the
                          // note that it is defeated.
                          visit.tap("floor1/tap");
                          visit.picture("floor-won");
                          // The video button shows only on the chosen landing, so floor 2 has to
                          // be chosen before its video can be tapped.
                          visit.tap("floor2/tap");
                          visit.tap("floor2/video");
                          visit.picture("videos");
                          visit.tap("videos/0/play", 8);
                          visit.picture("video");
                          watchUntil(visit, UserBattleMgr::analysisView);
                          visit.wait();
                          backToTower(visit, "frame_close");
                          // Closing the tower opens the list of towers again, with this run still
                          // under way.
                          visit.tap("frame_close", 1.5);
                          visit.picture("under-way");
                      }};

const Walk highTowers{"tower-high", "climber", [](Visit& visit) {
                          openTowers(visit);
                          visit.picture("towers");
                          visit.tap("DG7/chest");
                          visit.picture("chest");
                          visit.tap("take", 5);
                          // No battle is fought on this walk, so the summit is opened directly.
                          // DG7 is a tower here.
                          visit.game().scenes.openSeq(ChallengeDungeonMgr::SUMMIT, std::string("DG7"));
                          visit.wait(2.5);
                          visit.picture("top");
                          visit.tap("glass");
                          visit.tap("ranking");
                          visit.picture("ranking");
                          visit.tap("frame_close");
                          visit.tap("DG8/enter");
                          visit.tap("sweep");
                          visit.picture("sweep");
                          // The sweep button before this one belongs to the tower; this one
                          // belongs to the window that it opened and sends the request.
                          visit.tap("sweep", 2.2);
                          visit.picture("sweep-box");
                          // A box opens by itself after three seconds, so this tap has to come
                          // before the countdown ends.
                          visit.tap("open", 1);
                          visit.picture("box-opened");
                          // The end of the sweep closes its own window and the tower, and that
                          // brings back the list, where DG8/enter is found.
                          awaitView(visit, ChallengeDungeonMgr::ENTRY);
                          visit.tap("DG8/enter");
                          visit.tap("difficulty1");
                          visit.picture("swept");
                          visit.tap("give_up");
                          visit.picture("give-up");
                          visit.tap("btn_msgbox_confirm", 1.5);
                          visit.tap("DG8/reset");
                          visit.picture("reset");
                          // The first tap confirms the reset that was just pictured, the next two
                          // give up the new run, and the last asks for a reset once more.
                          for (const char* part : {"btn_msgbox_confirm", "give_up", "btn_msgbox_confirm", "DG8/reset"})
                              visit.tap(part, 1.5);
                          visit.picture("no-resets");
                          visit.tap("frame_close");
                          for (const char* stretch : {"8", "3"}) {
                              visit.part<QEScrollList>("cards").scrollToItem(stretch, QEScrollList::At::first);
                              visit.wait();
                              visit.picture(std::string("towers-after-") + stretch);
                          }

                          // The two windows below get this gift and their states straight from the
                          // walk, so no reward has to be waiting for the player.
                          const Items gift{{"DSC", 40}, {"G", 5000}, {"FS1", 10}};
                          visit.stop("daily", [&](Game&) {
                              visit.open(ChallengeDungeonMgr::DAILY_REWARD, TowerDailyReward{{1, gift}, "DG12"});
                          });
                          // One target for each state: 2 is received, 1 is ready, 0 is neither.
                          // The keys from DG5 to DG15 are floors here, not towers as in the taps
                          // above.
                          visit.stop("targets", [&](Game&) {
                              visit.open(
                                  ChallengeDungeonMgr::TARGET_REWARD,
                                  TowerTargets{"DG12", {{"DG5", {2, gift}}, {"DG10", {1, gift}}, {"DG15", {0, gift}}}});
                          });
                      }};

const Walk lostFloor{"tower-lost", "overreacher", [](Visit& visit) {
                         openTowers(visit);
                         visit.tap("DG1/enter");
                         visit.tap("challenge");
                         startFight(visit);
                         watchResult(visit);
                         visit.picture("defeat");
                         // A lost battle uses up a retry, so this second fight has to be lost as
                         // well to reach the picture without retries.
                         visit.tap("continue_battle", 3);
                         watchResult(visit);
                         backToTower(visit, "close");
                         visit.picture("no-retries");
                         // The offer comes only while the day's purchases aren't used up;
                         // otherwise a message appears and there is nothing to confirm.
                         visit.tap("buy");
                         visit.picture("retry");
                         visit.tap("btn_msgbox_confirm");
                         visit.picture("retry-bought");
                     }};

}

}
