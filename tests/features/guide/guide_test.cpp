/*
 * Runs the guide over small step tables that the tests write themselves, inside a visit to the
 * game. A test hands its table to begin(), which builds a new manager and logs it in; then it
 * sends plot events or taps controls, and reads from running(), the screen mask and the fault log
 * what became of the steps. The manager starts anew with each begin(), but the game, its views,
 * its tasks and the saved lessons last as long as the fixture, so later tables and loop rounds
 * build on what went before.
 */
#include "battle/model/battle_set_mgr.h"
#include "battle/view/field_view.h"
#include "battle/view/main_view.h"
#include "game/plot_event.h"
#include "guide/model/guide_mgr.h"
#include "guide/view/actions.h"
#include "guide/view/dialogs.h"
#include "hub/model/hub_ways.h"
#include "peerage/model/peerage_mgr.h"
#include "session/model/client_data_mgr.h"
#include "task/model/task_mgr.h"
#include "tour/campaign_steps.h"
#include "tour/hub_steps.h"
#include "tour/unsteady_line.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

using Ids = std::vector<std::string>;

// A new player in his city, and a guide with a table of the test's own.
class Guide : public testing::Test
{
protected:
    // The old manager goes before the rows it was built over are replaced. When this returns,
    // steps may already have run their checks, or acted and handed on to a successor, so running()
    // can be read at once.
    void begin(const char* table)
    {
        guide.reset();
        rows = Table<GuideRow>(Value::parse(table), "test");
        guide.emplace(game, rows, guideActions());
        game.device.config.SKIP_GUIDE = false;
        ModuleBase& manager = *guide;
        manager.init();
        manager.onLogin({}, {});
        tell(PlotEvent::LoginComplete);
        guide->attend();
    }
    // One step acts at once, beside two that only wait.
    void act(std::string_view action, std::string_view param = "null")
    {
        // Doubled braces are fmt's way to write one. param goes in as raw JSON, so a text brings
        // its own quotes. G2 and G3 have neither trigger nor action and stay until G1 touches
        // them; G4 with noInit isn't there until something starts it.
        begin(fmt::format(R"({{
          "G1": {{"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "{}", "actionParam": {}}},
          "G2": {{"recordId": "recordId_1"}}, "G3": {{"recordId": "recordId_1"}},
          "G4": {{"recordId": "recordId_1", "noInit": 1}} }})",
                          action, param)
                  .c_str());
        tell(PlotEvent::MilitarySet);
    }
    Ids running() const
    {
        Ids ids;
        for (const auto& [id, row] : rows)
            if (guide->getStep(id))
                ids.push_back(id);
        return ids;
    }
    void tell(const char* name, Value fields = Value::object()) { game.events.dispatchEvent({name, fields}); }
    bool isShut() { return game.scenes.getScene()->hasGuideMask(); }
    bool bagIsOpen() { return visit.views().get("app.View.Bag.BagView") != nullptr; }

    // Members are destroyed from the last to the first: the manager goes before its rows, and both
    // before the visit that the game comes from.
    Visit visit;
    Game& game = visit.game();
    Table<GuideRow> rows;
    std::optional<GuideMgr> guide;
};

