/*
 * Checks the gifts for topping up, for logging in and for growth targets, and the packs on offer
 * for a limited time. Most tests claim or buy through the managers of a running game, then compare
 * what is held, which icons are shown and what the server says to a second claim. Time is moved by
 * hand to end a period or a sale. A few tests write into the game's books or change the server's
 * answers to bring about states that playing would not reach quickly.
 */
#include "charge/model/charge_mgr.h"
#include "core/days.h"
#include "gift/model/gift_mgr.h"
#include "hero/model/hero_mgr.h"
#include "offer/model/offer_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "vip/model/vip_mgr.h"
#include "welfare/model/activity_mgr.h"

#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct GiftTest : testing::Test {
    // Waits for the purchase to be answered and then confirms the message box it brings, so the
    // tests count only when both are done.
    void topUp(const char* product)
    {
        visit.get<ChargeMgr>().buyItem(product, 64);
        visit.wait();
        visit.tap("btn_msgbox_confirm", 8);
    }
    bool offers(const char* icon) { return visit.get<CommunicateUIMgr>().offers.contains(icon); }
    std::int64_t held(const std::string& id) { return visit.game().books.count(id); }

    Visit visit{"regular"};
    // Bound to a manager inside visit and so declared after it. A test that calls comeBack has to
    // fetch its managers again, since the game starts anew.
    GiftMgr& gifts = visit.get<GiftMgr>();
};

TEST_F(GiftTest, theFirstTopUpBringsItsGiftOnce)
{
    EXPECT_TRUE(offers("GIFT"));
    EXPECT_EQ(visit.ask("FeedAction.getFirstPayReward")["msg"], "claim_locked");
    topUp("android_kingvorquill_payment_1");
    const std::int64_t stones = held("H7S"), food = held("PW1");
    // Whether he has the hero already decides what the gift brings: a newcomer comes as one H7, a
    // second one as 20 H7S. Either way he ends with one H7 and ten more PW1.
    const bool wasHere = held("H7") > 0;
    gifts.requestGetFirstPayReward();
    visit.wait(20);
    EXPECT_EQ(held("PW1"), food + 10);
    EXPECT_EQ(held("H7"), 1);
    EXPECT_EQ(held("H7S"), stones + (wasHere ? 20 : 0));
    EXPECT_FALSE(offers("GIFT"));
    EXPECT_EQ(visit.ask("FeedAction.getFirstPayReward")["msg"], "claim_taken");
    visit.checkBooks();
}

TEST_F(GiftTest, tenDaysFillTheirShareOfTheBarAndEarnTheFirstHero)
{
    Books& me = visit.game().books;
    // Ten days of thirty would be a third, but the bar shows 0.357: its length does not grow
    // evenly with the days.
    EXPECT_NEAR(totalLoginRate(me, 10), 0.357, 0.001);
    EXPECT_EQ(totalLoginRate(me, 30), 1);
    EXPECT_TRUE(canGetTotalLogin(me, 1));
    EXPECT_FALSE(canGetTotalLogin(me, 3));
    // Asked of the server directly, so that it is the server that refuses and not just the game's
    // own check in canGetTotalLogin.
    EXPECT_EQ(visit.ask("FeedAction.getAccuLoginReward", {{"index", 3}})["msg"], "claim_locked");
    gifts.requestGetTotalLoginReward({1});
    visit.wait(15);
    EXPECT_EQ(held("H27"), 1);
    EXPECT_FALSE(canGetTotalLogin(me, 1));
    gifts.getNewLoginReward({7});
    visit.wait(8);
    // The two refusals differ: day 7 has just been claimed, day 14 has not been reached.
    EXPECT_EQ(visit.ask("FeedAction.getNoobReward", {{"index", 7}})["msg"], "claim_taken");
    EXPECT_EQ(visit.ask("FeedAction.getNoobReward", {{"index", 14}})["msg"], "claim_locked");
    visit.checkBooks();
}

TEST_F(GiftTest, theFirstDaysHaveATabUntilAllOfThemAreTaken)
{
    // A snapshot from before any change. Marking with locked hands over only the days that were
    // taken in it, which undoes an earlier marking with taken.
    const std::vector<ActivityStep> days = noviceSteps(visit.game().books);
    // Writes the whole map of claimed days into the books, as an answer of the server would, and
    // the icon has to follow by itself.
    const auto mark = [&](StepState state) {
        visit.game().books.change([&](Ledger& me) {
            std::map<int, int> taken;
            for (const ActivityStep& day : days)
                if (state == StepState::taken || day.state == StepState::taken)
                    taken[day.index] = Gifts::taken;
            me.mine<Gifts>().noobView.state.updateTo(std::move(taken));
        });
    };
    EXPECT_TRUE(offers("LOGINNOVICE"));
    mark(StepState::taken);
    EXPECT_FALSE(offers("LOGINNOVICE"));
    mark(StepState::locked); // as the server has it
    EXPECT_TRUE(offers("LOGINNOVICE"));
}

