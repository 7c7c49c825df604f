/*
 * Plays through the game's tasks as a player would: each Walk has a name and a function that taps
 * controls by id, takes named pictures and waits for what should follow. The steps of a walk build
 * on each other, so their order is part of the script. Progress is judged by the states in
 * TaskMgr, which expectState waits for, while talks with characters go through talkThrough. Most
 * walks start from a tap on the tracker or the task button.
 */
#include "city/model/city_mgr.h"
#include "city/view/map/city_view.h"
#include "task/model/task_mgr.h"
#include "tour/campaign_steps.h"
#include "tour/city_visit.h"
#include "tour/hub_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// Looks the task up anew at each check, so no pointer is kept while the lists change. A task that
// is not listed counts as not there yet, which lets a walk wait for one that an earlier step has
// still to bring.
void expectState(Visit& visit, const std::string& id, TaskStep state)
{
    visit.waitFor("the state of " + id, [&] {
        const Task* task = visit.get<TaskMgr>().find(id);
        return task && task->state == state;
    });
}

// A new lord's first task from its offer to its reward, and the way to his second.
const Walk first{"tasks-first", Walk::guest, [](Visit& visit) {
                     visit.tap("btn_task");
                     visit.picture("offered");
                     visit.tap("tasks/MQ_10/go");
                     expectState(visit, "MQ_10", TaskStep::accepted);
                     // The same button as before, but now the task is accepted: the first tap took
                     // the task, this one leads to the place where it is done. Without the wait
                     // between them the second tap could still meet the offer.
                     visit.tap("tasks/MQ_10/go", 1.5);
                     visit.picture("way");
                     tapBuilding(visit, "73");
                     visit.tap("btn_build_ok");
                     visit.tap("btn_build_imed");
                     // The claim button tapped below belongs to a complete task, so the window is
                     // opened again only after this state has come.
                     expectState(visit, "MQ_10", TaskStep::complete);
                     visit.wait();
                     visit.tap("btn_task");
                     visit.picture("complete");
                     // The banner grows for 0.5 and fades for 0.6, so its picture has to follow
                     // soon after the claim. The reward is pictured later, when the banner is on
                     // its way out.
                     visit.tap("tasks/MQ_10/claim", 0.7);
                     visit.picture("banner");
                     visit.wait(0.7);
                     visit.picture("reward");
                     visit.wait(3);
                     visit.tap("frame_close");
                     visit.tap("task_main_rend", 1.2);
                     visit.picture("tracked");
                     visit.tap("task_main_rend");
                     visit.part("gold_one");
                 }};

const Walk novice{"tasks-novice", "story_novice", [](Visit& visit) {
                      visit.tap("task_main_rend");
                      // The gift's window registers this id while it is built, so finding the
                      // button shows that the window is there.
                      visit.waitFor("the gift", [&] { return visit.find("btn_task_1") != nullptr; });
                      visit.wait();
                      visit.picture("gift");
                      visit.tap("btn_task_1");
                      visit.picture("taken");
                  }};

// The tracker leaves little room to the castle's ring.
void showCastleAtWork(Visit& visit)
{
    raiseCastle(visit);
    cityMap(visit).select(castleSlot);
    visit.wait();
    visit.picture("castle-at-work");
    // Leaves the selection again, so that the walk can go on from the plain city.
    visit.back();
}

const Walk busy{"tasks-busy", "story_busy", [](Visit& visit) {
                    visit.picture("tracker");
                    showCastleAtWork(visit);
                    visit.tap("btn_task");
                    visit.picture("story");
                    visit.tapTab("word_growUp");
                    visit.picture("growth");
                    visit.tap("tasks/GD_70/claim", 4);
                    // Claiming GD_70 has to bring GD_100 into the list, already accepted, before
                    // its own button can be tapped.
                    expectState(visit, "GD_100", TaskStep::accepted);
                    visit.picture("next");
                    visit.tap("tasks/GD_100/go", 1.5);
                    visit.picture("way");
                }};

// Through all pages of a talk about the first task that is listed.
void talkThrough(Visit& visit, const std::string& picture)
{
    awaitNpcDialog(visit);
    visit.picture(picture);
    // The view is looked for before each tap, so a talk of three pages gets three taps and the
    // loop ends. The limit of six keeps a talk that does not close from holding the walk forever;
    // the caller's next wait then notices it.
    for (int pages = 0; pages < 6 && visit.views().get(NpcPage::view); ++pages)
        visit.tap("btn_task_1");
}