TEST_F(Guide, BeginsAfterTheLastSavedLessonAndSavesWithTheNextRequest)
{
    constexpr auto table = R"({
      "G1": {"recordId": "recordId_9", "isRecord": 1, "triggerEvent": ["MilitarySet"]},
      "G2": {"recordId": "recordId_12", "isRecord": 1, "depend": "G1", "triggerEvent": ["CameraComplete"]},
      "G3": {"recordId": "recordId_13", "depend": "G2", "triggerEvent": ["StartTrain"], "triggerParam": ["S1"]},
      "G4": {"recordId": "recordId_13", "depend": "G2", "noInit": 1},
      "G5": {"recordId": "recordId_13", "depend": "G3", "unique": "PC"},
      "G6": {"recordId": "recordId_13", "depend": "G5"} })";
    begin(table);
    EXPECT_EQ(running(), Ids{"G1"});
    tell(PlotEvent::MilitarySet);
    tell(PlotEvent::CameraComplete);
    // The end of G2 starts both steps that depend on it; noInit holds G4 back at a login, not
    // here.
    EXPECT_EQ(running(), (Ids{"G3", "G4"}));
    tell(PlotEvent::StartTrain, {{"id", "S2"}});
    EXPECT_EQ(running(), (Ids{"G3", "G4"}));
    tell(PlotEvent::StartTrain, {{"id", "S1"}});
    // S1 fits triggerParam, where S2 did not, and ends G3. G5 doesn't stay, so the same event
    // leads on to G6.
    EXPECT_EQ(running(), (Ids{"G4", "G6"}));

    begin(table);
    EXPECT_EQ(running(), Ids{"G1"}) << "no request has carried the news yet";
    // A finished lesson travels with the next client data that is sent as a request, whatever its
    // key.
    visit.get<ClientDataMgr>().setData("any", 1, "request");
    visit.wait(0.1);
    // The number in recordId counts: as text, recordId_12 would come before recordId_9. With
    // lesson 12 saved, G1 and G2 are passed over, G3 begins, and noInit keeps G4 out.
    begin(table);
    EXPECT_EQ(running(), Ids{"G3"}) << "12 lies behind 9";
    // Going to a step ends what was running, here G3. Going to G1, whose lesson lies before the
    // saved one, ends G6 and starts nothing.
    guide->gotoStep("G6");
    EXPECT_EQ(running(), Ids{"G6"});
    guide->gotoStep("G1");
    EXPECT_TRUE(running().empty());

    begin(R"({
      "G1": {"recordId": "recordId_13", "triggerEvent": ["CameraComplete"], "action": "moveToGrid", "actionParam": 999},
      "G2": {"recordId": "recordId_13", "follows": "G1", "action": "dispatchEvent", "actionParam": "there"},
      "G3": {"recordId": "recordId_13", "depend": "G2"} })");
    guide->gotoStep("G2");
    EXPECT_EQ(running(), Ids{"G3"}) << "what would set off G2 was skipped, and it acts all the same";
}

TEST_F(Guide, TriggersAndChecksReadTheirParameters)
{
    struct Case {
        const char* name;
        Value wanted, fields;
        bool fires;
    };
    const Value battle{{"extData", {{"b_type", 0}, {"b_id", "1"}}}};
    // Near pairs show what is compared: the order of self and enemy, the exact view behind
    // view_hero, result 2 as lose. The text null asks for nothing, so EnterCity fires although
    // isFirst is false.
    const Case cases[] = {
        {"EnterCity", "true", {{"isFirst", false}}, false},
        {"EnterCity", "null", {{"isFirst", false}}, true},
        {"EnterView", "view_hero", {{"view", "app.hero.view.HeroMainView"}}, true},
        {"EnterView", "view_hero", {{"view", "app.hero.view.HeroBrowseView"}}, false},
        {"EnterBattle", {0, 1}, battle, true},
        {"EnterBattle", {1, 1}, battle, false},
        {"BattleMeet", Value::array({"H1", "CH1"}), {{"self", "H1"}, {"enemy", "CH1"}}, true},
        {"BattleMeet", Value::array({"H1", "CH1"}), {{"self", "CH1"}, {"enemy", "H1"}}, false},
        {"PreBattleEnd", "lose", {{"result", 2}}, true},
        {"PreBattleEnd", "win", {{"result", 2}}, false},
        {"ExitScene", "CamelotScene", {{"scene", "CityScene"}}, false},
        {"RegisteredControl", "btn_bag", {{"controlId", "btn_bag"}}, true},
    };
    for (const Case& each : cases) {
        const Value row{{"recordId", "recordId_1"},
                        {"triggerEvent", Value::array({each.name})},
                        {"triggerParam", Value::array({each.wanted})}};
        begin(Value{{"G1", row}}.dump().c_str());
        tell(each.name, each.fields);
        EXPECT_EQ(running().empty(), each.fires) << row;
    }

    // The last two parameters say what to do if the check holds and if it doesn't. MQ_10 is in
    // state 1, so G1 gets removeMe, which ends it and lets G2 begin. The task isn't completed, so
    // G3 gets closeMe, which ends it without its successor G4. G5 asks for state 2, gets doNothing
    // and stays.
    begin(R"({
      "G1": {"recordId": "recordId_1", "checkMethod": "checkMainTaskState", "checkParam": ["MQ_10", 1, "removeMe", "doNothing"]},
      "G2": {"recordId": "recordId_1", "follows": "G1"},
      "G3": {"recordId": "recordId_1", "checkMethod": "checkMainTaskCompleted", "checkParam": ["MQ_10", "doNothing", "closeMe"]},
      "G4": {"recordId": "recordId_1", "follows": "G3"},
      "G5": {"recordId": "recordId_1", "checkMethod": "checkMainTaskState", "checkParam": ["MQ_10", 2, "closeMe", "doNothing"]} })");
    EXPECT_EQ(running(), (Ids{"G2", "G5"}));
}