TEST_F(GiftTest, aWeeksTopUpsCountUntilTheNextWeekBegins)
{
    // Nothing waits before the purchase, so the step that waits after it was earned by the 325
    // counted below.
    EXPECT_FALSE(periodSteps(visit.game().books).front().waits());
    topUp("android_kingvorquill_payment_2");
    EXPECT_EQ(gifts.gifts.week_accumulated.total_buy, 325);
    ASSERT_TRUE(periodSteps(visit.game().books).front().waits());
    gifts.requestGetTotalPaymentReward({1});
    visit.wait(5);
    EXPECT_EQ(periodSteps(visit.game().books).front().state, StepState::taken);
    // Kept before the clock moves, because the new week brings another key.
    const int period = gifts.gifts.week_accumulated.activity_key;
    // The time left in this week and ten seconds more, which lands just inside the next one; the
    // wait after it lets the game hear of the new period.
    visit.pass(double(gifts.gifts.week_accumulated.ends) - visit.game().serverTime.now() + 10);
    visit.wait(3);
    EXPECT_NE(gifts.gifts.week_accumulated.activity_key, period);
    EXPECT_EQ(gifts.gifts.week_accumulated.total_buy, 0);
}

TEST_F(GiftTest, whatTheServerHasNoMoreOfHasNoIcon)
{
    // Puts login days and a remaining time into the books as if the server had sent them. follow
    // comes after last_time is set, so that it works from the new figure.
    const auto tell = [this](const std::map<int, int>& logins, std::int64_t secondsLeft) {
        visit.game().books.change([&](Ledger& me) {
            me.mine<Gifts>().login_days_fn.updateTo(logins);
            Gifts::Period& period = me.mine<Gifts>().week_accumulated;
            period.last_time = secondsLeft;
            period.follow(me.now());
        });
    };
    // No login days at all and a negative time mean that the server has neither of the two. A time
    // of 0 is different: further down the payment icon is still there with it.
    tell({}, -1);
    EXPECT_FALSE(offers("TOTALLOGIN"));
    EXPECT_FALSE(canGetTotalLogin(visit.game().books, 1));
    EXPECT_FALSE(offers("CUMULATIVE_PAYMENT"));
    tell({{1, Gifts::taken}}, 0);
    EXPECT_TRUE(offers("TOTALLOGIN")) << "who has one may still get the others, told or not";
    EXPECT_TRUE(offers("CUMULATIVE_PAYMENT"));
    tell({{1, 0}, {2, 0}, {3, 0}}, 600);
}

TEST(Targets, passByThemselvesUntilOneHasAReward)
{
    TestServer server;
    TestPlayer young(server, "day1");
    EXPECT_EQ(young.call("FeedAction.getTarget", {{"id", "7"}})["msg"], "claim_locked");
    EXPECT_EQ(young.call("FeedAction.getTarget", {{"id", "11"}})["msg"], "msg_code_1");

    Visit visit("lord60");
    GiftMgr& gifts = visit.get<GiftMgr>();
    visit.wait(3);
    const GrowthTarget* next = findTarget(visit.device().tables, gifts.target);
    ASSERT_TRUE(next);
    // A target with nothing to do, whose hero he has already, is passed over; the one he stops at
    // must have an action or a hero that is new to him.
    EXPECT_TRUE(next->action != GrowthTarget::Act::none || visit.game().books.count(next->hero) == 0);
    // The server keeps the last target that is done with, one behind the target the game shows.
    EXPECT_EQ(gifts.gifts.target_id, gifts.target - 1);
}

TEST(Targets, bringDiamondsAndHeroes)
{
    Visit visit("lord60");
    // With these heroes granted, the targets that would bring them have nothing left to give. He
    // comes back before anything is claimed, so that the game starts out with them.
    for (const char* hero : {"H21", "H16", "H12", "H1"})
        visit.ask("TestAction.grant", {{"items", Value{{hero, 1}}.dump()}});
    visit.comeBack();
    visit.wait(3);
    GiftMgr& now = visit.get<GiftMgr>();
    visit.get<ActivityMgr>().getReward({WelfareKind::growth, 10});
    visit.wait(8);
    ASSERT_EQ(now.target, 7);
    // Read after the growth reward has come in, so that the 100 more are from target 7 alone.
    const std::int64_t diamonds = visit.game().user.getItem("D");
    now.getTarget({7});
    visit.wait(8);
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds + 100);
    const std::int64_t boxes = visit.game().books.count("BOX5");
    now.getTarget({8});
    visit.wait(8);
    EXPECT_EQ(visit.game().books.count("H9"), 1);
    EXPECT_EQ(visit.game().books.count("BOX5"), boxes) << "it opens at once";
    EXPECT_EQ(now.target, 9);
}

