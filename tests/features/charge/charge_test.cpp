/*
 * Buys diamonds and packs and checks that a paid receipt brings its goods once, whoever presents
 * it and however late it turns up. The Purchases tests send receipts straight to a test server.
 * The Shopper tests drive a whole game: buyItem opens a box to confirm, the simulated phone pays
 * at once, late or without a word, and the game then redeems the receipt and has it consumed. What
 * was left unfinished is picked up after comeBack, the next start of the game.
 */
#include "charge/model/charge_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/widgets/button.h"
#include "vip/model/vip_mgr.h"

#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

constexpr auto smallest = "android_kingvorquill_payment_1";

// One receipt is redeemed three times, twice by its buyer and once by a second player. The repeats
// still answer success, but list no items and no money, so asking again does no harm and brings
// nothing.
TEST(Purchases, eachReceiptIsCreditedOnce)
{
    TestServer server;
    TestPlayer buyer(server, "lord60"), other(server, "lord60");
    const auto redeem = [](TestPlayer& player, const Receipt& receipt) {
        return player.call("MobileAction.androidExcPurchase", {{"purchaseJson", writeRecord(receipt).dump()}});
    };
    const auto countOf = [](TestPlayer& player, const char* kind, const char* id) {
        return player.call("ShopAction.buyDiamondView")["info"][kind][id]["count"];
    };

    const Receipt receipt = standInReceipt(smallest);
    const Value first = redeem(buyer, receipt)["info"];
    EXPECT_EQ(first["product_id"], smallest);
    EXPECT_EQ(first["item_list"]["D"], 128); // the first purchase counts double
    const Value diamonds = first["money"]["D"];
    for (TestPlayer* player : {&buyer, &other}) {
        const Value again = redeem(*player, receipt);
        EXPECT_EQ(again["msg"], "success");
        EXPECT_EQ(again["info"]["item_list"], Value::object());
        EXPECT_FALSE(again["info"].contains("money"));
    }
    EXPECT_EQ(redeem(buyer, standInReceipt(smallest))["info"]["money"]["D"], diamonds.get<int>() + 70);
    EXPECT_EQ(countOf(buyer, "normal", "1"), 2);
    EXPECT_EQ(countOf(other, "normal", "1"), 0);
    // The two purchases brought 128 + 70 = 198 diamonds, but 128 are counted here: 64 for each,
    // since the first was doubled from 64 and the second had 6 on top.
    EXPECT_EQ(buyer.call("FeedAction.svipView")["info"]["diamond_charge"], 128); // without the free ones

    // A pack that was paid after its day is delivered, and the next day has one again.
    redeem(buyer, standInReceipt("android_kingvorquill_daily_101"));
    EXPECT_EQ(countOf(buyer, "special", "101"), 1);
    buyer.call("TestAction.pass", {{"seconds", "86400"}});
    EXPECT_EQ(countOf(buyer, "special", "101"), 0);

    // The product is changed after the receipt was made, so the two no longer belong together. The
    // server must refuse it and credit neither product.
    Receipt forged = standInReceipt(smallest);
    forged.data.productId = "android_kingvorquill_payment_6";
    EXPECT_EQ(redeem(buyer, forged)["msg"], "charge_no_receipt");
    for (const char* rubbish : {"", "7", "[]", "{}", R"({"data":{"productId":"x"}})"})
        EXPECT_NE(buyer.call("MobileAction.androidExcPurchase", {{"purchaseJson", rubbish}})["msg"], "success");
}

// Three top-ups, one chest: the first comes before the member has joined, the second counts, and
// the pack brings none. One chest too many fails the size check below.
TEST(Purchases, aTopUpLeavesAChestForEveryMemberOfTheGuild)
{
    TestServer server;
    TestPlayer leader(server, "guildLeader"), member(server, "lord60");
    // Nobody accepts the member further down, so joining has to take effect at once. The next
    // top-up would otherwise still be one without a guild.
    leader.call("GroupAction.setWait", {{"wait", "0"}});
    const Value gid = leader.call("GroupAction.myGroup")["info"]["group"]["gid"];
    const auto topUp = [&](const char* product) {
        return member.call("MobileAction.androidExcPurchase",
                           {{"purchaseJson", writeRecord(standInReceipt(product)).dump()}})["info"]["item_list"];
    };
    topUp("android_kingvorquill_payment_1"); // without a guild it is for nobody
    member.call("GroupAction.join", {{"gid", gid.dump()}, {"s_id", "1"}});
    // The chest isn't among what the buyer gets at once. He fetches it from the guild's gifts, as
    // the leader does.
    EXPECT_FALSE(topUp("android_kingvorquill_payment_4").contains("UB4"));
    topUp("android_kingvorquill_daily_101"); // comes without one
    for (TestPlayer* lord : {&leader, &member}) {
        const Value gifts = lord->call("GroupAction.giftView")["info"]["data"];
        // An ASSERT, because begin() of an empty list must not be dereferenced on the next line.
        ASSERT_EQ(gifts.size(), 1);
        const Value& gift = *gifts.begin();
        EXPECT_EQ(gift["item"], "UB4");
        const Value opened = lord->call("GroupAction.getGiftOne", {{"type", "0"}, {"index", gift["index"].dump()}});
        EXPECT_EQ(opened["info"]["reward_list"]["SPD2"], 2);
    }
}