TEST_F(Guide, DoesNotTeachAutomaticBattleToWhoHasFoundItHimself)
{
    for (const bool found : {false, true}) {
        game.get<BattleSetMgr>().autoFight = found;
        begin(R"({
          "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"]},
          "G2": {"recordId": "recordId_1", "follows": "G1", "checkMethod": "checkAutoBattle", "checkParam": ["closeMe", "doNothing"],
                 "action": "clickRect", "actionParam": ["btn_bag", 1, 0]} })");
        tell(PlotEvent::MilitarySet);
        EXPECT_EQ(running(), found ? Ids() : Ids{"G2"});
    }
}

TEST_F(Guide, OnlyTheControlCanBeTappedAndSuccessorsHearWhatItSetsOff)
{
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "clickRect", "actionParam": ["btn_bag", 1, 0]},
      "G2": {"recordId": "recordId_1", "depend": "G1", "triggerEvent": ["EnterView"], "triggerParam": ["app.View.Bag.BagView"]},
      "G3": {"recordId": "recordId_1", "depend": "G2"} })");
    EXPECT_THROW(visit.tap("btn_bag"), Error) << "the screen is shut until a step opens a spot";
    tell(PlotEvent::MilitarySet);
    visit.wait(30);
    EXPECT_THROW(visit.tap("btn_hero"), Error);
    // The tap goes on to btn_bag, and the bag opens within it. G1 must have ended and G2 be
    // listening before that, or EnterView would pass unheard and G2 wait in vain.
    visit.tap("guide_spot");
    EXPECT_TRUE(bagIsOpen());
    EXPECT_EQ(running(), Ids{"G3"});
    EXPECT_THROW(visit.tap("frame_close"), Error);
    EXPECT_EQ(visit.device().log.faults(), 0);
}

