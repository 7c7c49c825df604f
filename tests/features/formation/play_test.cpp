/*
 * Plays the formation screens, and the battles that follow from them, as a player would: with
 * taps, drags and waits on a Visit, through which game, device and server are reached. A test
 * opens a screen or starts a battle directly, acts on named parts, and compares what the server
 * has stored, what the managers hold, or which view and scene are in front. Requests and scene
 * changes take time, so checks that depend on them come after a wait. Handlers, prepared accounts
 * and replaced rows or views have to be in place before the step that uses them.
 */
#include "battle/model/battle_set_mgr.h"
#include "city/model/city_mgr.h"
#include "core/files.h"
#include "formation/view/board.h"
#include "hero/model/hero_mgr.h"
#include "hero/view/item_access.h"
#include "lord/model/lord_mgr.h"
#include "test_battle/model/debug_mgr.h"
#include "tour/formation_steps.h"
#include "tour/stand_in.h"
#include "tour/unsteady_line.h"
#include "ui/lists/page_view.h"
#include "ui/widgets/tab_bar.h"

#include <gmock/gmock.h>

namespace vq
{

namespace
{

// GoogleTest builds a new fixture for each test, so no two of them share a Visit, and all of them
// start from the same first formation of lord60.
struct Formation : testing::Test {
    Visit visit{"lord60"};

