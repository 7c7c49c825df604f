/*
 * Checks how the launch's activities are read from a server's answer and shown to the player. The
 * rules tests open the content tables directly, hand readLaunch or inviteSteps an answer written
 * by hand and compare the state or time that comes out. The play tests run a game through Visit:
 * they move the clock, wait for the screen to settle, tap, and then look at icons, texts, red dots
 * and items. Time adds up within such a test, so its steps depend on those before them.
 */
#include "core/days.h"
#include "launch/model/invitation_mgr.h"
#include "launch/model/launch_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "places.h"
#include "tour/visit.h"
#include "welfare/model/activity_mgr.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(LaunchRules, ARaceEndsBeforeItIsSoldOutAndThatCountsBeforeTheClaim)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    // The time is fixed at 1000 and only the first step is looked at, which is why row fills index
    // 1 alone.
    const auto state = [&](const char* race, LaunchEntry told) {
        return readLaunch(tables, race, told, 1000).steps.front().state;
    };
    const auto row = [](int fn, int get) { return std::map<int, LaunchRow>{{1, {.fn = fn, .get = get}}}; };
    EXPECT_EQ(state("2", {.list = row(1, 199), .last_time = 5}), StepState::ready);
    // The number taken decides here: with 199 gone the step is open, with 200 it has ended,
    // although 5 seconds are left.
    EXPECT_EQ(state("2", {.list = row(1, 200), .last_time = 5}), StepState::ended);
    EXPECT_EQ(state("2", {.list = row(2, 5), .last_time = 5}), StepState::taken);
    // The end outranks even a claim already made: the same row reads as taken while 5 seconds are
    // left.
    EXPECT_EQ(state("2", {.list = row(2, 5), .last_time = 0}), StepState::ended);
    // A ranking is decided first, and then open for a while.
    EXPECT_EQ(state("6", {.list = row(1, 0), .last_time = 5, .close_time = 9}), StepState::locked);
    // After the decision fn tells the winner: 1 can be collected while close_time runs, 0 has
    // ended and is no longer locked.
    EXPECT_EQ(state("6", {.list = row(1, 0), .last_time = 0, .close_time = 4}), StepState::ready);
    EXPECT_EQ(state("6", {.list = row(0, 0), .last_time = 0, .close_time = 4}), StepState::ended);
    EXPECT_EQ(state("6", {.list = row(1, 0), .last_time = 0, .close_time = 0}), StepState::ended);
}

TEST(LaunchRules, WhatWasEarnedCanBeCollectedWhicheverEndAServerNames)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    // A missing end becomes 0, which matches none of the expected times.
    const auto closes = [&](const char* launch, LaunchEntry told) {
        return std::int64_t(readLaunch(tables, launch, told, 1000).ends.value_or(0));
    };
    // At 1000 with 50 seconds left the activity ends at 1050. A server may name that moment or the
    // end of the claims, and both must give 1050 + launchClaims.
    EXPECT_EQ(closes("lord_lv", {.last_time = 50, .end_time = 1050 + launchClaims}), 1050 + launchClaims);
    EXPECT_EQ(closes("lord_lv", {.last_time = 50, .end_time = 1050}), 1050 + launchClaims);
    EXPECT_EQ(closes("lord_lv", {.last_time = 49, .end_time = 1050}), 1050 + launchClaims) << "rounded down";
    // Once last_time is 0, end_time alone says when the activity was over.
    EXPECT_EQ(closes("lord_lv", {.last_time = 0, .end_time = 900}), 900 + launchClaims);
    EXPECT_EQ(closes("2", {.last_time = 50, .close_time = 0}), 1050) << "only a ranking has a time for its prizes";
    // The ranking's close_time counts from now, so 1000 + 70 wins over end_time.
    EXPECT_EQ(closes("6", {.last_time = 0, .close_time = 70, .end_time = 900}), 1070);
}

TEST(LaunchRules, ThePlayerSeesTheFirstRewardOfHisFriendsThatHeHasntTaken)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const auto first = [&](std::map<int, int> states) {
        return firstOpenTier(inviteSteps(tables, InviteReward::level, {.friend_lv_state = std::move(states)}));
    };
    EXPECT_EQ(first({{1, 2}, {2, 2}, {3, 1}, {4, 0}}), 3);
    // The answer is 1 when all are taken and also when nothing is told, so 1 alone doesn't prove
    // that a reward is open.
    EXPECT_EQ(first({{1, 2}, {2, 2}, {3, 2}, {4, 2}}), 1);
    EXPECT_EQ(first({}), 1);
}

