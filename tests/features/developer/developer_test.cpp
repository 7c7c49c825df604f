/*
 * Drives the developer tools through a simulated visit: typed commands open a panel, skip a task,
 * try a stage or start a run of test battles, and a movable dot opens a menu of its own. Commands
 * go through command(), which opens the line by key, types the words and submits them. The cases
 * then compare the model's state from before with the state after. Two of them also send the same
 * kind of order straight to the server as another player, so the right is checked there too and
 * not just on the screen.
 */
#include "city/model/city_mgr.h"
#include "lord/model/lord_mgr.h"
#include "task/model/task_mgr.h"
#include "test_battle/model/debug_mgr.h"
#include "tour/visit.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

void type(Visit& visit, std::string_view input, const std::string& text)
{
    visit.tap(input);
    visit.part<QETextInput>(input).typed(text);
}

// The short wait gives the input time to appear before it is looked up by name. The last one lets
// the command take effect before the caller checks anything.
void command(Visit& visit, const std::string& line)
{
    visit.game().stage.key("`");
    visit.wait(0.1);
    visit.part<QETextInput>("command").typed(line);
    visit.part<QETextInput>("command").editKey("return");
    visit.wait();
}

TEST(Developer, onlyAnAdministratorWithTheCodeGetsTheTools)
{
    Visit visit("administrator");
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "Windows";
    visit.device().config.GM_ACCESS_CODE = "Abcdefg1";
    command(visit, "gm");
    EXPECT_EQ(visit.views().top(), nullptr) << "the words are taken as they stand";

    // Capital letters matter, since "gm" has just opened nothing, but a trailing blank does no
    // harm.
    command(visit, "GM ");
    type(visit, "code", "abcdefg2");
    visit.tap("confirm");
    EXPECT_NE(visit.findText("gm_code_wrong"), nullptr);
    // The code is set as "Abcdefg1" and accepted as "abcdefg1", so its letter case doesn't count;
    // the attempt before differed in the last digit.
    visit.part<QETextInput>("code").setText("abcdefg1");
    visit.tap("confirm");

    // The books are compared at the end.
    const auto militia = [&] {
        const Soldiers* held = visit.get<CityMgr>().town().soldiers.find("S1");
        // A town without such soldiers has no entry for them, which counts as 0.
        return held ? held->curnum : 0;
    };
    const int before = militia();
    visit.tapTab("gm_title_4");
    visit.part<QETextInput>("count").setText("20");
    visit.tapText("arms_name_S1");
    EXPECT_EQ(militia(), before + 20);
    const std::size_t pieces = visit.get<UserLordMgr>().lord.equip_bag.size();
    visit.tapTab("gm_title_2");
    visit.tap("entries/1/add");
    EXPECT_EQ(visit.get<UserLordMgr>().lord.equip_bag.size(), pieces + 1);

    visit.enter("lord60");
    EXPECT_NE(visit.ask("CheatAction.qwtas", {{"item_id", "PW1"}, {"num", 3}}).at("msg"), "success");
    command(visit, "GM");
    EXPECT_EQ(visit.views().top(), nullptr);
}

TEST(Developer, aTaskIsSkippedAndAStageTriedForAnAdministratorOnly)
{
    Visit visit("administrator");
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "Windows";
    const auto isDone = [&] { return visit.get<TaskMgr>().find("BQ_80")->isComplete(); };
    EXPECT_FALSE(isDone());
    command(visit, "跳过任务 BQ_80");
    EXPECT_TRUE(isDone());
    const std::int64_t stamina = visit.get<UserLordMgr>().lord.power;
    command(visit, "副本 BR20_8");
    // The defeat shows that the battle was really fought, and the unchanged power that a trial
    // costs no stamina.
    EXPECT_NE(visit.findText("battle_defeat"), nullptr);
    EXPECT_EQ(visit.get<UserLordMgr>().lord.power, stamina);
    EXPECT_EQ(visit.ask("AttackAction.testPK", {{"id", "BR1_1"}}).at("msg"), "success");

    visit.enter("story_busy");
    EXPECT_NE(visit.ask("TaskAction.test", {{"id", "BQ_40"}, {"type", 2}}).at("msg"), "success");
    EXPECT_NE(visit.ask("AttackAction.testPK", {{"id", "BR1_1"}}).at("msg"), "success");
}

TEST(Developer, theDotHopsHomeAndOpensItsMenuAtATap)
{
    Visit visit("lord60");
    BuildConfig& config = visit.device().config;
    config.OPEN_DEBUG_DOT_ALLGSCENE = config.BATTLE_TEMPORARY_ENTRY = true, config.DEBUG = 1;
    visit.tap("camelot", 5);
    constexpr Vec2 home{15, 320};
    // Dropped at (900, 600), the dot is met four seconds later at x 15 again, but at height 580
    // instead of 320.
    visit.drag(home, {900, 600});
    visit.wait(4);
    visit.tapAt({15, 580});
    visit.tap("dev_battle_log");
    EXPECT_TRUE(config.OPEN_BATTLE_TEST_LOG);
    EXPECT_EQ(visit.find("dev_battle_log"), nullptr) << "that one closes the menu";

    visit.tapAt({15, 580});
    visit.tap("everywhere");
    EXPECT_FALSE(config.OPEN_DEBUG_DOT_ALLGSCENE);
    for (const char* way : {"dev_test_formation", "battle"}) {
        visit.tap(way);
        EXPECT_NE(visit.find("strip"), nullptr) << way;
        visit.tap("next");
    }
}

// The panel comes back after each battle and counts down to the next one.
TEST(Developer, testBattlesRunThroughAStretchOfTheCampaignByThemselves)
{
    Visit visit("lord60");
    dynamic_cast<DesktopPlatform&>(*visit.device().platform).channel = "Windows";
    command(visit, "战斗");
    visit.tap("switch");
    visit.tap("mode");
    // Full-width commas are accepted. The stretch runs from BR1_2 to BR1_3, so after the first
    // battle BR1_3 is next, and after the second it is back at BR1_2 with the single loop used up.
    visit.part<QETextInput>("range").setText("1，2.1，3");
    visit.part<QETextInput>("loop").setText("1");
    visit.tap("start", 5);
    for (const char* next : {"BR1_3", "BR1_2"}) {
        visit.tap("skip", 3);
        EXPECT_EQ(visit.get<DebugMgr>().curid.barrierId(), next);
        visit.wait(6);
    }
    EXPECT_EQ(visit.get<DebugMgr>().loop, 0);
    EXPECT_NE(visit.find("start"), nullptr) << "nothing follows";
}

}

}