    // Asks the server and not FormationMgr, so a move made on the board but never sent does not
    // show up here. The type chooses the kind of formation and the number one entry of it: 0 and
    // "1" give the first preset. A number that the answer lacks is read as an empty object.
    Placement saved(int type, const char* number)
    {
        const Value all = visit.ask("AttackAction.viewFormation", {{"type", type}})["info"]["formation"];
        return placementOf(readWire<FormationEntry>(all.value(number, Value::object())));
    }
    const std::string& scene() { return visit.game().scenes.getScene()->getSceneId(); }
    // The name serves twice: as the label of the wait and as the scene id that has to be in front
    // before the test goes on.
    void waitForScene(const std::string& name)
    {
        visit.waitFor(
            name, [&] { return scene() == name; }, 200);
    }
    // The view alone is not enough, as its buttons come later: rules_test.cpp expects them at
    // 4.058 after one of its victories. Waiting five more covers that, so a tap right after this
    // call meets them.
    void seeResult()
    {
        watchUntil(visit, UserBattleMgr::resultView);
        visit.wait(5);
    }
};

TEST_F(Formation, DragsAreSavedOnlyWhenThePlayerSaysSo)
{
    const Placement before = saved(0, "1");
    visit.tap("formation");
    dragTeam(visit, "slot8", "slot9");
    // With a move unsaved, back is not the end of it: one more window has to be shut with
    // frame_close before no view is left. Leaving this way must not touch what the server has.
    visit.tap("back");
    visit.tap("frame_close");
    EXPECT_EQ(visit.views().top(), nullptr);
    EXPECT_EQ(saved(0, "1"), before);

    visit.tap("formation");
    dragTeam(visit, "slot1", "slot2");
    dragTeam(visit, "slot6", "heroes");
    // H2 is tapped and not dragged, and still the placement expected below is without him.
    visit.tap("heroes/H2");
    dragTeam(visit, "heroes/H3", "slot7");
    visit.tapAt(visit.part("slot7").worldBounds().centre()); // the board takes the touches of its slots
    visit.tap("row2");
    visit.tap("frame_close");
    // Turning to another tab with unsaved moves brings up a question, and word_preservation is the
    // answer that saves. What gets stored is formation 1, which is being left, not formation 3,
    // which was tapped.
    visit.tapTab("3");
    visit.tapText("word_preservation");
    EXPECT_EQ(saved(0, "1"), (Placement{{1, "H5"}, {2, "H4"}, {3, "H15"}, {7, "H3"}, {8, "H14"}}));
    // The row is kept with the hero and not in the Placement, which knows slots and ids alone, so
    // it has to be checked apart.
    EXPECT_EQ(visit.get<HeroMgr>().heroes.had.get("H3").hero_pos, 2);

    // H5 already stands in formation 1. A hero may be in several presets at once, and the third
    // one was empty until now, so he is all that it holds afterwards.
    dragTeam(visit, "heroes/H5", "slot4");
    visit.tap("save");
    EXPECT_EQ(saved(0, "3"), (Placement{{4, "H5"}}));
}

// Who never had soldiers of the kind that he leads stands there without any.
TEST(FormationSoldiers, RidersAreTrainedInTheStablesOnceTheyStand)
{
    // No account is entered yet: the two that are prepared below must be known to the server
    // before train enters them.
    Visit visit{Visit::Options()};
    // Takes the first hero who leads soldier type 3 and no other, so the test does not hang on a
    // fixed id. The tables must hold such a hero, since the result of the search is dereferenced
    // at once.
    const std::string rider = std::ranges::find_if(visit.device().tables.get<HeroKind>(), [](const auto& hero) {
                                  return hero.id.starts_with('H') && hero.row.soldier_type == std::vector{3};
                              })->id;
    visit.server().extend([&](server::Actions& actions) {
        actions.prepared("horseman", [&](server::Call& call) { gainHero(call, rider); });
        // Starts from everything that horseman has and adds building B9 at level 1. That is the
        // one difference between the two accounts, so whatever train brings up differently comes
        // from it.
        actions.prepared("horseman_at_home", [&](server::Call& call) {
            call.begin("horseman");
            call.mine<City>().building_list.set(41, {"B9", 1});
        });
    });
    const auto train = [&](const char* account) {
        visit.enter(account);
        openSparring(visit, 1);
        dragTeam(visit, "heroes/" + rider, "slot7");
        visit.tap("adjust"); // for him who lacks some
        visit.tap("produce");
    };
    // Without B9 the same taps end in a message that names the building and its level 1, and the
    // produce button is still there.
    train("horseman");
    EXPECT_TRUE(visit.findText(tr("unlock_build", tr("build_name_B9"), 1)));
    EXPECT_TRUE(visit.find("produce")) << "he stays where he is";
    train("horseman_at_home");
    EXPECT_TRUE(visit.find("btn_camp_train"));
}

// Each of the six has all his soldiers, but the second one could lead better ones.
TEST_F(Formation, TheSoldiersWindowOpensOnTheFirstWithARedDot)
{
    openSparring(visit, 60);
    visit.tap("adjust");
    visit.tap("heroes/H5/head");
    // The page is turned by hand before the tap, so that S1 can be reached.
    visit.part<QEPageView>("kinds").setCurPage(1);
    visit.tap("S1");
    visit.tap("frame_close");
    // Choosing S1 for H5 is what makes him the one hero with something to improve; the other five
    // stay out of the list.
    EXPECT_THAT(visit.get<FormationMgr>().heroesToAdjust.get(), testing::ElementsAre("H5"));
    // This time no head is tapped. H5 leads S1 now, so the mark on S1 shows that the window has
    // opened on him by itself.
    visit.tap("adjust");
    EXPECT_TRUE(visit.find("S1/mark"));
}

TEST_F(Formation, OnlyTheFirstFormationCountsForTheLordsPower)
{
    // The lord is held by reference and read anew after each save, while whole and wintra are
    // copies from before the first move. The difference between them is what the lord must have
    // without H3.
    const Lord& lord = visit.get<UserLordMgr>().lord;
    const std::int64_t whole = lord.sword, wintra = visit.get<HeroMgr>().heroes.had.get("H3").sword;
    std::vector<std::int64_t> rises;
    visit.game().events.addTaskListener(visit.get<HeroMgr>(), UserLordMgr::HISTORY_SWORD_UP,
                                        [&](const TaskEvent&) { rises.push_back(lord.sword); });
    visit.tap("formation");
    dragTeam(visit, "slot6", "heroes");
    visit.tap("save");
    EXPECT_EQ(lord.sword, whole - wintra);
    // The same hero goes into the second formation, and the lord's power stays at whole - wintra.
    visit.tapTab("2");
    dragTeam(visit, "heroes/H3", "slot4");
    visit.tap("save");
    EXPECT_EQ(lord.sword, whole - wintra);
    visit.tap("back");
    EXPECT_TRUE(rises.empty());

    // Back in formation 1, H3 brings the power up to whole again, and the listener must hear of it
    // exactly once. The list is compared after the screen has been left, so news sent on the way
    // out would count too.
    visit.tap("formation");
    dragTeam(visit, "heroes/H3", "slot6");
    visit.tap("save");
    visit.tap("back");
    EXPECT_EQ(rises, std::vector{whole});
}

TEST_F(Formation, ATeamOfAFormationThatASecondFingerHasTurnedAwayIsDroppedNowhere)
{
    openSparring(visit, 2);
    Stage& stage = visit.game().stage;
    const Vec2 from = visit.part("slot8").worldBounds().centre(), to = visit.part("slot9").worldBounds().centre();
    // The touches go to the stage directly, because dragTeam makes a whole drag in one call and
    // leaves no room for a second finger. The first finger stops half way, with the team still in
    // the air.
    stage.touchBegan(0, from);
    stage.touchMoved(0, from + (to - from) * 0.5f);
    visit.wait(0.1);
    const Vec2 tab = dynamic_cast<QETabBar&>(visit.part("tabs")).getBtnByIndex(2)->worldBounds().centre();
    stage.touchBegan(1, tab);
    stage.touchEnded(1, tab);
    // The tab has to be turned before the first finger goes on, so that it lifts over slot9 of a
    // board that no longer shows the team it carries.
    visit.wait(0.5);
    stage.touchMoved(0, to);
    stage.touchEnded(0, to);
    visit.wait();
    EXPECT_EQ(visit.device().log.faults(), 0);
}

TEST_F(Formation, TheWallIsUnchangedAfterItsFirstSave)
{
    Placement wall = saved(0, "1");
    // Nothing has been saved for the wall yet, and the server answers with the first preset in its
    // place.
    EXPECT_EQ(saved(2, "100"), wall) << "until then he sees who fights for him";
    visit.game().routes.goTo("formation_defence");
    visit.wait();
    dragTeam(visit, "slot8", "slot9");
    visit.tap("save");
    visit.tap("back");
    // No view is left after back alone, so no question about unsaved moves came up. In the first
    // test, where the move was not saved, it took frame_close as well.
    EXPECT_EQ(visit.views().top(), nullptr);
    wall[9] = wall.at(8);
    wall.erase(8);
    EXPECT_EQ(saved(2, "100"), wall);
}

TEST_F(Formation, AWonBattleSavesPaysOnceAndLeadsBackAlsoAfterItsReplay)
{
    const std::int64_t gold = visit.game().user.getItem("G");
    int backs = 0;
    visit.get<BattleSetMgr>().autoFight = true;
    openSparring(visit, 2, {.back = [&] { ++backs; }});
    dragTeam(visit, "slot8", "slot9");
    visit.tap("duel");
    seeResult();
    // The replay ends in the result view like the battle itself. The checks on gold and on backs
    // below make sure that this second ending neither pays nor leads out a second time.
    visit.tap("play_back", 3);
    EXPECT_TRUE(visit.findText("battle_replay_title"));
    seeResult();
    // There is no wait between the presses, so the second one arrives while the first is still
    // leading out. It must not bring up signOut_tips, and back must not be called twice.
    for (int pressed = 0; pressed < 2; ++pressed)
        visit.game().stage.key("back");
    waitForScene(User::cityScene);
    EXPECT_EQ(visit.findText("signOut_tips"), nullptr);
    EXPECT_EQ(backs, 1);
    EXPECT_EQ(visit.game().user.getItem("G"), gold + 100);
    // Nobody tapped save: duel has stored the moved team, and FormationMgr has to agree with the
    // server about it.
    EXPECT_EQ(saved(0, "1").at(9), "H14");
    EXPECT_EQ(placementOf(visit.get<FormationMgr>().record(FormationProxyType::PRESET)->formation.at(1)),
              saved(0, "1"));
}

TEST_F(Formation, ALostBattleCostsSoldiersAndCanBeFoughtAgain)
{
    const int fit = visit.get<CityMgr>().town().fitSoldiers();
    bool mayAgain = false;
    openSparring(visit, 110, {.mayFightAgain = [&] { return mayAgain; }});
    visit.tap("duel");
    seeResult();
    EXPECT_LT(visit.get<CityMgr>().town().fitSoldiers(), fit);
    // As long as mayFightAgain says no, the tap starts nothing, and the last battle is still the
    // one that has its result.
    visit.tap("continue_battle");
    EXPECT_TRUE(visit.get<UserBattleMgr>().last()->result);
    mayAgain = true;
    visit.tap("continue_battle");
    // A battle that has just begun has no result yet, which is how the new one is told from the
    // old. Its request must name the city to return to, although it was started from a battle's
    // result.
    EXPECT_FALSE(visit.get<UserBattleMgr>().last()->result);
    EXPECT_EQ(visit.get<UserBattleMgr>().last()->request.scene_id, User::cityScene);
}

TEST_F(Formation, ARefusedStartSavesNothingAndARefusedResultLeadsOut)
{
    const Placement before = saved(0, "1");
    openSparring(visit, 0);
    dragTeam(visit, "slot8", "slot9");
    // This start is refused, so the move from slot8 to slot9 must not have reached the preset,
    // unlike after a duel that goes through.
    visit.tap("duel");
    EXPECT_EQ(placementOf(visit.get<FormationMgr>().record(FormationProxyType::PRESET)->formation.at(1)), before);
    visit.tap("back");

    bool refused = false;
    openSparring(visit, 2, {.refused = [&] { refused = true; }});
    visit.tap("duel");
    // The battle has to be running before the other request is sent. That request opens another
    // battle on the server, which then refuses the result of this one.
    waitForScene(battleScene);
    visit.ask("AttackAction.attackPreInfo", {{"pk_type", 999}, {"b_id", "30"}}); // as from a second device
    waitForScene(User::cityScene);
    EXPECT_TRUE(refused);
}

TEST_F(Formation, TheGuideAllowsOneMoveOnly)
{
    Owner guide;
    int moves = 0;
    visit.game().events.addTaskListener(guide, "FormationMoveEnd_1", [&](const TaskEvent&) { ++moves; });
    openSparring(visit, 2);
    auto& screen = dynamic_cast<GuidedFormation&>(*visit.views().top());
    ASSERT_TRUE(screen.doGuide({.bGuide = true, .org_pos = 8, .tag_pos = 9}));
    // Three wrong moves: another team to the right slot, the right team to another slot, and the
    // right team back to the list. None of them may send the event that ends the step, and back
    // throws while the guide holds the screen.
    dragTeam(visit, "slot4", "slot9");
    dragTeam(visit, "slot8", "slot7");
    dragTeam(visit, "slot8", "heroes");
    EXPECT_THROW(visit.tap("back"), Error);
    EXPECT_EQ(moves, 0);
    dragTeam(visit, "slot8", "slot9");
    EXPECT_EQ(moves, 1);
    // An empty step sets the screen free. The next one is turned down because the team from slot8
    // now stands at its target, slot9.
    screen.doGuide({});
    EXPECT_FALSE(screen.doGuide({.bGuide = true, .org_pos = 4, .tag_pos = 9})) << "somebody stands there";
    visit.wait();
    visit.tap("back");
    EXPECT_EQ(visit.views().top(), nullptr);
}

TEST_F(Formation, TheResultWaitsForATasksNewsAndAStoredBattleEndsInItsAnalysis)
{
    UserBattleMgr& battles = visit.get<UserBattleMgr>();
    // With this flag set, the result arrives from the server but its view is held back. The flag
    // is cleared before the event goes out, and then the view may open.
    battles.bShowTaskComplete = true;
    battles.startBattleToServer({.order = {.battle_type = BattleType::eveDebug, .b_id = "1"}});
    visit.waitFor(
        "the result", [&] { return battles.last() && battles.last()->result; }, 200);
    EXPECT_EQ(visit.views().get(UserBattleMgr::resultView), nullptr);
    battles.bShowTaskComplete = false;
    visit.game().events.dispatchEvent({"TASK_COMPLETE_EFT_OVER"});
    seeResult();
    visit.tap("confirm");
    waitForScene(User::cityScene);

    // A copy, taken before the replay starts, because last() tells of the replay from then on. The
    // key of the stored battle is read from the old result in the same way.
    const Value fought = sim::writeStatistics(*battles.last()->statistics);
    battles.pkPlayBack({.battle_type = BattleType::eveDebug}, battles.last()->result->info.at("pk_key"));
    watchUntil(visit, UserBattleMgr::analysisView);
    EXPECT_EQ(sim::writeStatistics(*battles.last()->statistics)["1"], fought["1"]);
    visit.wait();
    visit.tap("frame_close");
    waitForScene(User::cityScene);
}

TEST_F(Formation, WhoWantsToSeeAForgottenBattleIsToldSo)
{
    visit.server().extend([](server::Actions& actions) {
        // An answer that succeeds but carries a null pk_data is how a battle is reported as no
        // longer stored. The player gets a message and no scene is opened.
        actions.on("AttackAction.playBack", [](server::Call& call) { call.answer({{"pk_data", nullptr}}); });
    });
    visit.get<UserBattleMgr>().pkPlayBack({.battle_type = BattleType::eveDebug}, "long ago");
    visit.wait();
    EXPECT_NE(visit.findText("battle_not_stored"), nullptr);
    EXPECT_EQ(scene(), User::cityScene);
}

TEST_F(Formation, AWonBattleOutlivesTheLineToTheServer)
{
    const auto gold = [this] { return visit.game().user.getItem("G"); };
    // The server hears of the end, but its answers get lost.
    const auto winWithoutALine = [this] {
        UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
            UnsteadyLine::Mishap mishap;
            // Empties the answers to AttackAction.attack alone. AttackAction.attackPreInfo does
            // not end in that name, so the battle can still begin.
            if (request.url.ends_with("AttackAction.attack"))
                mishap.retold = [](const std::string&) { return ""; };
            return mishap;
        };
        visit.get<BattleSetMgr>().autoFight = true;
        visit.get<UserBattleMgr>().startBattleToServer({.order = {.battle_type = BattleType::eveDebug, .b_id = "2"}});
        visit.waitFor(
            "the question", [this] { return visit.findText("request_kept") != nullptr; }, 200);
        visit.wait();
        UnsteadyLine::of(visit.device()).mishap = {};
    };
    const std::int64_t before = gold();
    winWithoutALine();
    // Asks again on a line that works by now. The server had heard of the victory the first time,
    // so the repeated request must not add another 100.
    visit.tap("btn_msgbox_confirm");
    seeResult();
    EXPECT_EQ(gold(), before + 100) << "it is paid once";
    visit.tap("confirm");
    waitForScene(User::cityScene);

