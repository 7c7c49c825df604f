/*
 * Checks the coin shops at three levels. Visits tap the goods and compare the books before and
 * after, the shared rules are called directly to see that reading undoes writing, and the tables
 * are searched for goods that would pay for themselves. Where a button is gone or disabled, the
 * same order also goes straight to the server, which has to refuse it on its own.
 */
#include "arena/model/arena_mgr.h"
#include "bag/rules/items.h"
#include "core/days.h"
#include "tour/tower_steps.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct TowersShop : testing::Test {
    // Runs after visit is built, so each test begins with the shop open and its goods there.
    TowersShop()
    {
        visit.game().routes.goTo("dungeon_shop");
        awaitView(visit, ChallengeDungeonMgr::SHOP);
    }

    const Shelf& shelf() { return towers().shop.shelf.get(); }
    ChallengeDungeonMgr& towers() { return const_cast<ChallengeDungeonMgr&>(visit.get<ChallengeDungeonMgr>()); }
    std::int64_t held(const std::string& id) { return visit.game().books.count(id); }

    // This player owns 5000 DSC, the sum from which the tests count down.
    Visit visit{"coinCollector"};
};

TEST_F(TowersShop, SellsEachOfferOnceUntilTheNightBringsOthers)
{
    ASSERT_EQ(shelf().offers.size(), 10u);
    // A copy, because the shelf changes with the purchase and again at night. The names below
    // refer into it and stay valid.
    const ShopOffer first = shelf().offers.front();
    const auto& [item, num] = *first.goods.begin();
    const std::int64_t before = held(item);
    visit.tap("offers/" + first.id + "/buy");
    EXPECT_EQ(held(item), before + num);
    EXPECT_EQ(held("DSC"), 5000 - first.price.at("DSC"));
    visit.wait(4);
    EXPECT_FALSE(visit.find("offers/" + first.id + "/buy"));
    EXPECT_EQ(visit.ask("DnfAction.buyItem", {{"id", first.id}})["msg"], "shop_sold_out");

    // Lands five seconds after the server's next day has begun: the time still left until then,
    // plus 5.
    visit.pass(double(nextDayStart(visit.game().serverTime.now())) - visit.game().serverTime.now() + 5);
    visit.wait();
    EXPECT_EQ(shelf().offers.size(), 10u);
    for (const ShopOffer& offer : shelf().offers)
        EXPECT_EQ(offer.bought, 0);
    EXPECT_GT(shelf().renewal, visit.game().serverTime.now());
}

TEST_F(TowersShop, SellsNothingToWhoOnlyWavesAwayWhatHeHasBought)
{
    const auto buttonOf = [&](std::size_t offer) {
        return visit.part("offers/" + shelf().offers[offer].id + "/buy").worldBounds().centre();
    };
    // Noted before anything is bought, because the later taps go to this spot on the screen
    // whatever lies over it.
    const Vec2 other = buttonOf(1);
    visit.tapAt(buttonOf(0));
    const std::int64_t coins = held("DSC");
    ASSERT_EQ(coins, 5000 - shelf().offers[0].price.at("DSC"));
    // These two taps only clear away what the purchase has shown. If they reached the button
    // beneath, he would pay for goods he never chose; the next tap does buy.
    visit.tapAt(other, 0.2), visit.tapAt(other);
    EXPECT_EQ(held("DSC"), coins);
    visit.tapAt(other);
    EXPECT_EQ(held("DSC"), coins - shelf().offers[1].price.at("DSC"));
}

TEST_F(TowersShop, BringsOtherGoodsTenTimesADayForMoreAndMoreCoins)
{
    std::int64_t coins = 5000;
    // The price rises after the third and the sixth time. All ten come to 150 + 300 + 600 = 1050
    // coins, which leaves 3950.
    for (const int price : {50, 50, 50, 100, 100, 100, 150, 150, 150, 150}) {
        ASSERT_EQ(shelf().refresh->price, (Items{{"DSC", price}}));
        visit.tap("refresh");
        visit.tap("btn_msgbox_confirm");
        // The expected sum goes down within the check itself, which is sound because the macro
        // evaluates its arguments once.
        EXPECT_EQ(held("DSC"), coins -= price);
    }
    EXPECT_EQ(shelf().refresh->left, 0);
    EXPECT_FALSE(visit.part<QEButton>("refresh").getIsEnabled());
    EXPECT_EQ(visit.ask("DnfAction.resetShop")["msg"], "word_RFI");
    EXPECT_EQ(held("DSC"), coins);
}

// Its dearest goods are to be had once, and cost a fortune.
TEST(HallowedShop, asksHowManyAlsoWhereThereIsOnlyOne)
{
    Visit visit("champion");
    const auto coins = [&] { return visit.game().books.count("ASH"); };
    visit.game().routes.goTo("arena_shop");
    visit.wait(2);
    visit.tapTab("arena_tips37");
    // A copy, so that the offer found in it outlives the purchase that changes the shelf.
    const std::vector<ShopOffer> offers = visit.get<ArenaMgr>().hallowShop.shelf->offers;
    // Looks for goods with a single piece left, no further condition and a price he can pay, so
    // that nothing but the question stands between the tap and the purchase.
    const auto last = std::ranges::find_if(
        offers, [&](const ShopOffer& it) { return it.left() == 1 && !it.need && it.price.at("ASH") <= coins(); });
    ASSERT_NE(last, offers.end());
    const std::int64_t before = coins();
    visit.tap("offers/" + last->id + "/buy");
    // The first tap only asks how many, even for a single piece. Coins go with the ok.
    EXPECT_EQ(coins(), before);
    visit.tap("ok", 3);
    EXPECT_EQ(coins(), before - last->price.at("ASH"));
}

