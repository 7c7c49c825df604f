/*
 * Tests VIP levels, gifts, draws and daily points from three sides. Some tests give the rules a
 * record made by hand, some send actions to a test server and read its raw answers, and the
 * VipVisit ones drive the client with its managers and views. In those last ones a request is
 * followed by visit.wait(), since its outcome shows only after the answer has come. Time is moved
 * on by hand, so ends that lie days away can be reached at once.
 */
#include "bag/model/item_mgr.h"
#include "lord/model/lord_mgr.h"
#include "tour/visit.h"
#include "vip/model/vip_mgr.h"

#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

// Builds a record with just the two fields that the rule is tested on: the level, and a state for
// each level that has one.
Vip svip(int level, std::map<int, int> states)
{
    Vip vip;
    vip.svip_lv = level;
    vip.reward_state.updateTo(std::move(states));
    return vip;
}

TEST(VipRules, anSvipRewardWaitsUntilEachLevelHasItsOwn)
{
    // State 2 means that a level's reward has been had. A missing level or state 1 still counts as
    // open, so {3, 2} alone leaves levels 1 and 2 waiting, and only three entries of 2 settle
    // level 3.
    EXPECT_TRUE(bolCanGetSvipReward(svip(3, {{3, 2}})));
    EXPECT_TRUE(bolCanGetSvipReward(svip(3, {{1, 2}, {2, 2}})));
    EXPECT_TRUE(bolCanGetSvipReward(svip(3, {{1, 2}, {2, 2}, {3, 1}})));
    EXPECT_FALSE(bolCanGetSvipReward(svip(3, {{1, 2}, {2, 2}, {3, 2}})));
    EXPECT_FALSE(bolCanGetSvipReward(svip(0, {})));
}

TEST(Vip, pointsRaiseTheLevelAndEachLevelOpensItsGift)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    const auto call = [&](const char* action, TestPlayer::Params params) { return lord.call(action, params); };
    // Asks the server afresh at each use, so it shows the gift as the last action left it.
    const auto gift = [&](int level) {
        return call("FeedAction.vipLevelGiftView", {})["info"]["list"][std::to_string(level)];
    };
    EXPECT_EQ(lord.info["user_info"]["vip_score"], 50); // of the first day
    call("TestAction.grant", {{"items", R"({"VIPC3":3,"VIPA1":1})"}});
    // 250 points: from level 1 to 2.
    EXPECT_EQ(call("FeedAction.addVipPoint", {{"item_id", "VIPC3"}})["info"]["vip_lv"], 2);
    EXPECT_EQ(gift(2)["fn"], 1);
    EXPECT_EQ(gift(3)["fn"], 0);
    // 345'600 seconds are four days; the 60 allow for the time that the calls themselves take. The
    // gift of level 1 has no end, so it carries no last_time at all.
    EXPECT_NEAR(gift(2)["last_time"].get<int>(), 345'600, 60);
    EXPECT_FALSE(gift(1).contains("last_time"));

    const Value got = call("FeedAction.getVipGift", {{"index", "2"}});
    EXPECT_EQ(got["info"]["item_list"]["MT2"], 1000);
    // One message serves several refusals: a gift already had, one whose level isn't reached, and
    // further down one that lacks running VIP time.
    EXPECT_EQ(call("FeedAction.getVipGift", {{"index", "2"}})["msg"], "vip_gift_gone");
    EXPECT_EQ(call("FeedAction.getVipGift", {{"index", "3"}})["msg"], "vip_gift_gone");
    // Level 2 brings four hours. Without VIP time the first gift has to wait for more.
    call("TestAction.pass", {{"seconds", "14400"}});
    EXPECT_EQ(call("FeedAction.getVipGift", {{"index", "1"}})["msg"], "vip_gift_gone");
    call("FeedAction.activateVip", {{"item_id", "VIPA1"}});
    EXPECT_EQ(call("FeedAction.getVipGift", {{"index", "1"}})["msg"], "success");

    EXPECT_EQ(call("FeedAction.vipLotteryView", {{"type", "0"}})["info"].size(), 9);
    EXPECT_EQ(call("FeedAction.vipLottery", {{"type", "0"}})["info"]["item_list"].size(), 1);
    EXPECT_EQ(call("FeedAction.vipLottery", {{"type", "0"}})["msg"], "vip_no_draws");
    EXPECT_EQ(call("FeedAction.getSvipReward", {{"index", "1"}})["msg"], "msg_code_1");
}