TEST_F(Guide, TellsTheStatisticsHowThePlayerGetsOn)
{
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "clickRect", "actionParam": ["btn_hero", 1, 0]},
      "G2": {"recordId": "recordId_1", "depend": "G1", "triggerEvent": ["EnterView"], "triggerParam": ["view_hero_list"]},
      "G3": {"recordId": "recordId_1", "follows": "G2", "action": "showGuideDlg", "actionParam": [{"id": "10015", "content": "word_ok"}]} })");
    Ids told;
    Owner listening;
    // Bound after begin(), so the start of G1 isn't in the list.
    game.tracking.userAction.bind(listening, [&](const std::string& line) { told.push_back(line); });
    tell(PlotEvent::MilitarySet);
    visit.wait();
    const float before = visit.part("guide_spot").worldPos().x;
    visit.part("btn_hero").pos(visit.part("btn_hero").pos() + Vec2{-60, 0});
    visit.wait();
    EXPECT_LT(visit.part("guide_spot").worldPos().x, before) << "it is pointed at anew, which doesn't count";
    visit.tap("guide_spot");
    visit.tap("guide_dialog");
    // The whole chain runs inside the first tap: G1 ends and G2 starts before the button acts, the
    // view ends G2, G3 shows its dialog, and after that comes #clickRectFinish. The last two lines
    // belong to the tap on the dialog.
    EXPECT_EQ(told, (Ids{"#clickRectStart", "#finishGuideStep_G1", "#startGuideStep_G2", "#enterView_view_hero_list",
                         "#finishGuideStep_G2", "#startGuideStep_G3", "#showDialog_1", "#clickRectFinish",
                         "#closeDialog_1", "#finishGuideStep_G3"}));
}

TEST_F(Guide, OfTwoStepsThatPointTheEarlierWaits)
{
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "clickRect", "actionParam": ["btn_hero", 1, 0]},
      "G2": {"recordId": "recordId_1", "triggerEvent": ["CameraComplete"], "action": "clickRect", "actionParam": ["btn_bag", 1, 0]} })");
    // The wait lets G1 put up its spot before G2 asks for one. The later step takes it over, and
    // G1 gets it back when G2 has ended.
    for (const char* event : {PlotEvent::MilitarySet, PlotEvent::CameraComplete}) {
        tell(event);
        visit.wait();
    }
    visit.tap("guide_spot");
    EXPECT_TRUE(bagIsOpen());
    EXPECT_EQ(running(), Ids{"G1"});
    visit.tap("guide_spot");
    EXPECT_TRUE(running().empty());
}

TEST_F(Guide, AnEventEndsAPointingStepWithOrWithoutTheTap)
{
    // 1 goes first, for the bag that 0 opens isn't closed between the rounds and would spoil the
    // other check.
    for (const int noTap : {1, 0}) {
        begin(fmt::format(R"({{
          "G1": {{"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "clickRectWaitEvent",
                  "actionParam": ["btn_bag", "x", 2, 0, {}]}},
          "G2": {{"recordId": "recordId_1", "triggerEvent": ["CameraComplete"], "action": "dispatchEvent", "actionParam": "x"}} }})",
                          noTap)
                  .c_str());
        tell(PlotEvent::MilitarySet);
        visit.wait();
        // G2 now sends x, which G1 waits for. G1 ends untapped; with 0 its button acts all the
        // same, with 1 the bag stays closed.
        tell(PlotEvent::CameraComplete);
        visit.wait();
        EXPECT_TRUE(running().empty());
        EXPECT_FALSE(visit.find("guide_spot"));
        EXPECT_EQ(bagIsOpen(), !noTap);
    }
}

TEST_F(Guide, NothingComesBetweenAGuidedTapAndItsControl)
{
    act("clickRect", R"(["btn_bag", 1, 0])");
    visit.wait();
    visit.tapAt(visit.part("guide_spot").worldPos(), 0);
    visit.back();
    EXPECT_TRUE(bagIsOpen());
}

TEST_F(Guide, ABranchLetsTheChosenStepActAndTheSenderWaitsForIt)
{
    // B1 is built, so the branch picks the first step it names, G2, which then acts without a
    // trigger of its own. G3 isn't picked and goes on waiting.
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["BattleEnd"], "triggerParam": ["win"],
             "action": "checkBuildComplete", "actionParam": ["B1", "G2", "G3"]},
      "G2": {"recordId": "recordId_1", "action": "showGuideDlg", "actionParam": [
             {"id": "10015", "content": "guide_skip"}, {"id": "self", "content": "word_ok"}, {"id": "H1", "content": "word_ok"}]},
      "G3": {"recordId": "recordId_1", "action": "maskClose"} })");
    bool wentOn = false;
    // The sender hands over what it does next, and that has to wait for the talk of the chosen G2
    // as well: wentOn stays false through its lines and turns true when it is skipped.
    game.events.dispatchTaskEvent(game, {PlotEvent::BattleEnd, {{"result", 1}}}, [&] { wentOn = true; });
    visit.wait();
    EXPECT_TRUE(visit.findText("npc_name_10015"));
    visit.tapAt({10, 10});
    EXPECT_FALSE(visit.findText("npc_name_10015"));
    EXPECT_FALSE(wentOn);
    visit.tap("guide_dialog/skip");
    EXPECT_FALSE(visit.find("guide_dialog"));
    EXPECT_TRUE(wentOn);
    EXPECT_EQ(running(), Ids{"G3"});
}