    // The second time the question is declined, and the gold comes in when the player returns: 100
    // from each battle makes 200. The news of the late victory is what tells him.
    winWithoutALine();
    visit.tapText("word_cancel");
    visit.comeBack();
    EXPECT_EQ(gold(), before + 200);
    visit.waitFor("the news", [this] { return visit.findText("battle_late_win") != nullptr; });
}

TEST_F(Formation, AnUnseenBattleIsSettledWhereThePlayerStands)
{
    standIn(visit, BattleType::pvpHelpRevenge);
    bool won = false;
    visit.get<UserBattleMgr>().startBattleToServer(
        {.order = {.battle_type = BattleType::pvpHelpRevenge, .fid_w = "7", .pk_key = "k", .form = 1},
         .done = [&](auto&, auto& result) { won = result.won(); }});
    // No scene and no result view are to be expected here, so the callback is what brings the
    // outcome.
    visit.wait(2);
    EXPECT_TRUE(won);
    EXPECT_EQ(scene(), User::cityScene);
    EXPECT_EQ(visit.views().top(), nullptr);
}

TEST_F(Formation, AnArenaOpponentIsScoutedAndMetWithTheArenasFormation)
{
    standIn(visit, BattleType::pvpArena, {.scout = [](server::Call&) {
                return R"({"hsword": 900, "hformation": {"order": [
                    {"team_pos": "2", "hero": {"id": "H7", "soldier": {"soldier_id": "S1"}}}]}})"_json;
            }});
    std::int64_t sword = 0;
    visit.get<FormationMgr>().toOpenView(FormationPath::eArenaPreWar,
                                         {.battle = {{.b_id = "17"}},
                                          .askEnemy = {{"type", 3}, {"rank", 17}},
                                          .onSwordChange = [&](std::int64_t now) { sword = now; }});
    visit.wait();
    // The 900 is the hsword from the scouted answer, handed on through onSwordChange.
    EXPECT_EQ(sword, 900);
    dragTeam(visit, "slot2", "slot5"); // until he saves another one, his first preset stands there
    visit.tap("duel");
    seeResult();
    EXPECT_EQ(visit.get<UserBattleMgr>().last()->start["campList"]["1"].size(), 6u);
    // Type 1 with number 200 is what duel has stored for the arena. H5 came from slot 2 of the
    // first preset and is now at 5.
    EXPECT_EQ(saved(1, "200").at(5), "H5");
}