// Each test gets a fresh visit as lord60. The helpers look up their object at every call and keep
// no reference, so they can be used again after comeBack or restart has changed the game.
class Shopper : public testing::Test
{
protected:
    Visit visit{"lord60"};
    DesktopPlatform& phone() { return dynamic_cast<DesktopPlatform&>(*visit.device().platform); }
    ChargeMgr& charge() { return visit.get<ChargeMgr>(); }
    std::int64_t diamonds() { return visit.game().user.getItem("D"); }
    // Counts the requests made to the store, so a receipt that is handled twice shows up as one
    // too many even if the diamonds are right.
    long consumed() { return std::ranges::count(phone().asked, "consumePurchase", &DesktopPlatform::Asked::what); }
};

TEST_F(Shopper, whoWaitsForOneProductDoesntTakeAnotherForIt)
{
    const std::int64_t before = diamonds();
    std::string heard;
    // Both listeners live through a cancelled purchase and a paid one. The first must wake
    // neither, the second only the one for its own product.
    charge().onBought(visit.game(), smallest, [&] { heard += "smallest "; });
    charge().onBought(visit.game(), "android_kingvorquill_daily_101", [&] { heard += "pack "; });

    charge().buyItem(smallest, 128);
    visit.wait();
    visit.tapText("word_cancel");
    EXPECT_EQ(heard, "");
    charge().buyItem(smallest, 128);
    visit.wait();
    visit.tap("btn_msgbox_confirm");
    visit.wait(2);
    EXPECT_EQ(heard, "smallest ");
    EXPECT_EQ(diamonds(), before + 128);
    EXPECT_EQ(consumed(), 1);
    EXPECT_EQ(visit.game().user.actorInfo.first_pay_gift.get(), 0);
    EXPECT_GE(visit.get<VipMgr>().vip.until.get(), visit.game().books.now() + 43'000);
    visit.checkBooks();
}

// The store has taken his money, and the game has ended before it was told.
TEST_F(Shopper, whatWasPaidIsFoundAtTheNextStart)
{
    const std::int64_t before = diamonds();
    // The payment goes through but the game isn't told, so the balance stays as it was after the
    // box is confirmed. The next start credits the receipt, and the one after that must find
    // nothing left.
    phone().sells = DesktopPlatform::Sells::untold;
    charge().buyItem(smallest, 128);
    visit.wait();
    visit.tap("btn_msgbox_confirm");
    EXPECT_EQ(diamonds(), before);
    visit.comeBack();
    ASSERT_TRUE(visit.game().scenes.popup());
    EXPECT_EQ(visit.game().scenes.popup()->path(), "app.gainReward.view.GainRewardView");
    EXPECT_EQ(diamonds(), before + 128);
    EXPECT_EQ(consumed(), 1);
    visit.comeBack();
    visit.wait(2);
    EXPECT_EQ(diamonds(), before + 128);
}

// Whatever the store takes its time for: what is being paid for can't be bought again, and each payment brings its
// goods once.
TEST_F(Shopper, nothingIsBoughtTwiceWhileItIsUnderWay)
{
    struct Pack {
        int id, diamonds;
        double late;
    };
    visit.tap("purse_D", 1.5);
    for (const Pack& pack : {Pack{101, 100, 0}, {102, 100, 5}, {103, 500, 60}}) {
        const std::int64_t before = diamonds();
        const std::string button = fmt::format("special_{}/buy", pack.id);
        const auto isForSale = [&] { return visit.part<QEButton>(button).getIsEnabled(); };
        phone().sellsAfter = pack.late;
        // Packs 101, 102 and 103 are on pages 3, 4 and 5.
        visit.tap(fmt::format("page_{}", pack.id - 98)); // behind the month cards
        ASSERT_TRUE(isForSale());
        visit.tap(button);
        visit.tap("btn_msgbox_confirm", 0.1);
        EXPECT_FALSE(isForSale()) << pack.late;
        // The button is disabled by now, so this goes past it to the shop itself, which must open
        // no second box. The 100 doesn't decide what is credited: pack 103 brings 500.
        if (pack.late > 0)
            charge().buyItem(fmt::format("android_kingvorquill_daily_{}", pack.id), 100);
        visit.wait(pack.late + 6);
        EXPECT_FALSE(visit.find("btn_msgbox_confirm")) << pack.late;
        EXPECT_FALSE(isForSale()) << pack.late;
        EXPECT_EQ(diamonds(), before + pack.diamonds) << pack.late;
        visit.checkBooks();
    }
    EXPECT_EQ(consumed(), 3);
}

TEST_F(Shopper, aLateStoreIsHeardByTheGameThatIsThere)
{
    const std::int64_t before = diamonds();
    // The game is started anew while the store still takes its 60 seconds. After 10 of them
    // nothing has come, and a second attempt opens no box because the first payment is still open.
    // The late answer then reaches the new game, which credits it once.
    phone().sellsAfter = 60;
    charge().buyItem(smallest, 128);
    visit.wait();
    visit.tap("btn_msgbox_confirm");
    visit.comeBack();
    visit.wait(10);
    EXPECT_EQ(diamonds(), before);
    charge().buyItem(smallest, 128);
    visit.wait();
    EXPECT_FALSE(visit.find("btn_msgbox_confirm"));
    visit.wait(60);
    EXPECT_EQ(diamonds(), before + 128);
    EXPECT_EQ(consumed(), 1);
}

TEST_F(Shopper, whoPaysAmidAGapIsToldThatHisPurchaseIsKept)
{
    const std::int64_t before = diamonds();
    UnsteadyLine& line = UnsteadyLine::of(visit.device());
    charge().buyItem(smallest, 128);
    visit.wait();
    // Set when the box is already open, so that the payment itself succeeds and the requests after
    // it are lost.
    line.mishap = [](const HttpRequest&) { return UnsteadyLine::Mishap{.lost = true}; };
    visit.tap("btn_msgbox_confirm", 8);
    EXPECT_TRUE(visit.findText(tr("err_code_12") + "<br/>" + tr("purchase_kept")));
    line.mishap = {};
    visit.comeBack();
    EXPECT_EQ(diamonds(), before + 128);
}

// The server has given the goods, but nobody heard of it.
TEST_F(Shopper, whatCameWithoutAWordIsNamedOnce)
{
    const std::int64_t before = diamonds();
    UnsteadyLine& line = UnsteadyLine::of(visit.device());
    // The request reaches the server, which credits the diamonds; what gets spoilt is the answer
    // on its way back. Other requests pass unharmed, so the game can go on and start again.
    line.mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap garbled;
        if (request.url.ends_with("androidExcPurchase"))
            garbled.retold = [](const std::string&) { return std::string(); };
        return garbled;
    };
    charge().buyItem(smallest, 128);
    visit.wait();
    visit.tap("btn_msgbox_confirm", 3);
    line.mishap = {};
    visit.game().restart(); // all that is left to him
    visit.wait(0.1);
    visit.comeBack();
    EXPECT_TRUE(visit.findText(tr("charge_delivered", tr("item_name_D"))));
    EXPECT_EQ(diamonds(), before + 128);
    visit.comeBack();
    EXPECT_FALSE(visit.findText(tr("charge_delivered", tr("item_name_D"))));
}

