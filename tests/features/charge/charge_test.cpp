#include "charge/model/charge_mgr.h"
#include "seven_day/model/seven_day_mgr.h"
#include "tour/visit.h"
#include "vip/model/vip_mgr.h"

#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

constexpr auto smallest = "android_kingvorquill_payment_1";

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
    EXPECT_EQ(buyer.call("FeedAction.svipView")["info"]["diamond_charge"], 128); // without the free ones

    // A pack that was paid after its day is delivered, and the next day has one again.
    redeem(buyer, standInReceipt("android_kingvorquill_daily_101"));
    EXPECT_EQ(countOf(buyer, "special", "101"), 1);
    buyer.call("TestAction.pass", {{"seconds", "86400"}});
    EXPECT_EQ(countOf(buyer, "special", "101"), 0);

    Receipt forged = standInReceipt(smallest);
    forged.data.productId = "android_kingvorquill_payment_6";
    EXPECT_EQ(redeem(buyer, forged)["msg"], "charge_no_receipt");
    for (const char* rubbish : {"", "7", "[]", "{}", R"({"data":{"productId":"x"}})"})
        EXPECT_NE(buyer.call("MobileAction.androidExcPurchase", {{"purchaseJson", rubbish}})["msg"], "success");
}

class Shopper : public testing::Test
{
protected:
    Visit visit{"lord60"};
    DesktopPlatform& phone() { return dynamic_cast<DesktopPlatform&>(*visit.device().platform); }
    ChargeMgr& charge() { return visit.get<ChargeMgr>(); }
    std::int64_t diamonds() { return visit.game().user.getItem("D"); }
    long consumed() { return std::ranges::count(phone().asked, "consumePurchase", &DesktopPlatform::Asked::what); }
};

TEST_F(Shopper, whoWaitsForOneProductDoesntTakeAnotherForIt)
{
    const std::int64_t before = diamonds();
    std::string heard;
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

}
}
