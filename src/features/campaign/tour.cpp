#include "campaign/model/campaign_mgr.h"
#include "tour/campaign_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk firstChapter{"campaign-first", "recruit", [](Visit& visit) {
                            visit.tap("barrierall");
                            visit.picture("map");
                            visit.tap("CP2", 0.4);
                            visit.picture("chapter-locked");
                            visit.tap("btn_dungeonmap_chapter_1", 2);
                            visit.picture("chapter");
                            visit.tap("box1");
                            visit.picture("box-locked");
                            visit.tap("take");
                            visit.tap("btn_battlefield_BR1_1");
                            visit.picture("stage");
                            visit.tap("btn_enter_dungeon");
                            visit.picture("formation");
                            startFight(visit);
                            visit.wait(7);
                            visit.picture("battle");
                            watchResult(visit);
                            visit.picture("victory");
                            leaveResult(visit);
                            visit.picture("back");
                        }};

const Walk far{"campaign-far", "campaigner", [](Visit& visit) {
                   visit.tap("barrierall");
                   visit.picture("map-end");
                   for (const char* stretch : {"map-late", "map-middle", "map-early"}) {
                       visit.drag({20, 60}, {940, 60}, 4);
                       visit.picture(stretch);
                   }
                   visit.tap("CP6", 2);
                   visit.picture("box-offered");
                   visit.tap("dim");
                   visit.picture("box-taken");
                   visit.wait(4);
                   visit.picture("chapter");
                   visit.tap("box3");
                   visit.picture("star-box");
                   visit.tap("take", 5);
                   visit.tap("help");
                   visit.picture("stars-help");
                   visit.tap("plate");
                   visit.tap("BR6_8");
                   visit.picture("boss-stage");
                   visit.tap("sweep_often", 4);
                   visit.picture("swept");
                   visit.tap("again");
                   visit.picture("horns-missing");

                   visit.tidy();
                   visit.tap("barrierall");
                   visit.tap("mode3");
                   visit.picture("heroic");
                   visit.tap("mode2");
                   visit.picture("elite");
                   visit.open(CampaignDungeonMgr::STAGE_DETAIL, Value{{"stage_id", "BRE2_1"}});
                   visit.wait();
                   visit.tap("sweep_often");
                   visit.wait(3);
                   visit.tap("again");
                   visit.tap("btn_msgbox_confirm", 1.5);
                   visit.picture("reset");
                   visit.tap("btn_msgbox_confirm", 1.5);
                   visit.tap("again", 3);
                   visit.tap("frame_close");
                   visit.picture("elite-stage");
                   visit.tap("fight");
                   visit.picture("tired");
               }};

// On a wide screen, by swipes and by the button, with no box in the way.
const Walk lands{"campaign-lands",
                 "conqueror",
                 [](Visit& visit) {
                     visit.tap("barrierall");
                     visit.picture("map");
                     visit.tap("CP20");
                     for (int chapter = 20; chapter >= 2; chapter -= 3) {
                         visit.picture(fmt::format("chapter-{}", chapter));
                         visit.drag({350, 300}, {850, 300});
                         visit.tap("previous", 0.1);
                         visit.tap("previous", 0.4);
                     }
                 },
                 {1280, 640}};

}

}