TEST(Vip, aDaysFirstVisitBringsPoints)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    // Moves the clock on by whole days, signs in again and gives four numbers: first login of the
    // day, days in a row, points, and points for the next day.
    const auto visit = [&](int daysLater) {
        lord.call("TestAction.pass", {{"seconds", std::to_string(daysLater * 86400)}});
        lord.signIn();
        const Value info = lord.call("IndexAction.run")["info"];
        return std::array{info["isFirstLogin"].get<int>(), info["user_info"]["vip_login"].get<int>(),
                          info["user_info"]["vip_score"].get<int>(), info["user_info"]["vip_next_score"].get<int>()};
    };
    EXPECT_EQ(visit(0), (std::array{0, 1, 50, 55}));
    // The 55 announced by the visit before are added: 50 + 55 = 105. A second visit on the same
    // day changes nothing.
    EXPECT_EQ(visit(1), (std::array{1, 2, 105, 60}));
    EXPECT_EQ(visit(0), (std::array{0, 2, 105, 60}));
    // A day was left out, so the row starts again at 1 and brings the first day's 50: 105 + 50 =
    // 155.
    EXPECT_EQ(visit(2), (std::array{1, 1, 155, 55}));
    lord.call("TestAction.pass", {{"seconds", "86400"}});
    lord.call("UserAction.getMainCity"); // he has played on over midnight
    // The row goes from 1 to 3, and the points rise by 130, far more than the 55 announced for one
    // day. The day without a sign-in has thus been counted through the call above.
    EXPECT_EQ(visit(1), (std::array{1, 3, 285, 80})) << "that day counts, too";
}

class VipVisit : public testing::Test
{
protected:
    Visit visit{"lord60"};
    VipMgr& vips() { return visit.get<VipMgr>(); }
    Ledger& books() { return visit.game().books; }
};

