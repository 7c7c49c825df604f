/*
 * Plays the campaign through the game's own screens, from the map or a missing item to the fight
 * and back. Each test makes its own Visit from a named account, finds its way by routes and taps,
 * and then checks the books, the open views and the stage or task that lead() holds. A fight is
 * played by startFight(), watchResult() and leaveResult(), in that order, since each begins on the
 * screen that the one before has left.
 */
#include "campaign/model/campaign_mgr.h"
#include "charge/model/charge_mgr.h"
#include "core/days.h"
#include "hero/view/item_access.h"
#include "tour/campaign_steps.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(CampaignPlay, AWonStagePaysTellsTheTasksAndLeadsBackToTheNextOneInTheHub)
{
    Visit visit("recruit");
    Books& books = visit.game().books;
    Owner listening;
    Value told;
    visit.game().events.addTaskListener(listening, CampaignEvent::CHALLENGE_FB,
                                        [&](const TaskEvent& it) { told = it.event.fields["data"]; });
    // Noted before the fight, because the checks afterwards compare differences: six stamina spent
    // and a hundred gold gained.
    const std::int64_t gold = books.count("G"), stamina = books.count("P");
    visit.game().routes.goTo("dungeon_entry");
    visit.waitFor("the map", [&] { return visit.views().get(CampaignDungeonMgr::MAP) != nullptr; });
    visit.wait();
    for (const char* control : {"btn_dungeonmap_chapter_1", "btn_battlefield_BR1_1", "btn_enter_dungeon"})
        visit.tap(control, 1.5);
    startFight(visit);
    watchResult(visit);
    leaveResult(visit, "CamelotScene");

    EXPECT_EQ(getStageStar(books, "BR1_1"), 3);
    EXPECT_EQ(books.count("P"), stamina - 6);
    EXPECT_EQ(books.count("G"), gold + 100);
    EXPECT_EQ(books.count("EXPL"), 4);
    EXPECT_EQ(told["stage_id"], "BR1_1");
    // The hub shows the map and the stage's details again, and the lead has moved on to the next
    // stage.
    EXPECT_TRUE(visit.views().get(CampaignDungeonMgr::MAP));
    EXPECT_TRUE(visit.views().get(CampaignDungeonMgr::MAP_DETAIL));
    EXPECT_EQ(visit.get<CampaignDungeonMgr>().lead().stage, "BR1_2");

    for (const char* stage : {"BR1_2", "BR1_3", "BR1_4"}) {
        enterFirstChapter(visit);
        visit.tap(stage, 1.5);
        visit.tap("btn_enter_dungeon", 1.5);
        startFight(visit);
        watchResult(visit);
        leaveResult(visit, "CamelotScene");
        visit.wait(2);
    }
    const BaseView* moment = visit.views().top();
    // Stops the test here, since the next line reads through the pointer.
    ASSERT_TRUE(moment);
    EXPECT_EQ(moment->path(), CampaignDungeonMgr::MOMENT_VIEW) << "the shard has its moment";
    EXPECT_TRUE(visit.findText("chapter_name_CP2")) << "the next chapter is open";
    // Closes the moment. Unlike after the first win, the map then stands without the details, so
    // that the road to the new chapter can be seen.
    visit.tap("glass", 2);
    EXPECT_TRUE(visit.views().get(CampaignDungeonMgr::MAP));
    EXPECT_FALSE(visit.views().get(CampaignDungeonMgr::MAP_DETAIL)) << "the map shows the road to it";
}

TEST(CampaignPlay, TheMapStaysClosedAfterTheBattleThatCompletesTheTaskWhichLedThere)
{
    Visit visit("story_recruit");
    // The task goes along with the stage. Since the win completes it, the way back must not open
    // the map, and the lead must have forgotten the task.
    visit.game().routes.goTo("dungeon", {{"lead_stage", "BR1_1"}, {"lead_task", "MQ_30"}, {"bAutoOpen", true}});
    visit.wait(1.5);
    for (const char* control : {"btn_battlefield_BR1_1", "btn_enter_dungeon"})
        visit.tap(control);
    startFight(visit);
    watchResult(visit);
    leaveResult(visit);

    EXPECT_FALSE(visit.views().get(CampaignDungeonMgr::MAP));
    EXPECT_EQ(visit.get<CampaignDungeonMgr>().lead().task, "");
}

