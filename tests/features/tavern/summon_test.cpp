/*
 * Checks the tavern's four pools: their odds, their free turns and prices, what the server
 * refuses, and how the windows treat hurried taps and the back key. Some tests go through the
 * summon manager or ask the server directly; others tap in the opened building, because there the
 * timing of the taps is what matters. The purse serves as the measure in most of them: it shows
 * whether a summon was free, paid once or not made.
 */
#include "bag/rules/items.h"
#include "city/model/city_signs.h"
#include "hero/model/reveal.h"
#include "hero/rules/attributes.h"
#include "tavern/model/summon_mgr.h"
#include "tour/city_visit.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

using enum SummonType;

void summon(Visit& visit, SummonType type)
{
    visit.get<SummonMgr>().requestSummon({type});
    visit.wait();
}

TEST(Tavern, everyPoolAddsUpAndNamesWhatExists)
{
    Visit visit("patron");
    Tables& tables = visit.device().tables;
    for (const SummonType type : {ONE, TEN, ONE_TOP, TEN_TOP}) {
        double sum = 0;
        for (const PoolEntry& entry : poolOf(tables, type)) {
            const std::string& id = entry.item.begin()->first;
            // A hero needs a positive to_ss_num, anything else must exist among the item kinds.
            // Only the first item of an entry is looked at.
            EXPECT_TRUE(isHero(tables, id) ? entry.to_ss_num > 0 : !!tables.get<ItemKind>().find(id)) << id;
            sum += entry.odds;
        }
        // The odds are parts of a million. They are summed as doubles, so a deviation of up to 1
        // is let pass.
        EXPECT_NEAR(sum, 1'000'000, 1);
    }
}

TEST(Tavern, freeSummonsRestAndComeBack)
{
    Visit visit("patron");
    const SummonMgr& summons = visit.get<SummonMgr>();
    const User& user = visit.game().user;
    const auto gold = user.getItem("G"), diamonds = user.getItem("D");
    EXPECT_TRUE(visit.get<CitySigns>().freeSummon.get());
    // The first summon of each kind is free and leaves the purse as it was. The second round is
    // paid, with 50,000 gold and 60 diamonds, and lowers the remaining number by one in all, from
    // 15 to 14.
    summon(visit, ONE);
    summon(visit, ONE_TOP);
    EXPECT_EQ(user.getItem("G"), gold);
    EXPECT_EQ(user.getItem("D"), diamonds);
    EXPECT_EQ(summons.getCurSummonNum(), 15);
    EXPECT_FALSE(visit.get<CitySigns>().freeSummon.get());

    summon(visit, ONE);
    summon(visit, ONE_TOP);
    EXPECT_EQ(user.getItem("G"), gold - 50'000);
    EXPECT_EQ(user.getItem("D"), diamonds - 60);
    EXPECT_EQ(summons.getCurSummonNum(), 14);

    // After 302 seconds only the free turn for gold is back; the one for diamonds takes the
    // further day that passes below, which also refills the daily numbers.
    visit.pass(302);
    EXPECT_TRUE(summons.isFree(ONE));
    EXPECT_FALSE(summons.isFree(ONE_TOP));
    EXPECT_TRUE(visit.get<CitySigns>().freeSummon.get());
    visit.pass(86'400);
    visit.wait();
    EXPECT_TRUE(summons.isFree(ONE_TOP));
    EXPECT_EQ(summons.allowance.get()->goldFree, 5);
    EXPECT_EQ(summons.getCurSummonNum(), 15);
}

TEST(Tavern, theServerRefusesWhatIsNotAllowed)
{
    Visit visit("patron");
    for (const SummonType type : {TEN, TEN_TOP, TEN_TOP})
        summon(visit, type);
    EXPECT_STREQ(visit.get<SummonMgr>().obstacleTo(TEN), "pub_tips7");
    // These requests go past the manager, which would have stopped the first itself, to see that
    // the server refuses on its own account.
    for (const auto& [type, refusal] : {std::pair(2, "msg_code_224"), {4, "msg_code_2"}, {5, "msg_code_1"}})
        EXPECT_EQ(visit.ask("FeedAction.lottery", {{"type", type}})["msg"], refusal);
}

TEST(Tavern, tenForDiamondsBringAHeroAndAreKeptWhenTheWindowCloses)
{
    Visit visit("patron");
    Tables& tables = visit.device().tables;
    std::vector<Prize> prizes;
    SummonMgr& summons = visit.get<SummonMgr>();
    summons.requestSummon({TEN_TOP}, summons, [&](const Drawn& drawn) { prizes = drawn.prizes(); });
    visit.wait();
    ASSERT_EQ(prizes.size(), 10u);
    EXPECT_TRUE(
        std::ranges::any_of(prizes, [&](const Prize& prize) { return prize.hero || isHero(tables, prize.id); }));
    // At least, not exactly: the same prize can be drawn twice, and he may have owned some before.
    for (const Prize& prize : prizes)
        EXPECT_GE(visit.game().books.count(prize.id), prize.num) << prize.id;

    const auto diamonds = visit.game().user.getItem("D");
    tapBuilding(visit, "B15");
    visit.tap("top_ten");
    // The tap alone costs nothing, as the price is asked first. After the confirmation the window
    // is closed at once, and the summon must still be booked, for 490 diamonds.
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds);
    visit.tap("btn_msgbox_confirm");
    visit.views().closeAll();
    visit.wait(5);
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds - 490);
    visit.checkBooks();
}