TEST_F(Formation, HiredSoldiersJoinTheTeamsAndARefusalLeavesTheOffer)
{
    visit.server().extend([](server::Actions& actions) {
        actions.on("AttackExpeditionAction.buySoldier", [calls = 0](server::Call& call) mutable {
            // The count lives in the handler, so the first purchase fails and the second goes
            // through with as many soldiers as were asked for.
            call.require(++calls > 1);
            call.answer({{"add_num", call.read<BuySoldiers>().num}});
        });
    });
    BaseView* screen = visit.get<FormationMgr>().toOpenView(FormationPath::eFormationExpeditionPre);
    visit.wait();
    visit.tap("duel"); // with the six of his first formation
    EXPECT_FALSE(visit.get<FormationMgr>().heroesToAdjust.get().empty());
    visit.tapText("72");
    // After the refusal the offer still lies over the screen, so the same 72 can be tapped again
    // without another duel.
    EXPECT_NE(visit.views().top(), screen);
    visit.tapText("72");
    EXPECT_EQ(visit.views().top(), screen);
    EXPECT_EQ(visit.get<FormationMgr>().record(FormationProxyType::EXPEDITION)->soldier_num, 72);
    EXPECT_TRUE(visit.get<FormationMgr>().heroesToAdjust.get().empty());
}