TEST(LaunchPlay, TabsAndIconsStandWhileThereIsSomethingBehindThem)
{
    Visit visit("pioneer");
    // The days count from the previous call, so the checks below fall on days 0, 14, 16, 29 and
    // 30. Each sign stands for one icon, in the order of the list.
    const auto standing = [&](int daysLater) {
        if (daysLater > 0)
            visit.comeBack(daysLater * secondsADay);
        visit.wait(1.5);
        std::string icons;
        for (const char* icon : {"SERVER", "NEW_SERVER", "FOURTEEN_PAYMENT", "SERVER_START"})
            icons += visit.get<CommunicateUIMgr>().offers.contains(icon) ? '+' : '-';
        return icons;
    };
    EXPECT_EQ(standing(0), "++++");
    EXPECT_EQ(standing(14), "++++") << "what was earned can be collected";
    EXPECT_EQ(standing(2), "---+");
    EXPECT_EQ(standing(13), "---+");
    // 14 + 2 + 13 = 29 days have passed, and the first day counts as 1.
    EXPECT_EQ(visit.get<ServerStartMgr>().today(), 30);
    EXPECT_EQ(standing(1), "----");
}

TEST(LaunchPlay, NobodyIsInvitedToTopUpForWhatCountsNoMore)
{
    Visit visit("pioneer");
    const auto invites = [&] {
        visit.game().routes.goTo("newActivity");
        visit.wait(2);
        visit.tapTab("D_payment");
        return visit.findText("word_PAYMENT", "page") != nullptr;
    };
    EXPECT_TRUE(invites());
    visit.comeBack(14 * secondsADay);
    EXPECT_FALSE(invites());
    // This relies on the tab that invites has just opened.
    EXPECT_TRUE(visit.find("claim")) << "what he has earned is still there";
}

TEST(LaunchPlay, TheMedalsPageLeadsOnlyOntoAnOpenIsland)
{
    for (const auto& [account, place] : {std::pair{"", User::cityScene}, {"pioneer", "ResIslandScene"}}) {
        Visit visit(account);
        visit.game().routes.goTo("newActivity");
        visit.wait(2);
        visit.tapTab("isres_medal");
        const Rect words = visit.part("standing").worldBounds();
        visit.tapAt({words.right() - 20, words.top() - 10});
        const std::string why = visit.game().unlocks.whyLocked("ISRES");
        // An empty reason means that the island is open. Otherwise that very reason must be on the
        // screen.
        EXPECT_TRUE(why.empty() || visit.findText(why));
        visit.wait(5);
        EXPECT_EQ(visit.game().scenes.getScene()->getSceneId(), place);
    }
}

TEST(LaunchPlay, AMonthCardIsDrawnOnceADay)
{
    Visit visit("pioneer");
    const auto waits = [&](const char* card) {
        return visit.game().redDots.state(RedDot::REWARD_ACTIVITIES, card).get();
    };
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "MONTH_CARD"}});
    visit.wait(1.5);
    EXPECT_FALSE(waits("rwd_com_month_card_1"));
    visit.tap("card_normal/act");
    visit.tap("btn_msgbox_confirm", 4);
    EXPECT_TRUE(waits("rwd_com_month_card_1"));
    for (int day = 1; day <= 3; ++day) {
        // The amount is read anew each day, so every share is checked by itself: 100 more, and the
        // red dot gone until the next day.
        const std::int64_t before = visit.game().user.getItem("D");
        visit.tap("card_normal/act", 4);
        EXPECT_EQ(visit.game().user.getItem("D"), before + 100) << "day " << day;
        EXPECT_FALSE(waits("rwd_com_month_card_1"));
        visit.pass(secondsADay);
        visit.wait(1);
        EXPECT_TRUE(waits("rwd_com_month_card_1"));
    }
    EXPECT_FALSE(waits("rwd_com_month_card_2"));
    visit.checkBooks();

    // When the card has run out, its last share can't be claimed any more.
    visit.comeBack(26 * secondsADay);
    visit.wait(1);
    // Three days and 26 more make day 29 after the purchase, which still has a share. One day
    // later, after 30 days, there is none.
    EXPECT_TRUE(waits("rwd_com_month_card_1"));
    visit.pass(secondsADay);
    visit.wait(1);
    EXPECT_FALSE(waits("rwd_com_month_card_1"));
    EXPECT_FALSE(visit.game().redDots.state(RedDot::REWARD_NEWSERVER, "month_card").get());
}

}

}
