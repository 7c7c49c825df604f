/*
 * Checks the store's four shops and their hours. Most tests open a tab, buy or refresh by tapping,
 * and compare the books and the shelf before and after; others ask a test server directly or go
 * through the price tables. Much depends on time: visit.pass moves to just before or after
 * midnight or a renewal, and UnsteadyLine delays single requests so that an order and new goods
 * cross each other. Offers are copied before such a moment, as the shelf replaces its own.
 */
#include "bag/rules/items.h"
#include "core/days.h"
#include "festival/rules/theme.h"
#include "seven_day/rules/seven_day.h"
#include "store/model/store_mgr.h"
#include "tour/tower_steps.h"
#include "tour/unsteady_line.h"

#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct StoreTest : testing::Test {
    // The tabs are the daily deals at 1, the hero goods at 2, the soul stones at 3 and the
    // merchant at 4. Returns once the view is there, so its parts can be tapped at once.
    void openAt(int tab)
    {
        visit.game().routes.goTo("Shop", {{"tab_index", tab}});
        awaitView(visit, storeView);
    }
    std::int64_t held(const std::string& id) { return visit.game().books.count(id); }
    void confirm() { visit.tap("btn_msgbox_confirm", 5); }
    // Reckoned from the server's clock at the moment of the call. It has to be asked anew after
    // each pass, since an older result would lead too far.
    double untilMidnight()
    {
        const double now = visit.game().serverTime.now();
        return double(nextDayStart(now)) - now;
    }

    // Declared before store, which is a reference taken from it.
    Visit visit{"shopper"};
    StoreMgr& store = visit.get<StoreMgr>();
};

TEST_F(StoreTest, aDealIsToBeHadOnceADayAtEachPrice)
{
    openAt(1);
    ASSERT_EQ(store.deals.shelf->offers.size(), 10u);
    // The last offer costs diamonds and clovers together, while number 4 costs diamonds alone.
    // Buying one must leave the other on sale.
    const ShopOffer cheap = store.deals.shelf->offers.back();
    const std::int64_t diamonds = held("D"), clovers = held("FS3");
    visit.tap("offers/" + cheap.id + "/buy");
    confirm();
    EXPECT_EQ(held("D"), diamonds - cheap.price.at("D"));
    EXPECT_EQ(held("FS3"), clovers - cheap.price.at("FS3"));
    EXPECT_EQ(store.deals.shelf->offers.back().left(), 0);
    EXPECT_EQ(store.deals.shelf->offers[4].left(), 1) << "for diamonds alone it still is";
    EXPECT_EQ(visit.ask("ShopAction.dailyDealBuy", cheap.order)["msg"], "shop_sold_out");

    // The spot is noted once, as the second tap of each pair must land there even if something has
    // come up in the meantime.
    const Vec2 refresh = visit.part("refresh").worldBounds().centre();
    for (int left = 6; left > 0; --left) {
        // Six pairs of taps use up six refreshes. If the second tap counted as well, the number
        // left would fall by two and this would stop the test.
        ASSERT_EQ(store.deals.shelf->refresh->left, left) << "a double tap brings other goods once";
        visit.tapAt(refresh, 0.35), visit.tapAt(refresh);
    }
    EXPECT_FALSE(visit.part<QEButton>("refresh").getIsEnabled());
    EXPECT_EQ(visit.ask("ShopAction.dailyDealRefresh")["msg"], "word_RFI");

    visit.pass(untilMidnight() + 5);
    visit.wait(2);
    EXPECT_EQ(store.deals.shelf->refresh->left, 6);
    for (const ShopOffer& offer : store.deals.shelf->offers)
        EXPECT_EQ(offer.left(), 1);
}