TEST_F(VipVisit, hisPrivilegesEndWithHisTime)
{
    EXPECT_DOUBLE_EQ(vipProgress(visit.device().tables, 1, 125), 1.0 / 8);
    EXPECT_FALSE(checkVipEnabled(books()));
    vips().activateVip({"VIPA1"});
    visit.wait();
    EXPECT_TRUE(checkVipEnabled(books()));
    EXPECT_EQ(vipEffects(books()).free_time, 360);
    // No real end is negative, so -1 tells "nothing heard" from the 0 that is written when the
    // time runs out.
    std::int64_t heard = -1;
    vips().vip.until.bindWrites(visit.game(), [&](std::int64_t until) { heard = until; });
    visit.pass(86'400);
    EXPECT_EQ(heard, 0);
    EXPECT_EQ(vipEffects(books()).free_time, 300);
    // The static effects belong to the level and stay at 360, while the effects in force fall back
    // to 300 once the time has ended.
    EXPECT_EQ(getStaticEffects(books()).free_time, 360);
}

// The client works out by itself what his points have opened, and what a draw has left.
TEST_F(VipVisit, bothSidesAgreeOnGiftsAndDraws)
{
    // Keeps a copy of the client's record, fetches the server's and compares both as text. An
    // empty result means agreement, otherwise both texts appear in the failure.
    const auto differs = [&] {
        const Vip before = vips().vip;
        vips().requestVipGiftData();
        visit.wait();
        const auto text = [](const Vip& vip) { return writeRecord(vip).dump(); };
        return text(before) == text(vips().vip) ? "" : text(before) + text(vips().vip);
    };
    vips().addVipPoint({"VIPC4", 1});
    visit.wait();
    EXPECT_EQ(visit.game().user.actorInfo.user_info.vip_lv, 3);
    EXPECT_EQ(visit.game().user.actorInfo.user_info.vip_next_score, loginPoints(visit.device().tables, 3, 2));
    vips().requestVipGiftData();
    visit.wait();
    vips().getVipGift({3});
    vips().getVipLotteryItem({});
    visit.wait(4);
    // These two look at what the client worked out by itself, so they must come before differs(),
    // which fetches the server's record over it.
    EXPECT_EQ(vips().vip.gifts.get(3).state(), VipGiftState::GOT);
    EXPECT_EQ(vips().vip.lotteryNum.get(), 0);
    EXPECT_EQ(differs(), "");
    visit.checkBooks();
}

// Draws come and go with VIP time, and only the server counts them. A gift waits for some days, whatever the hour.
TEST_F(VipVisit, theDotsFollowDrawsAndGiftsToTheirEnd)
{
    const auto isLit = [&](const char* dot) { return visit.game().redDots.state(RedDot::REWARD_COM, dot).get(); };
    constexpr auto draws = "reward_com_vip_lottery", gifts = "reward_com_vip_gift";
    vips().activateVip({"VIPA1", 1});
    visit.wait(2);
    EXPECT_TRUE(isLit(draws));
    // Stops five seconds before the end, where the dot must still be lit. The ten seconds of
    // waiting then cross the border.
    visit.pass(double(vips().vip.until - books().now()) - 5);
    EXPECT_TRUE(isLit(draws));
    visit.wait(10);
    EXPECT_FALSE(isLit(draws));

    vips().addVipPoint({"VIPC4", 1});
    // No day passes inside the loop: it uses five items in a row, so that VIP time is stacked up
    // before the jump of days below.
    for (int day = 0; day < 5; ++day) {
        vips().activateVip({"VIPA1", 1});
        visit.wait();
    }
    vips().getVipGift({1}); // the only one that waits for ever
    visit.wait(2);
    // Finds the latest end of all gifts. One without an end counts as 0 and so can't win.
    std::int64_t last = 0;
    for (const auto& [level, gift] : vips().vip.gifts)
        last = std::max(last, gift.until.value_or(0));
    // Returns ten minutes before that end; the next line goes on by 600 - 5 = 595 seconds, and the
    // wait of ten crosses it.
    visit.comeBack(double(last - books().now()) - 600); // days later
    visit.pass(double(last - books().now()) - 5);
    EXPECT_TRUE(isLit(gifts));
    visit.wait(10);
    EXPECT_FALSE(isLit(gifts));
}

TEST_F(VipVisit, aGiftThatWaitsCanBeHadAlsoWhenNothingIsLeftOfItsTime)
{
    // Gift 1 is open with no seconds left, and gift 2 isn't open. Zero seconds must not be taken
    // for an end that has passed.
    visit.game().books.change([](Ledger& me) { takeOverGifts(me, {.list = {{1, {1, 0}}, {2, {0, 0}}}}); });
    EXPECT_TRUE(isWaiting(vips().vip.gifts.get(1), books().now()));
    EXPECT_FALSE(isWaiting(vips().vip.gifts.get(2), books().now()));
}

TEST_F(VipVisit, aLevelThatNoTableHasIsCelebratedAsFarAsTheTablesGo)
{
    const auto rise = [&](int level) {
        visit.game().books.change([=](Ledger& me) { me.mine<ActorInfo>().user_info.vip_lv = level; });
    };
    const int before = visit.game().user.actorInfo.user_info.vip_lv;
    visit.open("app.vip.view.VipEntryView");
    rise(500'000'000);
    // With the views closed, whatever is on top afterwards must have been opened by the rise in
    // level.
    visit.views().closeAll();
    visit.wait(0.2);
    EXPECT_TRUE(visit.views().top());
    rise(before);
}

// Only the server knows what a new level of the lord has opened.
TEST_F(VipVisit, theGiftsAreAskedForAnewWhenTheLordRises)
{
    // The gifts are emptied first, so only a new answer from the server can make the last check
    // true.
    vips().vip.gifts.updateTo({});
    visit.game().events.dispatchEvent({UserLordMgr::LORD_LVUP});
    visit.wait();
    EXPECT_TRUE(bolCanGetVipGiftReward(vips().vip, books().now()));
}

// Without VIP time there are no draws.
TEST_F(VipVisit, aRefusedDrawLetsHimGo)
{
    constexpr auto lottery = "app.vip.view.VipLotteryView";
    visit.open(lottery);
    visit.wait();
    visit.tap("go", 2.5);
    visit.tap("card_5");
    EXPECT_TRUE(visit.findText("vip_no_draws"));
    // After the refusal he taps once more and goes back. A view that still waited for its draw
    // would stay open here.
    visit.tap("card_1");
    visit.back();
    visit.wait();
    EXPECT_FALSE(visit.views().get(lottery));
}

TEST_F(VipVisit, whoHasBoughtHisFillIsLedToMoreVip)
{
    // Six use up what he may buy at present, so the route brings up the message that leads to the
    // VIP view.
    visit.get<UserItemMgr>().buyItems({"PW2", 6});
    visit.wait(3);
    visit.game().routes.accessRoute(7, {{"item", "PW2"}});
    visit.wait();
    EXPECT_TRUE(visit.findText("VIP_tips5")); // his level would allow more while VIP time runs
    visit.tap("btn_msgbox_confirm", 2);
    EXPECT_TRUE(visit.views().get("app.vip.view.VipEntryView"));
}

}
}