TEST_F(Guide, ATalkGoesOnWhenOtherCodeClosesItsDialog)
{
    act("showGuideDlg", R"([{"id": "10015", "content": "word_ok"}, {"id": "10005", "content": "word_ok"}])");
    visit.wait();
    // Closing the view from outside counts like a tap: the first time the second line comes and G1
    // stays, the second time no line is left and G1 ends.
    visit.views().closeAll();
    visit.wait();
    EXPECT_TRUE(visit.findText("npc_name_10005"));
    EXPECT_TRUE(guide->getStep("G1"));
    visit.views().closeAll();
    visit.wait();
    EXPECT_FALSE(visit.find("guide_dialog"));
    EXPECT_FALSE(guide->getStep("G1"));
}

TEST_F(Guide, NeverKeepsThePlayerForGood)
{
    const char* const troubles[] = {
        R"("action": "clickRect", "actionParam": ["btn_nowhere", 1, 0])",
        R"("action": "moveToGrid", "actionParam": 999)",
        R"("action": "showDlg", "actionParam": [{"id": "H1", "content": "word_ok"}])",
        R"("action": "takeSword")",
        R"("action": "fly")",
        R"("action": "maskOpen")", // and what its successor waits for never comes
    };
    for (const char* trouble : troubles) {
        begin(fmt::format(R"({{ "G1": {{"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], {}}},
                                "G2": {{"recordId": "recordId_1", "depend": "G1"}} }})",
                          trouble)
                  .c_str());
        // The log counts on through the rounds, so each trouble is measured against the count
        // before it.
        const int faults = visit.device().log.faults();
        EXPECT_TRUE(isShut());
        tell(PlotEvent::MilitarySet);
        for (int second = 0; second < 35 && isShut(); ++second)
            visit.wait(1);
        EXPECT_FALSE(isShut()) << trouble;
        EXPECT_GT(visit.device().log.faults(), faults) << trouble;
    }

    game.user.enterCityScene();
    visit.wait();
    EXPECT_EQ(running(), Ids{"G1"}) << "the lesson begins anew in the city";
    // Result 2 is a defeat. The lesson was given up once and is now lost as well, so the next
    // entry to the city doesn't begin it a third time.
    tell(PlotEvent::BattleEnd, {{"result", 2}});
    game.user.enterCityScene();
    visit.wait();
    EXPECT_FALSE(isShut()) << "but not for ever";
}

TEST_F(Guide, GoesOnInTheCityWhenThePlayerHasDoneByHimselfWhatALessonIsAbout)
{
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "clickRect", "actionParam": ["btn_nowhere", 1, 0]},
      "G2": {"recordId": "recordId_1", "depend": "G1", "isRecord": 1, "reached": {"task": "MQ_10", "state": 2}},
      "G3": {"recordId": "recordId_2", "depend": "G2", "triggerEvent": ["EnterCity"], "action": "clickRect", "actionParam": ["btn_bag", 1, 0]} })");
    tell(PlotEvent::MilitarySet);
    // The request brings MQ_10 to the state that G2 names in reached. That settles the lesson
    // although G1 still waits for its tap, and G3 takes over in the city before G1 is given up
    // with a fault.
    visit.get<TaskMgr>().acceptTaskRequest("MQ_10", visit.game());
    visit.waitFor("the next lesson", [&] { return visit.find("guide_spot") != nullptr; });
    EXPECT_EQ(running(), Ids{"G3"});
    EXPECT_EQ(visit.device().log.faults(), 0);
}