TEST_F(StoreTest, otherHeroGoodsCostCardsAndThenCoinsEachByItsOwnCount)
{
    openAt(2);
    const auto refresh = [this] {
        visit.tap("refresh");
        visit.tap("btn_msgbox_confirm");
    };
    const std::int64_t coins = held("SF");
    // The three cards are spent first, and no coins go while they last.
    for (int card = 0; card < 3; ++card)
        refresh();
    EXPECT_EQ(held("FCARD"), 0);
    EXPECT_EQ(held("SF"), coins);
    refresh(), refresh();
    EXPECT_EQ(held("SF"), coins - 100);
    // Two have been paid with 50 coins each. The price counts paid refreshes only, so the next
    // still costs 50, whereas the number left counts all five: 30 - 5 = 25.
    EXPECT_EQ(store.heroes.shelf->refresh->price, (Items{{"SF", 50}})) << "the third one for coins";
    EXPECT_EQ(store.heroes.shelf->refresh->left, 25);
    refresh();
    EXPECT_EQ(held("SF"), coins - 150);

    // Ten minutes before midnight the number must still be 24. It returns to 30 only when the day
    // turns, without the shop being opened again.
    visit.pass(untilMidnight() - 600);
    visit.wait(2);
    EXPECT_EQ(store.heroes.shelf->refresh->left, 24);
    visit.pass(untilMidnight() + 5);
    visit.wait(2);
    EXPECT_EQ(store.heroes.shelf->refresh->left, 30) << "a new day, also in the open shop";
}

TEST_F(StoreTest, soulStonesGetDearerWithEachSecondPurchase)
{
    openAt(3);
    ASSERT_EQ(store.soulStones.shelf->offers.size(), 3u);
    const std::string stone = store.soulStones.shelf->offers.front().goods.begin()->first;
    const std::int64_t before = held(stone), diamonds = held("D");
    std::vector<std::int64_t> prices;
    for (int times = 0; times < 3; ++times) {
        // Read anew in each round, before the purchase that may raise it. The first two cost 150
        // and the third 180, together 480 diamonds for 3 × 5 stones.
        prices.push_back(store.soulStones.shelf->offers.front().price.at("D"));
        visit.tap("slot_1/buy");
        confirm();
    }
    EXPECT_EQ(prices, (std::vector<std::int64_t>{150, 150, 180}));
    EXPECT_EQ(held("D"), diamonds - 480);
    EXPECT_EQ(held(stone), before + 15);
    EXPECT_EQ(store.soulStones.shelf->offers.front().left(), 97);
}

// He has agreed to one hero's stones, and at midnight those of another lie in their place.
TEST_F(StoreTest, aQuestionEndsWithItsOffer)
{
    // Ten seconds are enough to open the shop and raise the question, and midnight then comes
    // while it still stands.
    visit.pass(untilMidnight() - 10);
    openAt(3);
    const ShopOffer asked = store.soulStones.shelf->offers.front();
    const std::int64_t diamonds = held("D");
    visit.tap("slot_1/buy");
    const std::string name = "item_name_" + asked.goods.begin()->first;
    EXPECT_TRUE(visit.findText(tr("sale_question", tr(name) + "\u00a0×5", Markup{"<a img=D_28_28></a>\u00a0150"})));
    // Without this the later check, that the button is gone, would also pass if the question had
    // never come.
    ASSERT_TRUE(visit.find("btn_msgbox_confirm"));
    visit.waitFor("the new day's heroes", [&] { return !store.soulStones.shelf->has(asked); });
    visit.wait(0.5);
    EXPECT_FALSE(visit.find("btn_msgbox_confirm"));
    EXPECT_TRUE(visit.findText("sale_over"));
    EXPECT_EQ(held("D"), diamonds);
}

// He is asked whether others shall be brought, and they come by themselves: those mustn't be thrown away.
TEST_F(StoreTest, aQuestionForOtherGoodsEndsWhenTheyCome)
{
    openAt(4);
    // Free refreshes bring goods without asking. They are used up first, so that the next tap
    // raises the question about paying.
    while (store.mystery.shelf->refresh->price.empty())
        visit.tap("refresh");
    // Leaves five seconds until the goods change by themselves, with the question open by then.
    visit.pass(store.mystery.shelf->renewal - visit.game().serverTime.now() - 5);
    const std::int64_t diamonds = held("D");
    const std::string old = store.mystery.shelf->offers.front().id;
    visit.tap("refresh");
    ASSERT_TRUE(visit.find("btn_msgbox_confirm"));
    visit.waitFor("new goods", [&] { return store.mystery.shelf->offers.front().id != old; });
    visit.wait(0.5);
    EXPECT_FALSE(visit.find("btn_msgbox_confirm"));
    EXPECT_EQ(held("D"), diamonds);
}

