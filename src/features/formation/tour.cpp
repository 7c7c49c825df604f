/*
 * Walks through the formation screens as a player would, taking pictures on the way. Each walk
 * names the player it starts as and a list of steps, and a step relies on the screen that the one
 * before it left open, so their order matters.
 */
#include "formation/model/formation_mgr.h"
#include "formation/view/board.h"
#include "tour/city_visit.h"
#include "tour/formation_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const Walk preset{"formation", "tactician", [](Visit& visit) {
                      visit.tap("formation");
                      visit.picture("preset");
                      // Three kinds of drag: from slot to slot twice, and from a slot back to the
                      // list, which takes the hero out of the formation.
                      dragTeam(visit, "slot8", "slot5");
                      dragTeam(visit, "slot1", "slot2");
                      dragTeam(visit, "slot6", "heroes");
                      visit.picture("rearranged");
                      visit.tapAt(visit.part("slot5").worldBounds().centre()); // the board takes it
                      visit.tap("row2");
                      visit.picture("soldiers");
                      visit.tap("intro");
                      visit.picture("who-beats-whom");
                      // The introduction was opened from the window with the soldiers, so two
                      // frames have to be closed before the tabs can be tapped.
                      visit.tap("frame_close");
                      visit.tap("frame_close");
                      // The rearranged formation isn't saved yet, so changing the preset brings up
                      // the question. The next tap answers it, and the second preset appears.
                      visit.tapTab("2");
                      visit.picture("save-prompt");
                      visit.tapText("word_preservation");
                      visit.picture("empty-preset");
                      visit.wait(2);
                      visit.tap("rules");
                      visit.picture("rules");
                      visit.tap("frame_close");
                      visit.tap("skill_slots/0");
                      visit.picture("lord-skills");
                  }};

const Walk beginner{
    "formation-beginner", Walk::guest, [](Visit& visit) {
        openSparring(visit, 3);
        visit.picture("before-battle");
        // Starts the guide by hand instead of waiting for its turn. The cast to a reference throws
        // if the view on top isn't a guided formation, so the screen must be open by now.
        dynamic_cast<GuidedFormation&>(*visit.views().top()).doGuide({.bGuide = true, .org_pos = 2, .tag_pos = 1});
        visit.wait();
        visit.picture("guided");
    }};

const Walk beforeBattle{"formation-battle",
                        "lord60",
                        [](Visit& visit) {
                            openSparring(visit, 60);
                            visit.picture("before");
                            visit.tap("thumb");
                            // Each board names its boxes slot1 to slot9, so the path has to say
                            // whose board is meant.
                            dragTeam(visit, "own/slot1", "own/slot5");
                            visit.picture("compare");
                            visit.tap("back");
                            visit.tap("heroes/H14");
                            visit.tap("adjust");
                            visit.picture("stock");
                            visit.tap("frame_close");
                            visit.tap("duel");
                            visit.picture("too-few-heroes");
                        },
                        {1136, 640}};

const Walk others{
    "formation-uses", "lord60", [](Visit& visit) {
        tapRing(visit, "B2", "defence");
        for (const auto& [hero, slot] : {std::pair{"H5", "slot2"}, {"H4", "slot1"}, {"H2", "slot5"}})
            dragTeam(visit, std::string("heroes/") + hero, slot);
        visit.tap("save", 0.4);
        visit.picture("wall");
        visit.tap("back");
        visit.get<FormationMgr>().toOpenView(FormationPath::eDungeonPre, {.enemy = EnemyFormation{{{2, {"CH1"}}}}});
        visit.wait(2);
        visit.picture("dungeon");
        visit.tap("back");
        visit.get<FormationMgr>().toOpenView(FormationPath::eFormationExpeditionPre);
        visit.wait();
        // A hero has to be placed before the duel button is tried, so that the soldiers are what
        // is lacking.
        dragTeam(visit, "heroes/H5", "slot2");
        visit.picture("expedition-without-soldiers");
        visit.tap("duel");
        visit.picture("hire-soldiers");
    }};

}

}
