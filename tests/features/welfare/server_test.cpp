/*
 * Claims welfare rewards from a TestServer by action name and checks its replies: the daily,
 * online, level, feast and month card rewards, and the letter to the week's best in top-ups. Each
 * test builds a server of its own, so no claim carries over to the next. Lord wraps the calls:
 * look reads the page, take claims, and pass moves the server's clock instead of waiting. The msg
 * of a reply tells success or the reason for a refusal.
 */
#include "charge/rules/products.h"
#include "core/days.h"

#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

class Lord : public TestPlayer
{
public:
    explicit Lord(TestServer& server, const char* kind = "lord60") : TestPlayer(server, kind) {}

    Value look() { return call("FeedAction.ViewAccumulateReward", {})["info"]; }
    // An index of 0 is left out of the order, as for the month card: take(4) sends the type alone.
    // The tests use type 1 for time online, 2 for the seven days, 3 for levels and 4 for the card.
    Value take(int type, int index = 0)
    {
        Params order{{"type", std::to_string(type)}};
        if (index > 0)
            order["index"] = std::to_string(index);
        return call("FeedAction.getAccumulateReward", order);
    }
    void pass(std::int64_t seconds) { call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
    // States of a list, in its order: "3200000".
    std::string states(const char* block)
    {
        // One digit for each place found, and the page is read afresh for each. A missing place
        // adds nothing, so the five entries of online_reward give five digits.
        std::string all;
        for (std::size_t place = 1; place <= 7; ++place)
            if (const Value entry = look()[block]["list"].value(std::to_string(place), Value()); !entry.is_null())
                all += std::to_string(entry["get"].get<int>());
        return all;
    }
};

TEST(Welfare, eachDayOfAWeekBringsOneRewardAndThenTheyBeginAnew)
{
    TestServer server;
    Lord lord(server);
    EXPECT_EQ(lord.states("seven_day"), "1000000");
    EXPECT_EQ(lord.take(2, 2)["msg"], "claim_locked");
    for (int day = 1; day <= 7; ++day) {
        const Value got = lord.take(2, day);
        EXPECT_EQ(got["msg"], "success") << day;
        EXPECT_EQ(got["info"]["id"], day);
        EXPECT_FALSE(got["info"]["item_list"].empty());
        EXPECT_NE(lord.take(2, day)["msg"], "success");
        // Tomorrow's reward is still shut. On day 7 this asks for an eighth, so only the lack of
        // success is checked.
        EXPECT_NE(lord.take(2, day + 1)["msg"], "success");
        lord.pass(secondsADay);
    }
    // Seven days have passed, one for each turn, and none of the claims is left in the list.
    EXPECT_EQ(lord.states("seven_day"), "1000000");
}

TEST(Welfare, timeOnlineOpensOneRewardAfterTheOther)
{
    TestServer server;
    Lord lord(server);
    const auto next = [&] { return lord.look()["online_reward"]["next_time"].get<int>(); };
    // In this list 2 marks the reward whose time is running, 1 one that can be claimed, 3 one that
    // is taken, and 0 those that wait behind.
    EXPECT_EQ(lord.states("online_reward"), "20000");
    EXPECT_EQ(lord.take(1, 1)["msg"], "claim_locked");
    lord.pass(90);
    EXPECT_EQ(lord.states("online_reward"), "10000");
    EXPECT_NEAR(lord.take(1, 1)["info"]["next_time"].get<int>(), 300, 5);
    EXPECT_EQ(lord.states("online_reward"), "32000");
    lord.pass(100);
    EXPECT_NEAR(next(), 200, 5);
    // Away for an hour: that doesn't count, but for the minute to which his last visit is known.
    lord.pass(3600);
    lord.signIn();
    // Of the 3600 seconds 60 count: 200 - 60 = 140.
    EXPECT_NEAR(next(), 140, 5);
    lord.pass(secondsADay);
    EXPECT_EQ(lord.states("online_reward"), "10000");
    // He plays on over midnight, and comes back in the morning.
    const auto now = lord.call("UserAction.getMainCity")["time"].get<std::int64_t>();
    // Ten minutes past midnight: what is left of the day, and 600 seconds more.
    lord.pass(nextDayStart(double(now)) + 600 - now);
    lord.call("UserAction.getMainCity");
    lord.pass(3600);
    lord.signIn();
    EXPECT_EQ(lord.states("online_reward"), "10000");
    lord.take(1, 1);
    lord.pass(300);
    EXPECT_EQ(lord.take(1, 2)["info"]["item_list"]["PW1"], 2) << "the list has room for one thing only";
}

TEST(Welfare, aLevelIsRewardedOnce)
{
    TestServer server;
    Lord lord(server, "lord19");
    EXPECT_EQ(lord.take(3, 20)["msg"], "claim_locked");
    EXPECT_EQ(lord.take(3, 10)["msg"], "success");
    EXPECT_EQ(lord.take(3, 10)["msg"], "claim_taken");
    // Here 2 means taken, whereas online_reward has 3 for that.
    EXPECT_EQ(lord.look()["lgu_award"]["list"]["10"]["get"], 2);
    // He is past level 11, so the answer is neither locked nor taken but a code of its own.
    EXPECT_EQ(lord.take(3, 11)["msg"], "msg_code_1");
}

TEST(Welfare, theFeastIsServedOncePerMeal)
{
    TestServer server;
    Lord lord(server);
    const auto at = [&](std::int64_t hour) {
        const std::int64_t now = secondsIntoDay(lord.call("FeedAction.ViewAccumulateReward", {})["time"].get<double>());
        // Goes on to the next moment at which the clock shows that hour. From 19 to 13 that is -6
        // + 24 = 18 hours; without the added day the remainder would be negative.
        lord.pass((hour * 3600 - now + secondsADay) % secondsADay);
    };
    const auto eat = [&] { return lord.call("FeedAction.getDailyStamina", {})["msg"]; };
    at(11);
    EXPECT_EQ(eat(), "feast_closed");
    at(13);
    EXPECT_EQ(eat(), "success");
    EXPECT_EQ(eat(), "feast_taken");
    at(19);
    EXPECT_EQ(eat(), "success");
    // This is the next day's noon meal, so the one eaten before doesn't stand in its way.
    at(13);
    EXPECT_EQ(eat(), "success");
}

TEST(Welfare, aMonthCardPaysOnceADayAndCanBeRenewedShortlyBeforeItEnds)
{
    constexpr int card = 4;
    TestServer server;
    Lord lord(server);
    const auto buy = [&] {
        const Receipt receipt = standInReceipt("android_kingvorquill_month_1001");
        return lord.call("MobileAction.androidExcPurchase", {{"purchaseJson", writeRecord(receipt).dump()}})["info"];
    };
    EXPECT_EQ(lord.take(card)["msg"], "word_NotPurchase");
    EXPECT_EQ(buy()["item_list"], Value({{"D", 330}})); // the daily things come day by day
    EXPECT_EQ(lord.look()["month_card"]["can_buy"], 0);
    for (int day = 1; day <= 28; ++day) {
        EXPECT_EQ(lord.take(card)["info"]["item_list"]["D"], 100) << day;
        EXPECT_EQ(lord.take(card)["msg"], "claim_taken") << day;
        lord.pass(secondsADay);
    }
    const std::int64_t end = lord.look()["month_card"]["end_time"].get<std::int64_t>();
    EXPECT_EQ(lord.look()["month_card"]["can_buy"], 1);
    buy();
    // The 30 days are added to the old end and not to today, so whoever renews early loses none.
    EXPECT_EQ(lord.look()["month_card"]["end_time"], end + 30 * secondsADay);
    // Longer than the 30 new days and the little that was left of the old ones.
    lord.pass(33 * secondsADay);
    EXPECT_EQ(lord.take(card)["msg"], "word_NotPurchase");
}

TEST(TopUps, theWeeksBestAreThankedByLetter)
{
    TestServer server;
    Lord patron(server, "vipPatron");
    const Value now = patron.call("FeedAction.viewAccumulatedRank", {})["info"];
    EXPECT_EQ(now["my_rank"], 1);
    EXPECT_EQ(now["rank_list"].size(), 10);
    patron.pass(7 * secondsADay);
    EXPECT_NE(patron.call("MailAction.getAllMail", {})["info"].dump().find("mail_top_up_subject"), std::string::npos);
    const Value later = patron.call("FeedAction.viewAccumulatedRank", {})["info"];
    EXPECT_EQ(later["last_my_rank"], 1);
    // The new week starts without him, while last_my_rank keeps his place in the old one.
    EXPECT_EQ(later["my_rank"], 0);
}

}
}