TEST(LoseTips, OneThatHasBeenSeenToSlidesAwayAndTheListIsSortedAnew)
{
    // Declared before the Visit, and so destroyed after it, because the replaced row and its watch
    // refer to it.
    Observable<bool> starWaits{true};
    Visit visit{Visit::Options()};
    RedDotRow& row = *std::ranges::find(visit.features.redDots, RedDot::HERO_UP_STAR, &RedDotRow::id);
    // The row now depends on starWaits alone, so the test decides when the dot of H2 goes out. It
    // is replaced before the account is entered.
    row = {RedDot::HERO_UP_STAR, "",
           [&](Game&) {
               return Value{{"H2", starWaits.get()}};
           },
           [&](Game&, RedDotWatch& watch) { watch.on(starWaits); }};
    visit.enter("lord60");
    openSparring(visit, 110);
    visit.tap("duel");
    watchUntil(visit, UserBattleMgr::resultView);
    visit.wait();
    // Looks the row up anew on each call: after sorting, another tip may stand at place 1, and a
    // kept reference would not tell.
    const auto second = [&]() -> ListRow& { return *visit.part<QEScrollList>("tips").getItem("1"); };
    ASSERT_EQ(second().name(), "LT_HEROSTAR");
    visit.tap(second());
    ASSERT_NE(visit.views().top(), visit.views().get(UserBattleMgr::resultView));
    // The dot goes out while another window covers the result. After 0.7 the old tip is caught on
    // its way to the left, and after a full wait another one stands in its place at 0.
    starWaits = false;
    visit.tap("frame_close", 0.7);
    EXPECT_LT(second().part<Node>("body").pos().x, 0);
    visit.wait();
    EXPECT_NE(second().name(), "LT_HEROSTAR");
    EXPECT_EQ(second().part<Node>("body").pos().x, 0);
}