TEST(Offers, areWorthWhatTheySay)
{
    Packs content;
    content.open(inSource("content"));
    Tables tables(content);
    // Both kinds of pack, for a lord without SVIP and for one of level 9, since the packs differ
    // with the level.
    for (const char* type : {flashPacks, randomBoxes})
        for (const int svip : {0, 9})
            for (const auto& [id, pack] : packsFor(tables, type, svip)) {
                // The sum of count and price over the contents, in diamonds. An item without a
                // price adds nothing, so the value a pack states must leave it out too.
                std::int64_t worth = 0;
                for (const auto& [item, count] : pack->item)
                    if (const ItemPrice* price = tables.get<ItemPrice>().find(item))
                        worth += price->diamonds(count);
                EXPECT_EQ(pack->item_diamond_value, worth) << id;
            }
}

TEST(Offers, runForTwoDaysAndEachPackIsToBeHadOnce)
{
    Visit visit("boxHunter");
    OfferMgr& offers = visit.get<OfferMgr>();
    const auto& icons = visit.get<CommunicateUIMgr>().offers;
    ASSERT_EQ(offers.boxes->packs.size(), 5u);
    EXPECT_TRUE(offers.flash->packs.empty());
    const int usual = offers.boxes->packs.front().first;
    // Written straight into the model, without a request: the list has to follow the level at
    // once. It is set back to 0 before buying, so that the pack bought is the usual one.
    visit.get<VipMgr>().vip.svip_lv = 5;
    EXPECT_NE(offers.boxes->packs.front().first, usual) << "each level has its own";
    visit.get<VipMgr>().vip.svip_lv = 0;
    EXPECT_EQ(offers.boxes->packs.front().first, usual);
    visit.get<ChargeMgr>().buyItem(offers.boxes->packs.front().second->Android_id, 100);
    visit.wait();
    visit.tap("btn_msgbox_confirm", 8);
    EXPECT_EQ(offers.boxes->packs.size(), 4u);
    EXPECT_TRUE(icons.contains("RANDOM_CHEST"));
    // Two days end the offer even though four packs are still unsold.
    visit.pass(2 * secondsADay);
    visit.wait(2);
    EXPECT_FALSE(icons.contains("RANDOM_CHEST"));

    // Two more days go by before he returns. The manager is fetched anew, as the old reference
    // belongs to the game that has ended.
    visit.comeBack(2 * secondsADay);
    EXPECT_EQ(visit.get<OfferMgr>().flash->packs.size(), 1u) << "the next one is a flash sale";
}

TEST(Offers, aBoughtFlashSaleIsOverThoughItsServerTellsOfItOnAndTheNextOneIsNot)
{
    Visit visit{Visit::Options{}};
    // Has to be in place before he enters, because it is the answer to entering that gets changed.
    // Other requests pass as they are.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap mishap;
        if (request.url.find(action::enter.name) != std::string::npos)
            mishap.retold = [](const std::string& answer) {
                Value told = Value::parse(answer);
                // Whatever he has bought, the answer tells of a flash sale with an hour to go.
                told["info"]["panic_buying"] = {{"last_time", 3600}};
                return told.dump();
            };
        return mishap;
    };
    visit.enter("bargainHunter");
    const OfferMgr& offers = visit.get<OfferMgr>();
    visit.get<ChargeMgr>().buyItem(offers.flash->packs.at(0).second->Android_id, 500);
    visit.wait();
    visit.tap("btn_msgbox_confirm", 8);
    EXPECT_TRUE(offers.flash->packs.empty());
    // Uses up the hour that was told. The same answer then stands for a new sale, and the purchase
    // of the old one must not hide it.
    visit.pass(3600);
    offers.refresh();
    visit.wait();
    EXPECT_EQ(offers.flash->packs.size(), 1u);
}

TEST(Offers, standWhereTheBuildHasThemSwitchedOn)
{
    Visit visit(Visit::Options{});
    // Set before he enters, so that the game never starts with them on. A target of 0 means that
    // he is led to none.
    visit.configure({{"OPEN_RANDOM_BOX", false}, {"OPEN_TARGET_GIFT", false}});
    visit.enter("boxHunter");
    EXPECT_FALSE(visit.get<CommunicateUIMgr>().offers.contains("RANDOM_CHEST"));
    EXPECT_EQ(visit.get<GiftMgr>().target, 0);
}

}

}
