/*
 * Plays the towers through their views: fights, sweeps, retries, resets, rewards and the ranking.
 * Each test enters with an account prepared for its situation, taps its way through the buttons
 * and compares what the views show with the books and the manager. Where time matters, the
 * server's clock is moved. The last test replaces some of the server's answers to bring in rewards
 * of its own.
 */
#include "core/days.h"
#include "server/engine/server.h"
#include "seven_day/model/seven_day_mgr.h"
#include "tour/tower_steps.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

bool isLit(Visit& visit, const char* thing)
{
    return visit.game().redDots.state(RedDot::REWARD_DUNGEON_DNF, thing).get();
}

TEST(TowerPlay, AWonFloorPaysOnceAndLeadsBackToTheStairsInTheHub)
{
    Visit visit("lord60");
    Books& books = visit.game().books;
    const auto& towers = visit.get<ChallengeDungeonMgr>();
    const std::int64_t gold = books.count("G"), coins = books.count("DSC");
    askTheWarden(visit);
    visit.tap("DG1/enter");
    visit.tap("floor2/tap");
    // The fight can't begin before a difficulty is chosen, so the button must still be off here.
    EXPECT_FALSE(visit.part<QEButton>("challenge").getIsEnabled());
    visit.tap("difficulty2");
    visit.tap("challenge");
    startFight(visit);
    watchResult(visit);
    backToTower(visit, "close");

    EXPECT_EQ(visit.game().scenes.getScene()->getSceneId(), "CamelotScene");
    EXPECT_EQ(books.count("G"), gold + 1000);
    EXPECT_EQ(books.count("DSC"), coins + 6);
    EXPECT_EQ(towers.retriesLeft(), 2);
    EXPECT_EQ(towers.startingDifficulty(), 2);
    EXPECT_EQ(towers.bolDnfLvMatch("DG1_1"), true);
    EXPECT_EQ(towers.bolDnfLvMatch("DG1_2"), false);
    // Three answers are possible: matched, not matched, and no value at all, as for this floor.
    EXPECT_EQ(towers.bolDnfLvMatch("DG1_9"), std::nullopt);
    visit.tap("sweep"); // he stands on his best floor
    EXPECT_FALSE(visit.views().get(ChallengeDungeonMgr::RAIDS));
    for (const auto& [task, state] : {std::pair{"3_T5_1", 1}, {"3_T5_2", 0}})
        EXPECT_EQ(visit.get<SevenDayTaskMgr>().event(1).task_info.of(books.table<SevenDayTask>().at(task)), state);
}

TEST(TowerPlay, WhoReachesATopForTheFirstTimeSeesTheNextTowerOpen)
{
    Visit visit("topClimber");
    openTowers(visit);
    visit.tap("DG1/enter");
    visit.tap("sweep");
    visit.tap("sweep");
    awaitView(visit, ChallengeDungeonMgr::ENTRY);
    // The sweep ends below the top, so the next tower must not be there yet. Only the fight that
    // follows reaches the top and opens it.
    EXPECT_FALSE(visit.find("DG2/enter"));
    visit.tap("DG1/enter");
    visit.tap("challenge");
    startFight(visit);
    watchResult(visit);
    visit.tap("close");
    visit.waitFor("the view from the top", [&] { return visit.find("go_on") != nullptr; });
    EXPECT_TRUE(visit.findText("dungeons_difficulty_2"));
    visit.tap("glass");
    awaitView(visit, ChallengeDungeonMgr::ENTRY);
    EXPECT_TRUE(visit.find("DG2/enter"));
}

TEST(TowerPlay, RetriesAndResetsRunOutAndComeBackWithTheDayBeforeHisEyes)
{
    Visit visit("climber");
    // Computed from the server's time at each call, so it still holds after the clock has moved.
    const auto untilTomorrow = [&] {
        return double(nextDayStart(visit.game().serverTime.now())) - visit.game().serverTime.now();
    };
    // Ten minutes before the day ends, so that all the purchases fall into one day and its turn
    // can be watched later.
    visit.comeBack(untilTomorrow() - 600);
    openTowers(visit);
    visit.tap("DG7/enter");
    for (int bought = 0; bought < 3; ++bought) {
        visit.tap("buy");
        visit.tap("btn_msgbox_confirm");
    }
    // Three bought tries raise the two of the day to five. A fourth may not even ask for
    // confirmation.
    visit.tap("buy");
    EXPECT_FALSE(visit.find("btn_msgbox_confirm"));
    EXPECT_TRUE(visit.findText("Tries left: 5"));
    visit.tap("floor2/tap");
    EXPECT_FALSE(visit.part<QEButton>("buy").getIsEnabled());

    // He gives up, lands, gives up again and then wants a reset. The pause after each tap lets the
    // views change before the next button is looked for.
    for (const char* part : {"give_up", "btn_msgbox_confirm", "DG7/land", "btn_msgbox_confirm", "give_up",
                             "btn_msgbox_confirm", "DG7/reset"}) {
        visit.tap(part);
        visit.wait(1.5);
    }
    visit.tap("btn_msgbox_confirm"); // to the VIP levels
    EXPECT_FALSE(visit.views().get(ChallengeDungeonMgr::ENTRY));
    openTowers(visit);
    EXPECT_TRUE(visit.findText("Resets left: 0/1"));

    // The towers' view stays open while the day turns, so its numbers have to change by
    // themselves: one reset and two tries are back without a new visit.
    visit.pass(untilTomorrow() + 10);
    visit.wait();
    EXPECT_TRUE(visit.findText("Resets left: 1/1"));
    visit.tap("DG7/enter");
    EXPECT_TRUE(visit.findText("Tries left: 2"));
    EXPECT_TRUE(visit.part<QEButton>("buy").getIsEnabled());
}