// From a hero's window he is sent on to a shop, which closes all others.
TEST_F(Formation, WhoGoesShoppingAfterALostBattleComesBackToItsResult)
{
    openSparring(visit, 110);
    visit.tap("duel");
    seeResult();
    visit.tap("tips/0");
    showWays(visit.game(), "HS1", AccessWay::heroMainSoul, "H2");
    visit.wait();
    visit.tapText("get_way_22");
    // The shop has closed the result view along with the others. Closing the shop has to bring it
    // back, so that the player can still leave the battle in the usual way.
    EXPECT_EQ(visit.views().get(UserBattleMgr::resultView), nullptr);
    visit.tap("frame_close");
    ASSERT_EQ(visit.views().top(), visit.views().get(UserBattleMgr::resultView));
    visit.tap("close");
    waitForScene(User::cityScene);
}

TEST_F(Formation, AResultThatCantBeShownLeadsHomeWithAWord)
{
    // The factory of the view throws in place of building it, so the failure comes after the
    // battle, when the player is still in its scene and needs a way out.
    visit.features.views[UserBattleMgr::resultView] = [](Game&) -> std::unique_ptr<BaseView> {
        throw Error("the window is broken");
    };
    visit.get<UserBattleMgr>().startBattleToServer({.order = {.battle_type = BattleType::eveDebug, .b_id = "2"}});
    waitForScene(battleScene);
    visit.waitFor(
        "a word", [&] { return visit.findText("err_view") != nullptr; }, 200);
    waitForScene(User::cityScene);
}