TEST(CampaignPlay, BattlesLostForAnItemCostLittleAndLeadBackToTheHero)
{
    Visit visit("outmatched");
    Books& books = visit.game().books;
    const std::int64_t stamina = books.count("P");
    showWays(visit.game(), "MRIT3_1", AccessWay::heroMainSoul, "H21");
    visit.wait();
    visit.tap("ways/0");
    // Looked up now, while the lead still names the stage that the way has led to. It is needed
    // after the fights to count the tries.
    const StageRow& stage = *findStage(books.tables(), visit.get<CampaignDungeonMgr>().lead().stage);
    visit.tap("btn_enter_dungeon");
    startFight(visit);
    watchResult(visit);
    // Goes from the lost battle straight into another, so the result has to close and then come a
    // second time.
    visit.tap("continue_battle", 2);
    EXPECT_FALSE(visit.views().get(UserBattleMgr::resultView));
    watchResult(visit);
    leaveResult(visit);

    // Two defeats at two stamina each. They use up no tries, so all hundred remain.
    EXPECT_EQ(books.count("P"), stamina - 2 * 2);
    EXPECT_EQ(triesOf(books, stage).retain(), 100);
    EXPECT_TRUE(visit.views().get(HeroMgr::mainView));
    EXPECT_FALSE(visit.views().get(CampaignDungeonMgr::MAP));
}

TEST(CampaignPlay, AYoungWorldShowsFewerDiamondsAndProgressIsAskedForWhenTheSignInLacksIt)
{
    Visit visit("campaigner");
    auto& campaign = visit.get<CampaignDungeonMgr>();
    const Chapter& first = *findChapter(visit.device().tables, DungeonType::NOR, 1);
    // Copied before the sign-in below changes the coefficient, as the measure for the smaller
    // reward.
    const Items usual = campaign.starBoxOf(first, 12).reward;
    // Empties the progress, and the sign-in message below doesn't contain it either. The three
    // stars can come back only if the campaign asks for them.
    campaign.progress.dungeon = std::remove_cvref_t<decltype(campaign.progress.dungeon.get())>();

    static_cast<ModuleBase&>(campaign).onLogin({{{"reward_coefficient", 1}}}, {});
    visit.wait();

    EXPECT_EQ(getStageStar(visit.game().books, "BRE1_1"), 3);
    Items fewer = campaign.starBoxOf(first, 12).reward;
    EXPECT_LT(fewer["D"], usual.at("D"));
    // With the diamonds put back to the usual amount the rest must be equal, which shows that the
    // coefficient touches nothing else.
    fewer["D"] = usual.at("D");
    EXPECT_EQ(fewer, usual);
}

TEST(CampaignPlay, OnlyAMonthCardSparesTheQuestionBeforeHornsAreBought)
{
    Visit visit("campaigner");
    visit.open(CampaignDungeonMgr::STAGE_DETAIL, Value{{"stage_id", "BR1_3"}});
    visit.wait();
    // Makes one sweep, agrees if asked, waits for it to end and closes its window, so that the
    // next call starts from the stage again. Returns whether the question came.
    const auto isAsked = [&](const char* sweep) {
        visit.tap(sweep, 1.5);
        const bool asked = visit.views().get("app.ui.QEMsgBox");
        if (asked)
            visit.tap("btn_msgbox_confirm", 1.5);
        visit.wait(4);
        visit.tap("frame_close");
        return asked;
    };
    EXPECT_TRUE(isAsked("sweep_often")); // which takes the last horns that he had
    EXPECT_TRUE(isAsked("sweep_once"));
    visit.get<ChargeMgr>().buyItem("android_kingvorquill_month_1001", 300);
    visit.wait();
    visit.tap("btn_msgbox_confirm", 8);
    // The first sweep with the card still asks, but the one after it doesn't. Without the card, a
    // question that had been confirmed came again at the next sweep.
    EXPECT_TRUE(isAsked("sweep_once"));
    EXPECT_FALSE(isAsked("sweep_once"));
}

