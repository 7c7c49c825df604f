/*
 * Calls the server's launch actions as players would, without a client. Each test gets its own
 * server, whose clock starts at a fixed noon, and a prepared lord; pass moves the time on. act
 * returns the message, so that refusals can be compared, while ask expects success and returns the
 * content. The views are read anew after each step, since claims, time and other lords change
 * them.
 */
#include "core/days.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// A world that was opened at noon on a Wednesday, and a lord who has come far on its first day.
class Launch : public testing::Test
{
protected:
    static std::string act(TestPlayer& who, const std::string& action, TestPlayer::Params params = {})
    {
        return who.call(action, std::move(params))["msg"];
    }
    // A refusal is recorded as a failure but doesn't stop the test, which goes on with whatever
    // info the reply has.
    static Value ask(TestPlayer& who, const std::string& action, TestPlayer::Params params = {})
    {
        const Value reply = who.call(action, std::move(params));
        EXPECT_EQ(reply["msg"], "success") << action;
        return reply["info"];
    }
    std::string claim(const char* type, int index)
    {
        return act(lord, "FeedAction.getNewServerActReward", {{"type", type}, {"index", std::to_string(index)}});
    }
    // An activity that the view doesn't contain gives a null value and no error.
    Value told(const char* type) { return ask(lord, "FeedAction.newServerActView").value(type, Value()); }
    int stateOf(const char* type, int index) { return told(type)["list"][std::to_string(index)]["fn"]; }
    // D is counted in the user's score and everything else in the bag; what is missing from either
    // counts as 0.
    static std::int64_t held(TestPlayer& who, const std::string& id)
    {
        const Value all = ask(who, "IndexAction.run");
        return (id == "D" ? all["user_info"]["score"] : all["bagView"]["item_list"]).value(id, std::int64_t());
    }
    static void grant(TestPlayer& who, const char* items) { ask(who, "TestAction.grant", {{"items", items}}); }
    void pass(std::int64_t seconds) { ask(lord, "TestAction.pass", {{"seconds", std::to_string(seconds)}}); }

