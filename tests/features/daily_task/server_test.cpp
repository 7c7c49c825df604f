/*
 * Calls the server's actions directly, without a game, and checks what it grants, what it refuses
 * and with which message. Each test gets a fresh server and lord from the fixture, whose clock
 * stands still at noon until a test passes time. The helpers build on each other: act sends a
 * request, keeps the reply's info and returns its message, and ask demands success and returns
 * that info. Since each call replaces the kept info, it has to be read before the next one.
 */
#include "core/days.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// A lord of level 60 on his third day, with nine harvests and five summons behind him.
class RecurringTasks : public testing::Test
{
protected:
    std::string act(const std::string& action, TestPlayer::Params params = {})
    {
        const Value reply = lord.call(action, std::move(params));
        info = reply["info"];
        return reply["msg"];
    }
    Value ask(const std::string& action, TestPlayer::Params params = {})
    {
        // A failure is noted but doesn't stop the test, so what comes after it may work with an
        // empty info.
        EXPECT_EQ(act(action, std::move(params)), "success") << action;
        return info;
    }
    std::int64_t held(const std::string& id)
    {
        // "D" and "G" are kept with the lord's own data and everything else in his bag. An item he
        // doesn't have is missing there and reads as 0. This is a call like the others, so it
        // replaces info.
        const Value all = ask("IndexAction.run");
        return (id == "D" || id == "G" ? all["user_info"]["score"] : all["bagView"]["item_list"])
            .value(id, std::int64_t());
    }
    void pass(std::int64_t seconds) { ask("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
    Value week(int flag = 1) { return ask("SevenTaskAction.sevenTaskView", {{"flag", std::to_string(flag)}}); }
    std::string order(const std::string& action, const char* id, int day, int flag = 1)
    {
        return act("SevenTaskAction." + action,
                   {{"id", id}, {"date", std::to_string(day)}, {"flag", std::to_string(flag)}});
    }
    Value desk(const char* type = "1") { return ask("TaskAction.refreshInterior", {{"type", type}}); }

    // The zone is taken off in the server's clock, so that it is noon by the server's own days and
    // midnight is exactly 43200 seconds away. The tests below count on this when they step over
    // it.
    static constexpr double noon = 20'000 * secondsADay + secondsADay / 2;
    server::Server server{{.content = inSource("content"), .test = true, .time = [] { return noon - serverZone(); }}};
    // The lord is made with the server and so must be declared after it: members are built in this
    // order and destroyed in the reverse one.
    TestPlayer lord{server, "day3"};
    Value info;
};

TEST_F(RecurringTasks, ADailyTaskAndABoxAreTakenOnceADay)
{
    const auto claim = [&](const char* id) { return act("DailyTaskAction.getDailyTaskReward", {{"index", id}}); };
    const auto open = [&](const char* box) { return act("DailyTaskAction.openBox", {{"index", box}}); };
    Value today = ask("DailyTaskAction.TaskView");
    EXPECT_EQ(today["score"], 15);
    EXPECT_EQ(today["index_arr"]["DQ_10"], 9);

    // Both are read before the claims, so the sums below also show that the refused second
    // attempts gave nothing.
    const std::int64_t sacks = held("RES5"), horns = held("BS1");
    ask("BuildingAction.win", {{"build_list", "[]"}});
    EXPECT_EQ(claim("DQ_10"), "claim_locked") << "a harvest of nothing is none";
    EXPECT_EQ(claim("DQ_11"), badRequest);
    EXPECT_EQ(claim("DQ_15"), "success");
    EXPECT_EQ(claim("DQ_15"), "claim_taken");
    // 15 points are too few for the second box, and a box that doesn't exist is a bad request, not
    // a locked one.
    EXPECT_EQ(open("2"), "claim_locked");
    EXPECT_EQ(open("6"), badRequest);
    EXPECT_EQ(open("1"), "success");
    EXPECT_EQ(open("1"), "claim_taken");
    EXPECT_EQ(held("RES5"), sacks + 2);
    EXPECT_EQ(held("BS1"), horns + 10) << "no answer tells it, so it is what all servers give";

    // One second before midnight the box is still taken, and the next second begins the new day.
    // There the 10 points he has from the start are enough for the first box again.
    pass(secondsADay / 2 - 1);
    EXPECT_EQ(open("1"), "claim_taken");
    pass(1);
    EXPECT_EQ(claim("DQ_15"), "claim_locked") << "yesterday's summons don't count";
    EXPECT_EQ(open("1"), "success");
    today = ask("DailyTaskAction.TaskView");
    EXPECT_EQ(today["score"], 10);
    EXPECT_EQ(today["index_arr"]["DQ_10"], 0);
}

TEST_F(RecurringTasks, SevenDayTasksWaitForTheirDayAndAVisitCountsOnItsOwn)
{
    EXPECT_EQ(order("getSevenTask", "T1_1", 2), "claim_locked") << "he wasn't here";
    EXPECT_EQ(order("getSevenTask", "T3_1", 4), "seven_not_yet") << "though his level is enough";
    // Each event knows only its own days: day 8 with flag 1 is a bad request, but with flag 2 it
    // is a real day of an event that isn't open, and flag 3 names no event.
    EXPECT_EQ(order("getSevenTask", "T3_1", 8), badRequest) << "a day of the other event";
    EXPECT_EQ(order("getSevenTask", "T3_1", 8, 2), "activity_alreadyEnd");
    EXPECT_EQ(order("getSevenTask", "T3_1", 1, 3), badRequest);
    // Unlike the daily ones, these points come with the claim. The box is locked although T3_1
    // could be claimed already, and it opens after that claim has brought 20.
    EXPECT_EQ(act("SevenTaskAction.openBox", {{"flag", "1"}, {"index", "1"}}), "claim_locked");

    EXPECT_EQ(order("getSevenTask", "T3_1", 1), "success");
    EXPECT_EQ(info["score"], 20);
    EXPECT_EQ(order("getSevenTask", "T3_1", 1), "claim_taken");
    EXPECT_EQ(act("SevenTaskAction.openBox", {{"flag", "1"}, {"index", "1"}}), "success");
    EXPECT_EQ(act("SevenTaskAction.openBox", {{"flag", "1"}, {"index", "1"}}), "claim_taken");
    EXPECT_EQ(act("SevenTaskAction.openBox", {{"flag", "1"}, {"index", "5"}}), badRequest);

    pass(2 * secondsADay);
    // The jump leads from day 3 to day 5 in one step. He was here on day 3, so its visit can be
    // claimed later, but day 4 passed without him.
    EXPECT_EQ(order("getSevenTask", "T1_1", 3), "success") << "what he earned stays his";
    EXPECT_EQ(order("getSevenTask", "T1_1", 4), "claim_locked");
}

TEST_F(RecurringTasks, AfterTheSeventhDayNothingCountsAndAfterTheNinthNothingIsTaken)
{
    const Value summons = week()["task_info"]["2"]["T5_1"];
    pass(5 * secondsADay);
    EXPECT_EQ(week()["reside_time"], 0);
    // It is noon of day 8, the first of the second event. Nine days less the half that is gone
    // leave 734400 seconds.
    EXPECT_EQ(week(2)["close_time"], 9 * secondsADay - secondsADay / 2);
    // The lottery has to succeed for the check to mean anything, so he gets the diamonds for it
    // first. The count must stay as it was because day 7 is over.
    ask("TestAction.grant", {{"items", R"({"D": 5000})"}});
    ask("FeedAction.lottery", {{"type", "4"}});
    EXPECT_EQ(week()["task_info"]["2"]["T5_1"], summons);
    EXPECT_EQ(order("getSevenTask", "T3_1", 7), "success");
    // From day 8 to day 10: a claim that was still possible before is now refused, and so is a
    // purchase.
    pass(2 * secondsADay);
    EXPECT_EQ(order("getSevenTask", "T3_1", 6), "activity_alreadyEnd");
    EXPECT_EQ(order("sevenSnap", "T6_1", 1), "activity_alreadyEnd");
}

TEST_F(RecurringTasks, ASaleHasItsPriceAndItsLimit)
{
    const std::int64_t diamonds = held("D"), coins = held("MT4");
    EXPECT_EQ(order("sevenSnap", "T6_2", 4), "seven_not_yet");
    // A sale stays open after its day, as day 2 does on day 3. The sums below belong to two
    // purchases, so the third, refused one has neither cost nor given anything.
    EXPECT_EQ(order("sevenSnap", "T6_2", 2), "success");
    EXPECT_EQ(order("sevenSnap", "T6_2", 2), "success");
    EXPECT_EQ(order("sevenSnap", "T6_2", 2), "sale_sold_out");
    EXPECT_EQ(held("D"), diamonds - 600);
    EXPECT_EQ(held("MT4"), coins + 120);

    TestPlayer poor(server);
    EXPECT_NE(poor.call("SevenTaskAction.sevenSnap", {{"id", "T7_1"}, {"date", "1"}, {"flag", "1"}})["msg"], "success");
}

TEST_F(RecurringTasks, OneAffairRunsAtATimeAndOutlastsRedraws)
{
    const Value first = desk()["interior"];
    // Two affairs are picked by iterator below, so the test must stop here if the list is shorter.
    ASSERT_EQ(first.size(), 4u);
    for (const Value& affair : first)
        EXPECT_GT(affair["id"], 90) << "the richest kinds come to a lord of this level";
    const std::string one = first.begin().key(), other = std::next(first.begin()).key();
    const auto on = [&](const char* action, const std::string& idu) {
        return act(std::string("TaskAction.") + action, {{"idu", idu}});
    };
    EXPECT_NE(on("getInteriorReward", one), "success");
    EXPECT_NE(on("speedInterior", one), "success");
    EXPECT_EQ(on("acceptInterior", one), "success");
    EXPECT_EQ(on("acceptInterior", other), "IATASK_busy");
    EXPECT_EQ(on("getInteriorReward", one), "claim_locked");

    std::int64_t diamonds = held("D");
    // Type 2 is the redraw that is paid for. Five are granted and cost 100 diamonds together, and
    // the sixth is refused and costs nothing.
    for (int i = 0; i < 5; ++i)
        desk("2");
    EXPECT_EQ(act("TaskAction.refreshInterior", {{"type", "2"}}), "msg_code_1293");
    // The expected sum is lowered within the check itself, so the price of the haste below is
    // counted from the new amount.
    EXPECT_EQ(held("D"), diamonds -= 100);
    // The redraws have replaced the other affair, and this is told before the fact that one is
    // still running. The running one has outlasted them and can be hastened below.
    EXPECT_EQ(on("acceptInterior", other), "IATASK_gone");

    // Leaves exactly 128 seconds, for which 2 diamonds are due. No time has passed since the list
    // was read, so its l_t still holds.
    pass(first[one]["l_t"].get<std::int64_t>() - 128);
    EXPECT_EQ(on("speedInterior", one), "success");
    EXPECT_EQ(held("D"), diamonds - 2);

    // A new day sets the number of redraws back to 0 and brings a full list, yet the finished
    // affair keeps its reward until it is collected.
    pass(secondsADay);
    const Value later = desk();
    EXPECT_EQ(later["refresh"], 0);
    EXPECT_EQ(later["interior"].size(), 4u);
    EXPECT_EQ(on("getInteriorReward", one), "success");
    EXPECT_EQ(on("getInteriorReward", one), "claim_taken");
}

TEST_F(RecurringTasks, AnAchievementsRewardComesOnceInALetter)
{
    Value told = ask("LordAction.lordAchievementView");
    EXPECT_EQ(told["ACH15"], Value({{"lv", 3}, {"cur", 60}}));
    EXPECT_EQ(told["ACH1"], Value({{"lv", 0}, {"cur", 0}}));

    ask("TestAction.grant", {{"items", R"({"EXPL": 1000000000})"}});
    EXPECT_EQ(ask("LordAction.lordAchievementView")["ACH15"]["lv"], 5);
    // Read before the letters are opened. The lord rises from level 3 to 5 of this achievement,
    // which makes two letters; the three levels he had before bring none.
    const std::int64_t runes = held("MT1");
    lord.signIn();
    const Value letters = ask("MailAction.getAllMail")["mail"]["0"];
    ASSERT_EQ(letters.size(), 2u);
    for (const auto& [key, letter] : letters.items())
        ask("MailAction.getMailReward", {{"mail", key}, {"type", "0"}});
    EXPECT_EQ(held("MT1"), runes + 150 + 200);
}

}

}