TEST_F(Guide, LeadsOnWhoHasDoneALessonByHimselfUnlessHeIsBusyOrLeftInPeace)
{
    const auto bringTaskTo = [&](int state) {
        game.network.applyBlocks({.msg = "success", .info = {{"task", {{"MQ_10", {{"fn", state}}}}}}});
    };
    struct Case {
        int defeats;
        bool isBusy, isLed;
    };
    // One defeat leaves the guide willing and two don't; with a window open the player counts as
    // busy.
    for (const Case& each : {Case{1, false, true}, Case{1, true, false}, Case{2, false, false}}) {
        SCOPED_TRACE(fmt::format("{} defeats, busy: {}", each.defeats, each.isBusy));
        bringTaskTo(GuideMgr::offered);
        begin(R"({
          "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "isRecord": 1, "reached": {"task": "MQ_10", "state": 3}},
          "G2": {"recordId": "recordId_2", "depend": "G1", "triggerEvent": ["MilitarySet"]} })");
        for (int defeat = 0; defeat < each.defeats; ++defeat) {
            game.user.enterCityScene();
            visit.wait();
            EXPECT_EQ(running(), Ids{"G1"});
            tell(PlotEvent::BattleEnd, {{"result", 2}});
        }
        if (each.isBusy)
            visit.tap("btn_bag");
        // Taken after the last entry, so it watches the scene he is in when the task completes.
        // Leading him on replaces that scene and empties the reference.
        const Weak<BaseScene> city(*game.scenes.getScene());
        bringTaskTo(GuideMgr::complete);
        visit.wait(3);
        EXPECT_EQ(running(), each.isLed ? Ids{"G2"} : Ids());
        EXPECT_EQ(bool(city), !each.isLed) << "he is taken out of what he does";
    }
    bringTaskTo(GuideMgr::offered);
}

TEST_F(Guide, AStepWhoseSceneIsLeftBeginsAnewInTheNextAndPopupsWaitForTheirTurn)
{
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "showGuideDlg",
             "actionParam": [{"id": "10015", "content": "word_ok"}]},
      "G2": {"recordId": "recordId_1", "follows": "G1", "action": "showPopups"},
      "G3": {"recordId": "recordId_1", "follows": "G2", "action": "forceGuideStepFinish"} })");
    tell(PlotEvent::MilitarySet);
    // The bag is queued while the talk holds the screen. The new city scene brings the talk back,
    // and the bag waits until G1 has ended and showPopups lets it in. Closing it ends G2, and G3
    // frees the screen.
    game.scenes.openSeq("app.View.Bag.BagView");
    game.user.enterCityScene();
    visit.wait();
    EXPECT_TRUE(isShut());
    EXPECT_FALSE(bagIsOpen());
    visit.tap("guide_dialog", 1.5);
    EXPECT_TRUE(bagIsOpen());
    visit.tapAt({10, 10}, 1.5);
    EXPECT_FALSE(bagIsOpen());
    EXPECT_FALSE(isShut());
}

TEST_F(Guide, LeadsIntoTheHubAndToSomebodyWhoseDialogOpensAfterTheStep)
{
    begin(R"({
      "G1": {"recordId": "recordId_1", "triggerEvent": ["MilitarySet"], "action": "moveToNpc", "actionParam": "10005"},
      "G2": {"recordId": "recordId_1", "depend": "G1", "triggerEvent": ["EnterView"], "triggerParam": ["view_npc_dialog"],
             "action": "clickRectFree", "actionParam": ["btn_npc_close", 0]},
      "G3": {"recordId": "recordId_1", "follows": "G2", "action": "maskClose"} })");
    tell(PlotEvent::MilitarySet);
    visit.waitFor("the wizard", [&] { return visit.find("guide_spot") != nullptr; });
    // With clickRectFree a touch away from the spot gets through too and closes the dialog. That
    // ends G2, and maskClose in G3 opens the screen for btn_bag.
    visit.tapAt({10, 10});
    EXPECT_EQ(visit.views().top(), nullptr);
    visit.tap("btn_bag");
    EXPECT_TRUE(bagIsOpen());
}