TEST_F(StoreTest, nothingIsSoldWhileNewGoodsAreOnTheirWay)
{
    openAt(4);
    const std::string old = "offers/" + store.mystery.shelf->offers.front().id + "/buy";
    ASSERT_TRUE(visit.find(old));
    visit.tap("frame_close");
    visit.pass(9 * 3600);
    auto& line = UnsteadyLine::of(visit.device());
    line.mishap = [](const HttpRequest& request) {
        // Holds back the answers about the merchant's goods for 2.5 seconds and lets all others
        // through. It stays in force to the end of the test.
        return UnsteadyLine::Mishap{.late = request.url.ends_with("mysStore") ? 2.5 : 0.0};
    };
    openAt(4);
    // The old shelf is known to be out of date, so its goods can't be bought while the answer is
    // awaited.
    EXPECT_FALSE(visit.find(old));
    visit.wait(3);
    EXPECT_TRUE(visit.find("offers/" + store.mystery.shelf->offers.front().id + "/buy"));
    // The hour comes while the shop is open.
    visit.pass(store.mystery.shelf->renewal - visit.game().serverTime.now() - 0.5);
    const ShopOffer offered = store.mystery.shelf->offers.front();
    // Now it is half a second past the hour and the answer needs 2.5. The shelf still has the old
    // goods, but the tap must find nothing to buy.
    visit.wait(1);
    ASSERT_TRUE(store.mystery.shelf->has(offered)) << "until the answer is there";
    EXPECT_THROW(visit.tap("offers/" + offered.id + "/buy"), std::exception);
}

TEST_F(StoreTest, aRefreshThatArrivesAfterMidnightIsPaidAsTheNewDaysFirst)
{
    visit.get<StoreMgr>();
    openAt(2);
    for (int times = 0; times < 9; ++times) { // three for cards
        visit.tap("refresh");
        visit.tap("btn_msgbox_confirm");
    }
    // Nine refreshes are three for cards and six for coins, which brings the seventh paid one to
    // 100.
    ASSERT_EQ(store.heroes.shelf->refresh->price, (Items{{"SF", 100}}));
    visit.pass(untilMidnight() - 3);
    const std::int64_t coins = held("SF");
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        // The tap comes some three seconds before midnight and the request goes out 3.5 seconds
        // later, so the server counts it on the new day.
        return UnsteadyLine::Mishap{.leavesLate = request.url.ends_with("heroStoreRefresh") ? 3.5 : 0.0};
    };
    visit.tap("refresh");
    visit.tap("btn_msgbox_confirm", 6);
    // Paid at the first step of the new day, 50, and not at the 100 shown when he agreed. The
    // count starts over at 1.
    EXPECT_EQ(held("SF"), coins - 50);
    EXPECT_EQ(store.heroes.shelf->refresh->used, 1);
}

// An order names only a place, so the question for new goods must not overtake it.
TEST_F(StoreTest, aSlowOrderBringsWhatHeAgreedToThoughNewGoodsAreDue)
{
    openAt(4);
    // Three seconds remain until the goods change, while the order is held back for 4.5. Sent
    // after the hour, it must still bring the item that stood in that place when he agreed.
    visit.pass(store.mystery.shelf->renewal - visit.game().serverTime.now() - 3);
    const ShopOffer agreed = store.mystery.shelf->offers.front();
    const auto& [item, num] = *agreed.goods.begin();
    const std::int64_t before = held(item);
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.leavesLate = request.url.ends_with("buyMys") ? 4.5 : 0.0};
    };
    visit.tap("offers/" + agreed.id + "/buy");
    confirm();
    // Once the shelf has changed, the order must have been dealt with, so the item can be counted
    // at once.
    visit.waitFor("new goods", [&] { return !store.mystery.shelf->has(agreed); });
    EXPECT_EQ(held(item), before + num);
    visit.checkBooks();
}