TEST(TowerPlay, ASweepToTheTopTellsTheTasksFillsTheBagAndFreesTheOtherTowers)
{
    Visit visit("climber");
    Owner listening;
    Value told;
    visit.game().events.addTaskListener(listening, RAIDS_DNF_EVENT,
                                        [&](const TaskEvent& it) { told = it.event.fields["data"]; });
    openTowers(visit);
    EXPECT_TRUE(isLit(visit, "bind_dungeon_rwd"));
    visit.tap("DG7/chest");
    visit.tap("take", 5);
    EXPECT_FALSE(isLit(visit, "bind_dungeon_rwd"));

    visit.tap("DG7/enter");
    visit.tap("frame_close", 1.5);
    // While he is on his way in one tower the other stays shut; it must open once the sweep has
    // reached the top.
    EXPECT_FALSE(visit.part<QEButton>("DG8/enter").getIsEnabled());
    const std::int64_t tokens = visit.game().books.count("MTIT2_501");
    visit.tap("DG7/enter");
    visit.tap("sweep");
    visit.tap("sweep");
    // A tap beside the view may not close the report of the sweep.
    visit.tapAt({20, 300});
    EXPECT_TRUE(visit.views().get(ChallengeDungeonMgr::RAIDS));
    awaitView(visit, ChallengeDungeonMgr::ENTRY);
    EXPECT_EQ(told["num"], 30);
    EXPECT_GT(visit.game().books.count("MTIT2_501"), tokens);
    EXPECT_TRUE(visit.find("DG7/reset"));
    EXPECT_TRUE(visit.part<QEButton>("DG8/enter").getIsEnabled());

    visit.tap("ranking");
    auto& ranks = visit.part<QEScrollList>("ranks/rows");
    // Goes to the last row and pulls the list from there before its rows are counted.
    ranks.toBottom();
    visit.drag({480, 150}, {480, 500}, 1);
    visit.wait();
    EXPECT_EQ(ranks.getCounts(), 40u);
}

TEST(TowerPlay, WhereAServerHasDailyAndTargetRewardsTheyPayAndTheirDotsGoOut)
{
    Visit visit("lord60");
    const Items gift{{"FS1", 3}};
    // The view reports both rewards as ready. Each of the two reward actions grants the gift on
    // the server and names it in its answer, so that the client can book the same.
    visit.server().extend([gift](server::Actions& actions) {
        actions.on("DnfAction.view", [](server::Call& call) {
            call.answer(writeRecord(TowerRun{.type = "DG1", .daily_reward = 1, .target_reward = 1}));
        });
        for (const char* action : {"AttackDnfAction.getDailyReward", "AttackDnfAction.getTargetReward"})
            actions.on(action, [gift](server::Call& call) {
                call.grant(gift);
                call.answer(writeRecord(TowerGift{TowerGift::received, gift}));
            });
    });
    const std::int64_t before = visit.game().books.count("FS1");
    visit.game().routes.goTo("challenge_dungeon");
    awaitView(visit, ChallengeDungeonMgr::MAIN);
    EXPECT_TRUE(isLit(visit, "dungeon_dnf_rwd_daily"));
    visit.open(ChallengeDungeonMgr::DAILY_REWARD, TowerDailyReward{{1, gift}, "DG7"});
    visit.wait();
    visit.tap("take", 5);
    EXPECT_FALSE(isLit(visit, "dungeon_dnf_rwd_daily"));

    // Two targets are ready and the third, with 0, is not. The dot must stay lit after the first
    // claim and go out after the second, although the third is still open.
    visit.open(ChallengeDungeonMgr::TARGET_REWARD,
               TowerTargets{"DG12", {{"DG5", {1, gift}}, {"DG10", {1, gift}}, {"DG15", {0, gift}}}});
    visit.wait();
    visit.tap("targets/1/claim", 5);
    EXPECT_TRUE(isLit(visit, "dungeon_dnf_rwd_target"));
    visit.tap("targets/0/claim", 5);
    EXPECT_FALSE(isLit(visit, "dungeon_dnf_rwd_target"));
    // Three gifts of 3 each: the daily one and two targets.
    EXPECT_EQ(visit.game().books.count("FS1"), before + 9);
}

}

}