TEST_F(Guide, StepsStartAndStopOneAnother)
{
    // Untouched, G2 and G3 run and G4 doesn't. resetStep starts its first step, G4, and stops its
    // second, G2. A check sets off the step named second if it holds, the third if not: recordId_1
    // isn't saved and B999 isn't built, so G3 acts, ends and leaves G2. Where no third is named,
    // both stay.
    const std::tuple<const char*, const char*, Ids> cases[] = {
        {"removeStep", R"(["G3", "G4"])", {"G2"}},
        {"resetStep", R"(["G4", "G2"])", {"G3", "G4"}},
        {"checkRecord", R"(["recordId_1", "G2", "G3"])", {"G2"}},
        {"checkRecord", R"(["recordId_1", "G2"])", {"G2", "G3"}},
        {"checkBuildComplete", R"(["B999", "G2", "G3"])", {"G2"}},
    };
    for (const auto& [action, param, left] : cases) {
        act(action, param);
        EXPECT_EQ(running(), left) << action << param;
    }

    // G1 ends at once and records its lesson, so now the check holds: G3 acts and ends, and G4 is
    // left.
    begin(R"({
      "G1": {"recordId": "recordId_1", "isRecord": 1, "unique": "PC"},
      "G2": {"recordId": "recordId_2", "follows": "G1", "action": "checkRecord", "actionParam": ["recordId_1", "G3", "G4"]},
      "G3": {"recordId": "recordId_2", "depend": "G1"},
      "G4": {"recordId": "recordId_2", "depend": "G1"} })");
    EXPECT_EQ(running(), Ids{"G4"}) << "that lesson is saved";
    EXPECT_EQ(visit.device().log.faults(), 0);
}

TEST_F(Guide, AsksAgainForATaskThatIsRefusedButNotForEver)
{
    constexpr int tries = 4, underWay = 2;
    // Four refusals go first, as they leave the task offered. With three, the fourth request gets
    // through and takes it, so four are sent in both rounds.
    for (const int refusals : {tries, tries - 1}) {
        int asked = 0;
        UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
            const bool isAsked = request.url.ends_with("TaskAction.acceptTask");
            return UnsteadyLine::Mishap{.refused = isAsked && ++asked <= refusals};
        };
        act("acceptTask", R"("MQ_10")");
        visit.wait(8);
        EXPECT_EQ(asked, tries);
        EXPECT_EQ(guide->stateOf("MQ_10"), refusals < tries ? underWay : GuideMgr::offered);
        EXPECT_EQ(running(), (Ids{"G2", "G3"})) << "the lesson goes on";
    }
    // The handler refers to asked and refusals, which are gone after the loop, so it is taken out
    // here.
    UnsteadyLine::of(visit.device()).mishap = {};
}