TEST(Tavern, whoTapsOnToHurryTheCardsPaysForNoMore)
{
    Visit visit("patron");
    const auto gold = [&] { return visit.game().user.getItem("G"); };
    const auto awaitEnd = [&] { visit.waitFor("the end of the show", [&] { return visit.find("gold_again"); }); };
    tapBuilding(visit, "B15");
    visit.tap("gold_one"); // for nothing
    awaitEnd();
    visit.wait(1);
    // The place is remembered because the button vanishes during the show, while the taps go on at
    // the same spot.
    const Vec2 again = visit.part("gold_again").worldBounds().centre();
    auto expected = gold();
    // At each pace the first tap buys a summon and those after it only hurry the cards. The
    // tapping goes on for 0.8 seconds after the button is back, that is 3 taps at 0.3 seconds and
    // 2 at 0.45, and none of them may buy another. The pause of 0.6 seconds then ends the series,
    // so that the next tap counts again.
    for (const double apart : {0.3, 0.45}) {
        visit.tapAt(again, apart);
        for (int taps = 0; taps < 100 && !visit.find("gold_again"); ++taps)
            visit.tapAt(again, apart);
        for (double since = 0; since < 0.8; since += apart)
            visit.tapAt(again, apart);
        EXPECT_EQ(gold(), expected -= 50'000) << apart << " seconds apart";
        visit.wait(0.6);
    }
    visit.tapAt(again);
    EXPECT_EQ(gold(), expected -= 50'000) << "a calm tap counts";
    awaitEnd();
    visit.tapAt(again);
    EXPECT_EQ(gold(), expected -= 50'000) << "and so does one at the first sight, by who hasn't tapped on";
}

TEST(Tavern, theBackKeyLeadsOut)
{
    Visit visit("patron");
    tapBuilding(visit, "B15");
    ASSERT_NE(visit.find("gold_one"), nullptr);
    visit.back();
    EXPECT_EQ(visit.find("gold_one"), nullptr);

    playHeroAction(visit.game(), {.id = "H3"});
    // Long enough for the show to be under way. The first press of the back key only leads on to
    // the hero's name; it takes a second one to close the view.
    visit.wait(4);
    visit.back();
    EXPECT_NE(visit.find("scroll_name"), nullptr) << "as a tap does";
    visit.wait(2);
    visit.back();
    EXPECT_FALSE(visit.views().top());
}

TEST(Tavern, aNewHeroIsSharedWithAPictureAndTheStoresPage)
{
    Visit visit("patron");
    playHeroAction(visit.game(), {.id = "H3"});
    visit.wait(4);
    visit.tapAt({480, 320}, 2);
    visit.tap("share_facebook");
    // The desktop platform writes down what it was asked for, so the share can be checked without
    // any real one. The cast throws if the visit runs on another platform.
    const auto& asked = dynamic_cast<DesktopPlatform&>(*visit.device().platform).asked;
    const auto shared = std::ranges::find(asked, "share", &DesktopPlatform::Asked::what);
    ASSERT_NE(shared, asked.end());
    EXPECT_EQ(shared->with, Value({{"shareType", 1},
                                   {"word", tr("mobile_share_tips_1")},
                                   {"url", visit.device().config.PACKAGE_DOWNLOAD_URL}}));
}

}
}
