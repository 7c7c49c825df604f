/*
 * Plays scripted visits to the campaign and takes named pictures along the way. A Walk holds its
 * own name, a second name, the steps to run and, for one of them, a screen size; the steps act on
 * the Visit they are handed. A tap finds its target by name, such as a stage's id or a part of a
 * layout, so renaming one of these in a window breaks the step. A fight that is played out goes
 * through startFight, watchResult and leaveResult in that order, and each step relies on the
 * screen that the one before it left.
 */
#include "campaign/model/campaign_mgr.h"
#include "tour/campaign_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The manager is told as a sign-in on a weekend would.
void doubleDrops(Visit& visit)
{
    LoginBlocks blocks;
    // The end lies 5 * 3600 = 18000 seconds after the server's present time, so the double drops
    // are still running whenever the walk is played.
    blocks.info["double_act"]["dungeon"]["end_time"] = visit.game().serverTime.now() + 5 * 3600;
    static_cast<ModuleBase&>(visit.get<CampaignDungeonMgr>()).onLogin(blocks, {});
    visit.wait();
}

const Walk firstChapter{"campaign-first", "recruit", [](Visit& visit) {
                            visit.tap("barrierall");
                            visit.picture("map");
                            visit.tap("CP2", 0.4);
                            visit.picture("chapter-locked");
                            visit.tap("btn_dungeonmap_chapter_1", 2);
                            visit.picture("chapter");
                            // The first star box is opened here before any stage has been fought,
                            // for the picture of its locked state. The same box is tapped again at
                            // the end of the walk, after four stages.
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
                            // The first stage was fought with a picture at every step. These three
                            // just bring the chapter forward, and each round enters the chapter
                            // anew because leaving a result does not end on its page.
                            for (const char* stage : {"BR1_2", "BR1_3", "BR1_4"}) {
                                enterFirstChapter(visit);
                                visit.tap(stage);
                                visit.tap("fight");
                                startFight(visit);
                                watchResult(visit);
                                leaveResult(visit);
                            }
                            enterFirstChapter(visit);
                            for (const char* box : {"box1", "box2"}) {
                                visit.tap(box);
                                visit.tap("take", 4);
                            }
                            visit.picture("boxes-taken");
                        }};

const Walk far{"campaign-far", "campaigner", [](Visit& visit) {
                   visit.tap("barrierall");
                   visit.picture("map-end");
                   // Each drag pulls the map 940 - 20 = 920 units to the right, which brings an
                   // earlier stretch of it into view. The walk starts at the far end, so the
                   // pictures run from late to early.
                   for (const char* stretch : {"map-late", "map-middle", "map-early"}) {
                       visit.drag({20, 60}, {940, 60}, 4);
                       visit.picture(stretch);
                   }
                   // When the page has settled, a ready box offers itself. Its view ignores taps
                   // on the dim until the flight of 0.6 seconds is over and the panel shows, so a
                   // tap that came sooner would take nothing.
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
                   // The link is part of the message's text and has no name to tap, so it is hit
                   // by its place, 18 units below the centre of the stage. A longer or shorter
                   // question may move it away from there.
                   visit.tapAt(visit.game().stage.centre() - Vec2{0, 18}, 1.5); // the way to more of them
                   visit.picture("month-card");

                   visit.tidy();
                   visit.tap("barrierall");
                   visit.tap("mode3");
                   visit.picture("heroic");
                   visit.tap("mode2");
                   visit.picture("elite");
                   // The stage's window is opened directly, without the map and the chapter.
                   // AtStage reads stage_id alone from such a value, so its times stays 1.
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

// Before the big pack has come: to a stage that is still locked, then from an item that a hero lacks to its stage and
// back.
void led(Visit& visit)
{
    // Every pack but the big one counts as present. This must stand before the route is followed,
    // so that the map is opened under that condition.
    visit.features.facts[Fact::packHere] = [](Game&, const std::string& pack) { return pack != "big"; };
    // The key lead_stage is the one that openMap copies into the map's stageId.
    visit.game().routes.goTo("dungeon", {{"lead_stage", "BR10_3"}});
    visit.wait();
    visit.drag({940, 60}, {20, 60}, 1);
    visit.picture("small-pack");
    visit.tap("CP10", 2);
    visit.picture("lead-locked");
    // The tap on the locked lead stage is meant to fail. It makes the chapter's window give up
    // pointing at this stage, and the arrow flies to the one that has to be fought first, if that
    // is on the page.
    visit.tap("BR10_3", 1.5);
    visit.picture("lead-first");

    visit.tidy();
    // The fact is taken out again before the second half, which would otherwise also run as if the
    // big pack were absent.
    visit.features.facts.erase(Fact::packHere);
    doubleDrops(visit);
    for (const char* part : {"btn_hero", "heroes/H21", "soul"})
        visit.tap(part);
    visit.picture("ways");
    visit.tap("ways/0");
    visit.tap("double");
    visit.picture("double-drops");
    visit.tap("words");
    visit.tap("fight");
    startFight(visit);
    watchResult(visit);
    visit.picture("defeat");
    leaveResult(visit);
    visit.picture("back-at-hero");
}
const Walk ledThere{"campaign-led", "outmatched", led};

// A shard that the first chapters have given, the last one, a boss on the way, and the end of an elite chapter.
const Walk moments{"campaign-moments", "conqueror", [](Visit& visit) {
                       for (const char* stage :
                            {"BR1_4", "BR9_8", "BR20_8", "BR6_4", "BR9_4", "BR12_4", "BR20_4", "BRE3_4", "BRH8_8"}) {
                           // The moment's view is opened directly with a stage id, so no battle
                           // has to be won for it.
                           visit.game().scenes.openSeq(CampaignDungeonMgr::MOMENT_VIEW, std::string(stage));
                           visit.wait(0.9);
                           // The entries are plain character pointers, so comparing two of them
                           // would compare addresses. The string_view makes it a comparison of the
                           // text. The extra picture falls 0.9 seconds after opening, the usual
                           // one 2.5 seconds later.
                           if (stage == std::string_view("BR9_8"))
                               visit.picture("in-the-light");
                           visit.wait(2.5);
                           visit.picture(stage);
                           visit.tap("glass");
                       }
                   }};

// On a wide screen, by swipes and by the button, with no box in the way.
const Walk lands{"campaign-lands",
                 "conqueror",
                 [](Visit& visit) {
                     visit.tap("barrierall");
                     visit.picture("map");
                     visit.tap("CP20");
                     // Each round goes back three chapters, one by the swipe and two by the
                     // button, which is why the count falls by 3: 20, 17, 14, 11, 8, 5, 2. In the
                     // last round the swipe reaches the first chapter, where the button is
                     // disabled.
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