TEST(LordSkills, TheOneThatIsChosenGoesIntoBattle)
{
    Visit visit("tactician");
    openSparring(visit, 2);
    const SkillSlots before = visit.get<FormationMgr>().skillSlots.get();
    ASSERT_EQ(before.size(), 3u);
    visit.tap("skill_slots/1");
    visit.tap("choices/0");
    // The parts are counted from 0 and the slots from 1, so skill_slots/1 changes what is read at
    // 2.
    const std::string chosen = visit.get<FormationMgr>().skillSlots.get().at(2);
    EXPECT_NE(chosen, before.at(2));
    visit.tap("duel");
    // Looks into the data with which the battle was started, so the choice has to have reached the
    // battle and not just the slots on the screen.
    const Value& skills = visit.get<UserBattleMgr>().last()->start["lord"]["1"]["lord_skills"];
    EXPECT_TRUE(skills.contains(chosen));
    EXPECT_FALSE(skills.contains(before.at(2)));
}

TEST_F(Formation, TestBattlesRunAsOftenAsAskedAndAreCounted)
{
    DebugMgr& tests = visit.get<DebugMgr>();
    tests.loop = 2;
    visit.open(DebugMgr::panel);
    visit.tap("switch");
    visit.tap("start");
    // The number in loop goes down as the battles are fought, so 0 marks the end of the run; the
    // log then has to begin with 2.
    visit.waitFor(
        "the end of the run", [&] { return tests.loop == 0; }, 400);
    EXPECT_TRUE(readFile(visit.device().folder / "debug/battle_log.txt").starts_with("2\n"));
    EXPECT_FALSE(tests.setBarrier("1,999,1,2"));
}

}

}
