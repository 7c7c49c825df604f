/*
 * Walks through battles and takes pictures of them, on start data from mockBattle(). Each walk
 * builds its data with startOf(), goes in by enter() and then waits, taps or drags on the running
 * view. The delays are part of the script: a picture shows what the battle has come to by then, so
 * other camps, levels or delays change the pictures after them. Where a moment can't be timed,
 * waitFor() asks the simulation itself.
 */
#include "battle/model/battle_set_mgr.h"
#include "battle/rules/mock_battle.h"
#include "battle/view/main_view.h"
#include "battle/view/settings_views.h"
#include "tour/walk.h"

namespace vq
{

namespace
{

const MockCamp knights{{"H7", "H5", "H13", "H1", "H14", "H3"}, 40, {"SK1", "SK2", "SK8"}};
const MockCamp raiders{{"H12", "H28", "H4", "H19", "H16", "H23"}, 38};

BattleMainView& enter(Visit& visit, BattleArgs args)
{
    // Overwrites whatever the caller put there: the outcome leads to nothing here, and the walk
    // alone decides what comes next.
    args.ended = [](const BattleOutcome&) {};
    visit.game().scenes.enterNextScene(battleScene, std::move(args));
    visit.waitFor("the battle", [&] { return visit.game().scenes.getScene()->getSceneId() == battleScene; });
    return visit.part<BattleMainView>(BattleMainView::id);
}

Value startOf(Visit& visit, const MockCamp& own = knights, const MockCamp& enemy = raiders)
{
    return mockBattle(visit.device().tables, own, enemy);
}

// Drags a lord skill on the field, and stops for a picture before the finger lets go.
void aim(Visit& visit, const char* skill, Vec2 to, const std::string& picture)
{
    // The same finger, 0, has to begin, move and end the drag. It starts on the part named after
    // the skill, so that must be on the screen: the knights' lord brings SK1 and SK2.
    Stage& stage = visit.game().stage;
    stage.touchBegan(0, visit.part(skill).worldPos());
    stage.touchMoved(0, to);
    visit.wait(0.3);
    visit.picture(picture);
    stage.touchEnded(0, to);
}

const Walk fight{"battle", "lord60", [](Visit& visit) {
                     Value start = startOf(visit);
                     // Gives each enemy team something to drop, for the picture "spoils" further
                     // down.
                     for (Value& team : start["campList"]["2"])
                         team["item"] = {{"G", 1250}, {"PW1", 1}};
                     BattleMainView& view = enter(visit, {.start = start, .mapId = "BR1"});
                     sim::Battle& battle = view.run().battle();
                     // Worked out at the moment of the call, since teams move; aim() needs a point
                     // in the world and not a cell.
                     const auto onScreen = [&](const sim::BattleTeam* team) {
                         return view.field().worldOf(view.field().viewOf(*team)->middle());
                     };
                     visit.wait(1.5);
                     visit.picture("march");
                     visit.wait(10);
                     visit.picture("melee");

                     aim(visit, "SK1", onScreen(battle.army(2)[1]), "aim");
                     visit.wait(0.4);
                     visit.picture("falling-star");
                     aim(visit, "SK2", onScreen(battle.army(2)[0]), "aim-at-team");
                     visit.wait(0.2);
                     visit.picture("thunderbolt");

                     // Waits until the fourth team of the own army finds a target for its skill.
                     // The index is read anew each time, so at least four own teams must still
                     // stand here and at the tap below.
                     visit.waitFor(
                         "a full hero", [&] { return !battle.skillFindTarget(battle.army(1)[3]->teamId).empty(); }, 90);
                     visit.wait(0.3);
                     visit.picture("ready");
                     visit.tap("battle_hero_skill_btn_" + battle.army(1)[3]->heroId, 0.3);
                     visit.picture("wind-up");
                     visit.wait(0.8);
                     visit.picture("skill-flies");
                     visit.wait(0.4);
                     visit.picture("skill-lands");

                     visit.tap("pause");
                     visit.picture("pause");
                     visit.tap("settings");
                     visit.picture("settings");
                     visit.tap("confirm");
                     visit.tap("continue");
                     visit.tap("speed");
                     visit.tap("btn_auto_battle", 3);
                     visit.picture("auto");
                     // Counted only now, so that teams fallen earlier don't end the wait: with 6
                     // left, it ends at 5.
                     const std::size_t enemies = battle.army(2).size();
                     visit.waitFor(
                         "a team to fall", [&] { return battle.army(2).size() < enemies; }, 90);
                     visit.wait(0.3);
                     visit.picture("spoils");
                     visit.waitFor(
                         "the end", [&] { return battle.state().over; }, 180);
                     visit.wait(1);
                     visit.picture("over");
                 }};

const Walk crowd{"battle-arena",
                 "lord60",
                 [](Visit& visit) {
                     // Nine heroes a side make the eighteen teams of the first picture.
                     Value start = startOf(visit, {{"H7", "H8", "H15", "H24", "H22", "H20", "H10", "H11", "H25"}, 80},
                                           {{"H31", "H17", "H21", "H27", "H12", "H26", "H30", "H29", "H18"}, 80});
                     // update() merges into the lord that mockBattle() made, so his lv and
                     // lord_property stay.
                     start["lord"]["2"].update({{"sword", 184250}, {"vip", 6}, {"active", 1}, {"fashion", 2001}});
                     start["names"] = {{"2", "Morwenna"}};
                     enter(visit,
                           {.start = start, .type = BattleType::pvpArena, .mapId = "BR12", .autoFightLock = true});
                     visit.wait(16);
                     visit.picture("eighteen-teams");
                     visit.wait(14);
                     visit.picture("thick");
                     visit.tap("drop");
                     visit.tap("skip", 1);
                     visit.picture("skipped");
                 },
                 {1138, 640}};

const Walk lands{
    "battle-lands", "lord60", [](Visit& visit) {
        // teamOf() makes monsters of ids with CH: these five lead C1 to C5 and lose their skills
        // and stars.
        const MockCamp creeps{{"CH1", "CH5", "CH6", "CH4", "CH13"}, 30};
        for (const char* map : {"BR26", "BR4", "BR9", "BR14", "BR19", "BR23", "BR13", "BR6", "BR5"}) {
            enter(visit, {.start = startOf(visit, {{"H21", "H7", "H17", "H2"}, 30}, creeps), .mapId = map});
            visit.wait(8);
            visit.picture(map);
        }
    }};

const Walk tools{
    "battle-tools", "lord60", [](Visit& visit) {
        // Replaces the whole struct, so the switches that aren't named here go back to their
        // defaults.
        visit.get<BattleSetMgr>().debug = {.open = true, .showBlood = true};
        BattleMainView& view =
            enter(visit, {.start = startOf(visit, {{"H7", "H1"}, 20, {"SK8", "SK11", "SK14"}}), .mapId = "BR2"});
        // Releases the skills on given cells straight in the simulation, without the touches that
        // aim() plays.
        for (const auto& [skill, cell] : {std::pair("SK8", sim::Cell{47, 15}), {"SK14", {50, 22}}, {"SK11", {43, 8}}})
            view.run().battle().releaseLord(skill, {.cell = cell});
        visit.tap("hurt", 2);
        visit.picture("overlay");
        visit.open(battleSoundView);
        visit.picture("sounds");
    }};

}

}