TEST_F(Guide, LeadsThroughTheHubAFormationAndABattle)
{
    const auto isOver = [&] { return !guide->getStep("G1"); };
    enterCamelot(game);
    const CamelotActor& lord = *awaitHub(visit).map().getLordActor();
    const Cell start = lord.getGridPos();
    standAt(visit, {1604, 4300});
    act("moveToGridPos", fmt::format(R"("{},{}")", start.x, start.y));
    EXPECT_FALSE(isOver());
    visit.waitFor("his arrival", isOver);
    EXPECT_EQ(lord.getGridPos(), start);

    openSparring(visit, 30);
    act("highlightEnemyF");
    EXPECT_TRUE(visit.find("thumb_light"));
    act("nohighlightEnemyF");
    EXPECT_FALSE(visit.find("thumb_light"));
    act("movePosToPos", "[2, 5]");
    visit.wait();
    EXPECT_TRUE(visit.find("guide_from"));
    act("guideFormation", "5");
    visit.wait();
    EXPECT_FALSE(visit.find("guide_from"));

    // The step before still holds the screen, so the lesson is ended before the fight is started.
    act("forceGuideStepFinish");
    startFight(visit);
    visit.wait(2);
    auto& battle = visit.part<BattleMainView>(BattleMainView::id);
    const auto pointedAt = [&] { return std::ranges::count(battle.field().teams(), true, &BattleTeamView::pointedAt); };
    // H7 gets an arrow with 0 and none with 1. noShowArrow comes last, as it takes away what the
    // row before it put up.
    const std::tuple<const char*, const char*, int> arrows[] = {
        {"showArrow", R"([1, "H7"])", 0}, {"showArrow", R"([0, "H7"])", 1}, {"noShowArrow", R"([0, "H7"])", 0}};
    for (const auto& [action, param, count] : arrows) {
        act(action, param);
        EXPECT_EQ(pointedAt(), count) << action << param;
    }

    const auto battleGoesOn = [&] {
        const int before = battle.run().state().frameIndex;
        visit.wait(0.5);
        return battle.run().state().frameIndex > before;
    };
    const Vec2 seen = battle.field().worldPos();
    // The step is over at once while the view still moves; the half second inside battleGoesOn()
    // gives the field time to shift before its x is compared.
    act("battleLookAtNoWait", "[0.4, 700, 320]");
    EXPECT_TRUE(isOver());
    EXPECT_TRUE(battleGoesOn());
    EXPECT_LT(battle.field().worldPos().x, seen.x);

    begin(
        R"({ "G1": {"recordId": "recordId_1", "triggerEvent": ["BattleWait"], "triggerParam": [1], "action": "showDlg",
                      "actionParam": [{"id": "H1", "content": "word_ok"}]} })");
    EXPECT_TRUE(battleGoesOn());
    visit.waitFor(
        "his words", [&] { return visit.find("guide_dialog") != nullptr; }, 1);
    EXPECT_FALSE(battleGoesOn());
    visit.tapAt(game.stage.centre());
    EXPECT_TRUE(battleGoesOn());

    act("maskOpen");
    visit.waitFor(
        "his defeat", [&] { return visit.find("btn_battle_confirm") != nullptr; }, 200);
    EXPECT_FALSE(isShut()) << "who has lost is let go";
    EXPECT_EQ(visit.device().log.faults(), 0);
}

TEST_F(Guide, APopupWithoutAFrameShowsItsWayOut)
{
    // Queued before the step exists, so showPopups finds it waiting. The spot lies where a touch
    // closes this view, and with no popup left G1 is over.
    game.scenes.openSeq(PeerageMgr::newsView, PrestigeNews{2, 100, 1});
    act("showPopups");
    visit.wait(1.5);
    visit.tapAt(visit.part("guide_spot").worldPos(), 1.5);
    EXPECT_EQ(visit.views().top(), nullptr);
    EXPECT_FALSE(guide->getStep("G1"));
}

TEST(GuideDialog, NamesItsSpeaker)
{
    // The first letters choose the kind: CH for creeps, H for a hero, a bare number for an npc. A
    // name, where given, takes the place of the id, as CH100021 does for CH11.
    EXPECT_EQ(nameKeyOf({.id = "self"}), "");
    EXPECT_EQ(nameKeyOf({.id = "10015"}), "npc_name_10015");
    EXPECT_EQ(nameKeyOf({.id = "CH11", .name = "CH100021"}), "creeps_name_CH100021");
    EXPECT_EQ(nameKeyOf({.id = "H31", .name = "H100021"}), "hero_name_H100021");
}

}

}