TEST_F(StoreTest, theMerchantSellsWhatThePlayerSeesAlsoAfterHisHour)
{
    openAt(4);
    ASSERT_EQ(store.mystery.shelf->offers.size(), 10u);
    const ShopOffer last = store.mystery.shelf->offers.back();
    std::string heard;
    visit.game().events.addTaskListener(visit.game(), StoreMgr::BUY_MYS_ITEM,
                                        [&](const TaskEvent&) { heard += "bought "; });
    visit.tap("frame_close");
    visit.pass(9 * 3600);
    // Makes sure that the shelf is really out of date before something is bought from it.
    EXPECT_LT(store.mystery.shelf->renewal, visit.game().serverTime.now());
    const std::int64_t before = held(last.goods.begin()->first);
    store.mystery.buy(last, 1);
    visit.wait(5);
    EXPECT_EQ(held(last.goods.begin()->first), before + last.goods.begin()->second);
    EXPECT_EQ(heard, "bought ");
    // Places count from 0, so the last of ten offers is 9. A second order for it is refused.
    EXPECT_EQ(visit.ask("FeedAction.buyMys", {{"index", 9}})["msg"], "shop_sold_out");
}

TEST(Store, opensShopByShop)
{
    TestServer server;
    // A player on his first day finds only the daily deals open; the other shops refuse him but
    // serve the lord.
    TestPlayer young(server, "day1"), lord(server, "lord60");
    EXPECT_EQ(young.call("ShopAction.dailyDealView")["msg"], "success");
    for (const char* closed : {"ShopAction.heroStoreView", "ShopAction.soulStoneView", "FeedAction.mysStore"}) {
        EXPECT_EQ(young.call(closed)["msg"], "shop_locked") << closed;
        EXPECT_EQ(lord.call(closed)["msg"], "success") << closed;
    }
}

TEST(Store, keepsTheSoulStonesForTheRealmsFifthDay)
{
    TestServer server;
    TestPlayer lord(server, "lord19");
    const auto look = [&] { return lord.call("ShopAction.soulStoneView")["msg"]; };
    const auto pass = [&](std::int64_t seconds) {
        lord.call("TestAction.pass", {{"seconds", std::to_string(seconds)}});
    };
    // The realm's age in seconds. The test needs it to stop at an exact point, however old the
    // prepared realm is.
    const std::int64_t age =
        lord.call("IndexAction.run")["time"].get<std::int64_t>() - lord.info["s_start_time"].get<std::int64_t>();
    // Stops five seconds short of four full days, where the shop is still locked. Six more seconds
    // lead one second into the fifth day.
    pass(4 * secondsADay - age - 5);
    EXPECT_EQ(look(), "shop_locked");
    pass(6);
    EXPECT_EQ(look(), "success");
}

// What is told to be cheap costs less than the same things do anywhere, and the price struck through is theirs.
TEST(StoreTables, noSaleCostsMoreThanUsual)
{
    Visit visit;
    Books& me = visit.game().books;
    // Adds up what the goods cost singly. If one of them has no usual price in diamonds, there is
    // nothing to compare with and the whole bundle is passed over.
    const auto check = [&](const std::string& where, const Items& goods, std::int64_t diamonds) {
        std::int64_t usual = 0;
        for (const auto& [id, num] : goods) {
            const ItemPrice* price = me.table<ItemPrice>().find(id);
            if (!price || price->D_purchase <= 0)
                return;
            usual += price->diamonds(num);
        }
        EXPECT_LE(diamonds, usual) << where;
    };
    // Both prices are held against the usual one, so even the higher, struck-through figure may
    // not exceed it.
    for (const auto& [id, sale] : me.table<SevenDaySale>())
        for (const int price : {sale.cousume_diamond, sale.oringin_price})
            check("seven days " + id, sale.item, price);
    for (const auto& [id, theme] : me.table<Theme>())
        for (const MountBox& box : theme.mount_box_price)
            for (const int price : {box.price, box.original_price})
                check("festival " + id, box.item_receive, price);
    for (const auto& [id, deal] : me.table<DailyDeal>())
        for (const Items& price : deal.type_price)
            check("deal " + id, {{deal.item, deal.num}}, price.at("D"));
    // Only goods marked as discounted promise to be cheap, so the others may cost more.
    for (const auto& [id, good] : me.tables().get<MysteryGoods::Good>("f_store_item"))
        if (good.discount == 1)
            check("mystery " + id, {{good.item, good.num}}, good.price);
    for (const char* deal : {"FS4", "MTIT2_501", "MTIT2_507"})
        EXPECT_EQ(me.table<ItemPrice>().at(deal).D_num_limit, 0) << deal << " is sold by the daily deals only";
}

}

}