    // Day 0 of the epoch was a Thursday and 20005 leaves 6 when divided by 7, hence the Wednesday.
    // The half is noon, and the server's zone is subtracted below so that it is noon by the
    // server's own day.
    static constexpr double noon = (20'005 + 0.5) * secondsADay;
    server::Server server{{.content = inSource("content"), .test = true, .time = [] { return noon - serverZone(); }}};
    // It signs in to the server, so it has to be declared after it: members are built in this
    // order and destroyed in the reverse one.
    TestPlayer lord{server, "pioneer"};
};

TEST_F(Launch, WhatWasReachedIsClaimedOnceAndUntilTwoDaysAfterTheEnd)
{
    EXPECT_EQ(lord.info["newServerActivity"], 1);
    EXPECT_EQ(told("lord_lv")["now"], "46");
    EXPECT_EQ(told("barrier_challenge")["now"], "BR9_8");
    EXPECT_EQ(told("barrier_challenge")["chapter"], "CP9");
    EXPECT_EQ(claim("lord_lv", 6), "success");
    EXPECT_EQ(claim("lord_lv", 6), "claim_taken");
    EXPECT_EQ(claim("lord_lv", 7), "claim_locked");
    // An index or a type that doesn't exist is answered otherwise than a reward that is merely out
    // of reach.
    EXPECT_EQ(claim("lord_lv", 9), "msg_code_1");
    EXPECT_EQ(claim("nothing", 1), "msg_code_1");
    EXPECT_EQ(claim("D_payment", 2), "success");

    // From noon on the first day, 13 and a half days lead exactly to the midnight after the
    // fourteenth.
    pass(13 * secondsADay + secondsADay / 2);
    EXPECT_EQ(told("lord_lv")["last_time"], 0);
    grant(lord, R"({"EXPL": 100000000})");
    EXPECT_EQ(claim("lord_lv", 7), "claim_locked") << "what he does after the end doesn't count";
    // Index 5 was within reach before the end, so it is still paid, while index 7 stays locked in
    // spite of the grant.
    EXPECT_EQ(claim("lord_lv", 5), "success");
    EXPECT_EQ(claim("2", 1), "activity_alreadyEnd") << "a race is over at its end";
    pass(2 * secondsADay);
    EXPECT_EQ(claim("lord_lv", 4), "activity_alreadyEnd");
    // After the claims the launch is gone altogether, from its view and from what a sign-in
    // brings.
    EXPECT_TRUE(ask(lord, "FeedAction.newServerActView").empty());
    EXPECT_FALSE(ask(lord, "IndexAction.run").contains("newServerActivity"));
}

TEST_F(Launch, OthersTakePartInARaceAndLeaveSomething)
{
    const int gone = told("2")["list"]["1"]["get"];
    EXPECT_EQ(claim("2", 1), "success");
    // get counts what all lords together have taken, his own claim included.
    EXPECT_EQ(told("2")["list"]["1"]["get"], gone + 1);
    pass(12 * secondsADay);
    const Value race = told("2")["list"];
    EXPECT_GT(race["1"]["get"], gone + 1);
    EXPECT_LT(race["1"]["get"], 200) << "an hour a day is enough for the first one";
    EXPECT_EQ(race["6"]["get"], 3) << "the last ones go to the keenest";
    // With the grant he should lack nothing himself, so that the refusal speaks of the empty
    // stock.
    grant(lord, R"({"EXPL": 100000000})");
    EXPECT_EQ(claim("2", 6), "activity_none_left");
}

TEST_F(Launch, APlaceInTheRankingWinsOnePrizeWhenItIsDecided)
{
    EXPECT_GT(std::stoi(told("dungeon_rank")["now"].get<std::string>()), 0);
    for (int prize = 1; prize <= 7; ++prize)
        EXPECT_EQ(stateOf("6", prize), 0);
    pass(13 * secondsADay + secondsADay / 2);
    // A state is 0 for a prize not won and 1 for one to collect, so a sum of 1 means one prize
    // among the six.
    int prizes = 0;
    for (int prize = 1; prize <= 6; ++prize)
        prizes += stateOf("dungeon_rank", prize);
    EXPECT_EQ(prizes, 1);
    EXPECT_GT(told("6")["close_time"], 0);
}

TEST_F(Launch, AnOpeningDayPaysUntilMidnight)
{
    const auto day = [&](int index) {
        return act(lord, "FeedAction.getNewServerReward", {{"index", std::to_string(index)}});
    };
    Value days = ask(lord, "FeedAction.newServerRewardView");
    // The server starts at noon, so half a day is left until midnight.
    EXPECT_EQ(days["overTime"], secondsADay / 2);
    EXPECT_EQ(days["list"]["1"], 0);
    EXPECT_EQ(day(1), "claim_locked");
    pass(6 * secondsADay);
    EXPECT_EQ(day(1), "success");
    EXPECT_EQ(day(1), "claim_taken");
    pass(7 * secondsADay);
    EXPECT_EQ(ask(lord, "FeedAction.newServerRewardView")["list"]["2"], 1);
    pass(secondsADay / 2);
    days = ask(lord, "FeedAction.newServerRewardView")["list"];
    // The states are 0 for locked, 1 for ready, 2 for taken and 3 for missed. Day 2 was ready at
    // 13 days and is missed half a day later, at midnight, while day 1 keeps its 2.
    EXPECT_EQ(days["1"], 2);
    EXPECT_EQ(days["2"], 3);
    EXPECT_EQ(day(2), "activity_alreadyEnd");
}

TEST_F(Launch, AFriendComesOnceWithACodeAndBringsARebate)
{
    const auto view = [&] { return ask(lord, "FriendAction.dimondView"); };
    // Type 1 marks the code of a friend; a gift code is sent to the same action without a type.
    const auto enter = [](TestPlayer& who, const std::string& code) {
        return act(who, "FeedAction.activateSerialNumber", {{"type", "1"}, {"code", code}});
    };
    const auto reward = [&](const char* type, const char* index = nullptr) {
        TestPlayer::Params params{{"type", type}};
        if (index)
            params["index"] = index;
        return act(lord, "FriendAction.getFriendReward", params);
    };
    const std::string code = view()["invite_code"];
    TestPlayer friendly(server), other(server);
    EXPECT_EQ(enter(lord, code), "code_error") << "his own";
    EXPECT_EQ(enter(friendly, "AAAAAA"), "code_error");
    EXPECT_EQ(enter(friendly, "' OR 1=1"), "code_error");
    // A space in front of the code does no harm.
    EXPECT_EQ(enter(friendly, " " + code), "success");
    EXPECT_EQ(enter(friendly, ask(other, "FriendAction.dimondView")["invite_code"]), "code_error") << "once only";
    const Value letters = ask(friendly, "MailAction.getAllMail");
    // The letter is looked for in the whole text of the answer, so its id needn't be known.
    EXPECT_NE(letters.dump().find("invited_subject"), std::string::npos);

    EXPECT_EQ(view()["invite_num"], 1);
    EXPECT_EQ(reward("1", "1"), "success");
    EXPECT_EQ(reward("1", "1"), "claim_taken");
    EXPECT_EQ(reward("2", "1"), "claim_locked");
    // The second kind of reward waits for the friend's own progress, not for his coming.
    grant(friendly, R"({"EXPL": 10000})");
    EXPECT_EQ(reward("2", "1"), "success");

    ask(friendly, "TestAction.note", {{"deed", "payment"}, {"what", "2"}, {"times", "325"}});
    // A fifth comes back: 325 / 5 = 65.
    EXPECT_EQ(view()["can_get"], 65);
    pass(7 * secondsADay);
    ask(friendly, "TestAction.note", {{"deed", "payment"}, {"what", "6"}, {"times", "200000"}});
    // A fifth of 200000 would be 40000, but a week brings 20000 at most. The 65 belong to the week
    // before and are added.
    EXPECT_EQ(view()["can_get"], 65 + 20'000) << "no more than that in a week";
    const std::int64_t before = held(lord, "D");
    EXPECT_EQ(reward("3"), "success");
    EXPECT_EQ(held(lord, "D"), before + 20'065);
    // The rebate is paid out whole, so nothing is left to claim at once.
    EXPECT_EQ(reward("3"), "claim_locked");
    EXPECT_EQ(view()["already_got"], 20'065);
}

TEST_F(Launch, FriendsCanBeCheeredOnOnceADayAndInventedLordsComeToo)
{
    ask(lord, "FriendAction.dimondView");
    // Nobody has entered a code, yet an hour and a second after the view was opened one friend is
    // there.
    pass(3601);
    const Value friends = ask(lord, "FriendAction.checkFriend", {{"type", "1"}})["f_arr"];
    ASSERT_EQ(friends.size(), 1u);
    // The friends are keyed by their uid, which is also what the letter is addressed to.
    const std::string uid = friends.begin().key();
    EXPECT_EQ(friends.begin().value()["send_mail"], 1);
    const auto cheer = [&](const std::string& whom) {
        return act(lord, "FriendAction.sendFriendMail", {{"fid_w", whom}});
    };
    EXPECT_EQ(cheer(uid), "success");
    EXPECT_NE(cheer(uid), "success");
    EXPECT_EQ(cheer("1_1"), "msg_code_1") << "nobody whom he has invited";
    pass(10 * secondsADay);
    EXPECT_EQ(ask(lord, "FriendAction.dimondView")["invite_num"], 3);
    EXPECT_EQ(cheer(uid), "success");
}

TEST_F(Launch, AGiftCodeWorksOnceForEverybody)
{
    const auto enter = [](TestPlayer& who, const char* code) {
        return act(who, "FeedAction.activateSerialNumber", {{"code", code}});
    };
    TestPlayer other(server);
    const std::int64_t before = held(lord, "D");
    EXPECT_EQ(enter(lord, "sleepless "), "success");
    EXPECT_EQ(held(lord, "D"), before + 100);
    // Capitals and spaces at the end make no difference, so this is the code that he has used
    // already. Another player can still use it.
    EXPECT_EQ(enter(lord, "SLEEPLESS"), "code_error");
    EXPECT_EQ(enter(lord, "DREAMLESS"), "code_error");
    EXPECT_EQ(enter(other, "SLEEPLESS"), "success");
}

}

}