// It may have been opened by a tap on a reward's "Go".
TEST(CampaignPlay, AStageThatOpensUnderATappingFingerIsNotSweptUnseen)
{
    Visit visit("campaigner");
    const auto horns = [&] { return visit.game().books.count(RAID_ID); };
    const auto openStage = [&] { visit.views().open(CampaignDungeonMgr::STAGE_DETAIL, Value{{"stage_id", "BR1_1"}}); };
    openStage();
    visit.wait();
    // Measured while the stage is open, because tidy() closes it and the taps must still fall on
    // the same spot.
    const Vec2 sweep = visit.part("sweep_once").worldBounds().centre();
    const auto before = horns();
    for (const double apart : {0.3, 0.45}) {
        visit.tidy();
        // Lies over the place of the sweep button. The first tap hits this node, which removes
        // itself and opens the stage, so the next two fall on the button that has just appeared.
        Node& way = visit.game().scenes.getScene()->add<Node>();
        way.size(50, 50).pos(sweep).z(SceneManager::GUIDE_LEVEL).onClick([&](const Touch&) {
            way.removeSelf();
            openStage();
        });
        // At 0.45 seconds apart the third tap comes 0.9 seconds after the first and still must not
        // sweep.
        for (int taps = 0; taps < 3; ++taps)
            visit.tapAt(sweep, apart);
        EXPECT_TRUE(visit.find("sweep_once"));
        EXPECT_EQ(horns(), before) << apart << " seconds apart";
    }
    // Together with the 0.45 seconds after the last tap this makes a rest of 0.65, after which a
    // tap on the button counts.
    visit.wait(0.2);
    visit.tapAt(sweep, 2);
    EXPECT_LT(horns(), before) << "now he has seen it";
}

TEST(CampaignPlay, AStageThatWasLeftForAnotherPlaceDoesNotLeadTheMap)
{
    Visit visit("campaigner");
    auto& campaign = visit.get<CampaignDungeonMgr>();
    visit.game().routes.goTo("itemAccess", {{"item", "MR1_1"}});
    visit.wait();
    visit.tap("ways/0");
    EXPECT_NE(campaign.lead().stage, "");
    // Going to another place drops the stage that the way had set, so the map opened later must
    // not be led by it.
    visit.game().routes.goTo("city_building", {{"id", "B1"}, {"arrow", true}});
    visit.wait();
    campaign.openView(CampaignDungeonMgr::MAP, AtCampaign());
    visit.wait();
    EXPECT_EQ(campaign.lead().stage, "");
}

TEST(CampaignPlay, DoubledDropsAreShownUntilTheyEnd)
{
    Visit visit("campaigner");
    auto& campaign = visit.get<CampaignDungeonMgr>();
    const double end = visit.game().serverTime.now() + 60;
    const Value told{{"double_act", {{"dungeon", {{"end_time", end}}}}}};
    static_cast<ModuleBase&>(campaign).onLogin({told}, {});
    EXPECT_EQ(campaign.doubleUntil(), end);
    // Goes 30 seconds past the end. The answer must then be empty and not a time that has passed.
    visit.pass(90);
    EXPECT_EQ(campaign.doubleUntil(), std::nullopt);
}

TEST(CampaignPlay, AMissingItemLeadsToItsStageWhereHornsAreBoughtAndTriesEndWithTheDay)
{
    Visit visit("campaigner");
    Books& books = visit.game().books;
    visit.game().routes.goTo("itemAccess", {{"item", "MR1_1"}});
    visit.wait();
    visit.tap("ways/0");
    const StageRow& stage = *findStage(books.tables(), visit.get<CampaignDungeonMgr>().lead().stage);
    const std::int64_t diamonds = books.count("D");

    // Ten sweeps at once: the tries fall from 100 to 90, and six diamonds pay for the horns that
    // were lacking, so none are left over.
    visit.tap("sweep_often");
    visit.tap("btn_msgbox_confirm", 5);
    EXPECT_EQ(books.count("D"), diamonds - 6);
    EXPECT_EQ(books.count(RAID_ID), 0);
    EXPECT_TRUE(visit.find("roll/entry11"));
    EXPECT_EQ(triesOf(books, stage).retain(), 90);
    visit.checkBooks();

    // Sent as requests of their own, past the buttons. Zero, a negative number and eleven are
    // refused, while the ten above went through.
    for (const int times : {0, -1, 11})
        EXPECT_EQ(visit.ask("AttackAction.rushDungeon", {{"index", stage.id}, {"type", 1}, {"times", times}})["msg"],
                  badRequest);
    // One tap closes the result of the sweep and the other the stage, and with that the lead is
    // given up.
    visit.tap("frame_close");
    visit.tap("frame_close");
    EXPECT_EQ(visit.get<CampaignDungeonMgr>().lead().stage, "");
    // Returns 60 seconds before the next day begins, when the used tries still count. The 120
    // seconds that pass then end 60 seconds into the new day, and all hundred are back.
    visit.comeBack(double(nextDayStart(visit.game().serverTime.now())) - visit.game().serverTime.now() - 60);
    EXPECT_EQ(triesOf(visit.game().books, stage).retain(), 90);
    visit.pass(120);
    EXPECT_EQ(triesOf(visit.game().books, stage).retain(), 100);
}

}

}