// The Queen's task: fetched in the hub, done at home by way of the growth tasks, and handed in to her.
void castleForTheQueen(Visit& visit)
{
    visit.picture("arrow");
    visit.tap("task_main_rend");
    talkThrough(visit, "offer");
    expectState(visit, "MQ_203", TaskStep::accepted);
    // The task is accepted in the hub but done at home, so the city scene must be there before its
    // controls are tapped.
    visit.waitFor("the city", [&] { return visit.game().scenes.getScene()->getSceneId() == User::cityScene; });
    visit.wait();
    visit.picture("growth-arrow");
    visit.tap("GD_10", 4);
    visit.tap("GD_20", 1.5);
    visit.picture("way");

    CityMgr& city = visit.get<CityMgr>();
    // Works through the list one entry at a time. A slot that already holds something is upgraded
    // and its kind is ignored; an empty one is built on. If slot 69 is empty, the first {69, "B3"}
    // builds there and the second upgrades what now stands.
    const auto raise = [&](std::initializer_list<std::pair<int, const char*>> works) {
        for (const auto& [slot, kind] : works) {
            city.town().at(slot) ? city.upgrade(slot, false, city) : city.build(slot, kind, false, city);
            visit.wait();
            visit.pass(300);
        }
    };
    raise({{73, "B11"}, {1, "B1"}, {69, "B3"}, {69, "B3"}, {1, "B1"}});
    expectState(visit, "MQ_203", TaskStep::complete);
    // Both views are recognised by the same control, so the order of these names decides which
    // rise of the castle each picture shows.
    for (const char* risen : {"second-room", "manor"}) {
        visit.waitFor("the castle to be admired", [&] { return visit.find("go_on") != nullptr; });
        visit.wait();
        visit.picture(risen);
        visit.tap("glass");
    }
    visit.tap("btn_task");
    visit.tap("tasks/MQ_203/claim");
    // The claim does not end the task by itself here: the talk comes first, and MQ_210 is offered
    // after it.
    talkThrough(visit, "thanks");
    expectState(visit, "MQ_210", TaskStep::offered);
    visit.wait(4);
    visit.picture("next");
}
const Walk castle{"tasks-castle", "story_castle", castleForTheQueen};

// Before the hub is open, the tracker leads straight to the stage.
const Walk firstStage{"tasks-stage", "story_recruit", [](Visit& visit) {
                          visit.tap("task_main_rend", 2.5);
                          visit.picture("way");
                          visit.tap("btn_battlefield_BR1_1");
                          visit.tap("btn_enter_dungeon");
                          startFight(visit);
                          // The result has to be watched and left before the tracker can be
                          // reached again for the next step.
                          watchResult(visit);
                          leaveResult(visit);
                          expectState(visit, "MQ_30", TaskStep::complete);
                          visit.picture("won");
                          // A tap on the tracker is enough to go on from the completed MQ_30 to
                          // the offer of MQ_40; the task window is not opened in between.
                          visit.tap("task_main_rend");
                          expectState(visit, "MQ_40", TaskStep::offered);
                      }};

// A side task: accepted from the arena's master, who sends the lord through the portal, and done by a sweep.
const Walk side{"tasks-side", "story_side", [](Visit& visit) {
                    visit.tap("BQ_40");
                    awaitNpcDialog(visit);
                    visit.tap("btn_task_1");
                    visit.picture("offer");
                    // The first tap turned to the page with the offer, this second one accepts it.
                    visit.tap("btn_task_1");
                    expectState(visit, "BQ_40", TaskStep::accepted);
                    visit.wait(5);
                    visit.picture("way");
                    visit.tap("BR1_1");
                    visit.tap("sweep_often", 4);
                    expectState(visit, "BQ_40", TaskStep::complete);
                    // Clears away what the sweep has opened, so that BQ_40 can be tapped again.
                    visit.views().closeAll();
                    visit.wait(2);
                    visit.tap("BQ_40");
                    talkThrough(visit, "done");
                    // A side task that was handed in leaves the list, so there is no state left to
                    // compare. expectState would wait in vain here, as it needs the task to be
                    // found.
                    visit.waitFor("the task to go", [&] { return !visit.get<TaskMgr>().find("BQ_40"); });
                }};

const Walk mount{"tasks-mount", "story_mount", [](Visit& visit) {
                     visit.tap("task_main_rend");
                     talkThrough(visit, "captain");
                     visit.waitFor("the news", [&] { return visit.findText("word_unlockFunction") != nullptr; });
                     visit.wait();
                     visit.picture("opened");
                     // Checked by the riding button itself, after the news of the unlocked
                     // function has been seen and pictured.
                     visit.waitFor("the mount", [&] { return visit.find("btn_lord_mount_ride") != nullptr; });
                 }};

const Walk over{"tasks-over", "lord60", [](Visit& visit) {
                    visit.tap("btn_task");
                    visit.picture("");
                }};

}

}