// Two players share a store's account, and the second has a new phone.
TEST_F(Shopper, whatAnotherHasHadIsNoNewsToWhoFindsItsReceipt)
{
    // The same receipt serves both steps: it is redeemed for the first player, then left on the
    // phone as unconsumed. The player who enters next has it consumed, but gets no word of a
    // delivery, as the goods weren't his.
    const Receipt receipt = standInReceipt(smallest);
    visit.ask("MobileAction.androidExcPurchase", {{"purchaseJson", writeRecord(receipt).dump()}});
    visit.device().local.writeData("STORE_UNCONSUMED", Value::array({writeRecord(receipt).dump()}));
    visit.game().restart();
    visit.wait(0.1);
    visit.enter("lord60");
    visit.wait(2);
    EXPECT_EQ(consumed(), 1);
    EXPECT_FALSE(visit.findText(tr("charge_delivered", tr("item_name_D"))));
    EXPECT_EQ(visit.game().user.actorInfo.first_pay_gift.get(), std::nullopt) << "he has no gift to claim";
}

// Whether one can be bought again is for the card to say, not for a count.
TEST_F(Shopper, monthCardsStandBeforeThePacksAndAreSoldWhenTheyCanBeRenewed)
{
    constexpr auto card = "special_1001/buy";
    visit.tap("purse_D", 1.5);
    visit.tap(card);
    visit.tap("btn_msgbox_confirm", 6);
    EXPECT_FALSE(visit.part<QEButton>(card).getIsEnabled());
    visit.tap("page_2");
    // Buying one card leaves the other for sale. After 28 days the first can be bought again too,
    // although it has been bought before.
    EXPECT_TRUE(visit.part<QEButton>("special_1002/buy").getIsEnabled());
    visit.comeBack(28 * 86'400);
    visit.open(chargeMainView);
    EXPECT_TRUE(visit.part<QEButton>(card).getIsEnabled());
}

TEST_F(Shopper, severalReceiptsFoundAtTheStartAreCreditedOneAfterTheOther)
{
    const std::int64_t before = diamonds();
    phone().sells = DesktopPlatform::Sells::untold;
    // Three untold payments wait for the next start together. Each brings its own goods, 128 + 650
    // + 100 = 878 diamonds, although buyItem is given 128 for all three.
    for (const char* product : {smallest, "android_kingvorquill_payment_2", "android_kingvorquill_daily_101"}) {
        charge().buyItem(product, 128);
        visit.wait();
        visit.tap("btn_msgbox_confirm");
    }
    visit.comeBack();
    visit.wait(6);
    EXPECT_EQ(diamonds(), before + 128 + 650 + 100);
    EXPECT_EQ(consumed(), 3);
}
}
}
