/*
 * Drives the game like a player and takes pictures of the guide on the way. The first walk follows
 * the tutorial with a `Pupil`, whose `before` hook compares the screen with an ordered list of
 * sights and takes the picture of the next one when it appears. The second walk looks at hints in
 * the city, in a window and, with another lord, at the towers.
 */
#include "tour/guide_steps.h"
#include "tour/tower_steps.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

// The pictures along the road, each by the line, the tip or the control that is on the screen then.
const std::pair<const char*, const char*> sights[] = {
    {"guide_line_siege_2", "the-stone-speaks"},
    {"guide_line_siege_7", "talk-in-battle"},
    {"guide_tip_siege_1", "first-skill"},
    {"guide_name", "name"},
    {"guide_line_mint_1", "quill"},
    {"guide_tip_mint_1", "plot"},
    {"guide_tip_summon_2", "free-summon"},
    {"btn_tavern_confirm", "new-hero"},
    {"guide_tip_fight_1", "tracker"},
    {"guide_from", "placing"},
    {"guide_tip_fight_3", "first-battle"},
    {"btn_battle_confirm", "victory"},
    {"guide_tip_wear_2", "rank-item"},
    {"btn_popup_ok", "level-up"},
    {"guide_tip_train_2", "training"},
    {"guide_tip_harvest_1", "harvest"},
    {"guide_tip_camelot_1", "to-camelot"},
    {"btn_task_1", "the-king"},
    {"guide_tip_rank_3", "promotion"},
    {"moment_opens", "first-shard"},
    {"guide_line_sword_1", "the-sword-in-the-stone"},
    {"btn_lord_equip_wear", "equipment"},
    {"btn_task_main", "tasks"},
    {"guide_line_alone_4", "farewell"},
};

// A name is tried as a control first. Only if the language has it as a key is its text searched
// for, so the id of a control isn't looked up as a line.
bool isInSight(Visit& visit, const char* what)
{
    return visit.find(what) || (visit.device().language.hasKey(what) && visit.findText(what));
}

// Nothing is asked of him while his lord pulls.
void watchSwordBeingDrawn(Visit& visit)
{
    visit.tap("guide_dialog");
    // The sword's control going away is the sign that the drawing is over; the extra 1.4 seconds
    // come before the picture.
    visit.waitFor("the sword to come loose", [&] { return !visit.find("lost_sword"); });
    visit.wait(1.4);
    visit.picture("the-sword-is-drawn");
}

const Walk firstHour{"first-hour", Walk::firstHour, [](Visit& visit) {
                         std::size_t seen = 0;
                         Pupil pupil(visit);
                         pupil.before = [&] {
                             // The size is tested first, because `seen` equals the size after the
                             // last sight and would index past the end. Only the next sight is
                             // looked for, so one that never appears holds up all those behind it.
                             if (seen == std::size(sights) || !isInSight(visit, sights[seen].first))
                                 return;
                             visit.picture(sights[seen++].second);
                             if (isInSight(visit, "guide_line_sword_1"))
                                 watchSwordBeingDrawn(visit);
                         };
                         skipOpening(visit);
                         pupil.follow([] { return false; });
                         // Because of the fixed order, a single missing sight leaves `seen` below
                         // the size, and the walk fails here.
                         require(seen == std::size(sights), "the tutorial hasn't shown all that it should");
                         visit.wait(2);
                         visit.picture("on-his-own");
                     }};

const Walk hints{"hints", "collector", [](Visit& visit) {
                     comeBackWithHints(visit);
                     visit.wait();
                     visit.picture("in-the-city");
                     visit.tap("btn_menu_lord", 1.5);
                     visit.picture("in-a-window");
                     visit.tap("btn_lord_skl_tab", 1.5);
                     visit.picture("last-of-a-chain");

                     // The second half plays as another lord, so the hints have to be brought back
                     // for him as well.
                     visit.enter("lord19");
                     comeBackWithHints(visit);
                     openTowers(visit);
                     visit.picture("towers");
                     visit.tap("btn_tower_enter", 1.5);
                     visit.picture("first-floor");
                 }};

}

}