TEST(EachShop, knowsTheCoinsOfWhichOnlyItsFeatureTells)
{
    Visit visit(Visit::Options{.manner = Visit::Manner::strict});
    visit.enter("guildGifts");
    // Each coin has an amount of its own, so a count filed under the wrong coin would be noticed.
    const Items coins{{"ASC", 70}, {"ASH", 60}, {"KASC", 50}, {"EPG", 40}, {"DSC", 30}, {"UWC", 20}, {"ISC", 10}};
    visit.ask("TestAction.grant", {{"items", writeRecord(coins).dump()}});
    // The books learn these counts as the shops are opened, so all are visited before any count is
    // compared.
    for (const char* shop :
         {"specialShop", "cross_arena_shop", "expedition_shop", "dungeon_shop", "guild_war_shop", "26"}) {
        visit.game().routes.goTo(shop);
        visit.wait(2);
        visit.tidy();
    }
    for (const auto& [coin, num] : coins)
        EXPECT_EQ(visit.game().books.count(coin), num) << coin;
    EXPECT_EQ(visit.game().books.count("UPHN"), 100) << "a member is told at once";
}

TEST(ShopRules, OneSideReadsWhatTheOtherTellsInEveryFormThatShopsHave)
{
    Visit visit;
    Books& books = visit.game().books;
    // Four refreshes are used up, so the fifth is next and costs 100, as in the row of prices 50,
    // 50, 50, 100.
    const ShopDealings told{
        .stands = {{"1", "5", "7"}}, .bought = {{"5", 1}}, .renewal = books.now() + 600, .refreshes = 4};
    for (const ShopWire& wire : {ShopWire{.shop = "DUNGEONSTORE"},
                                 {.shop = "DUNGEONSTORE", .byItem = true},
                                 {.shop = "DUNGEONSTORE", .byItem = true, .page = 2}}) {
        SCOPED_TRACE(fmt::format("{} {}", wire.byItem, wire.page));
        // Starts with a purchase of 7 that the other side doesn't tell. Reading must replace it,
        // or 7 would show up among the sold goods.
        ShopDealings heard{.bought = {{"7", 1}}};
        readDealings(books, wire, writeDealings(books, wire, told), heard);
        EXPECT_NEAR(double(heard.renewal), double(told.renewal), 2);
        const Shelf shelf = shelfOf(books, wire, heard);
        EXPECT_EQ(shelf.refresh->price, (Items{{"DSC", 100}}));
        std::string sold;
        for (const ShopOffer& offer : shelf.offers)
            if (offer.left() == 0)
                sold += offer.id + " ";
        // Where a purchase is told by its item, all goods that sell this item count as bought.
        EXPECT_EQ(sold.substr(0, 2), "5 ");
        // Told by item, the shelf holds all 89 goods of the shop; otherwise just the three that
        // stand there.
        EXPECT_EQ(shelf.offers.size(), wire.byItem ? 89u : 3u);
        EXPECT_FALSE(sold.starts_with("1 ") || sold.find("7 ") == 2);
    }
}

TEST(ShopRules, AGoodCountsAsBoughtOnWhicheverPageItStands)
{
    Visit visit;
    Books& books = visit.game().books;
    const ShopWire wire{.shop = "DUNGEONSTORE", .byItem = true, .page = 2};
    const ShopOffer offer = shelfOf(books, wire, {}).offers.front();
    // The doubled braces come out as single ones. One form is a list with the item in its second
    // entry, the other an object with page 7 and the number as text. Both must be found although
    // the wire names page 2.
    for (const char* pages : {R"([{{}}, {{"{}": {{"buy_num": 1}}}}])", R"({{"7": {{"{}": {{"buy_num": "1"}}}}}})"}) {
        ShopDealings heard;
        readDealings(books, wire,
                     {{"item_list", Value::parse(fmt::format(fmt::runtime(pages), offer.goods.begin()->first))}},
                     heard);
        EXPECT_EQ(heard.bought[offer.id], 1) << pages;
    }
}

TEST(ShopTables, NoGoodBringsBackWhatItCosts)
{
    Visit visit;
    Books& books = visit.game().books;
    for (const auto& [key, shop] : books.table<ShopRow>()) {
        if (shop.goods.empty())
            continue;
        for (const auto& [id, good] : books.tables().get<ShopGood>(shop.goods)) {
            const ItemKind& kind = books.table<ItemKind>().at(good.item);
            // What one piece gives when it is resolved, or what its contents give if that is more.
            // If a piece gives 10 coins and the good holds 3, the price has to be at least 31.
            std::int64_t most = kind.resolve.contains(shop.coin) ? kind.resolve.at(shop.coin) : 0;
            for (const auto& [inside, num] : contentsOf(kind, 1))
                if (const ItemKind* part = books.table<ItemKind>().find(inside);
                    part && part->resolve.contains(shop.coin))
                    most = std::max(most, num * part->resolve.at(shop.coin));
            EXPECT_LT(most * good.num, good.price) << key << " " << id;
        }
    }
}

}

}
