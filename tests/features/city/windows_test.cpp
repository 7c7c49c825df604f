/*
 * Drives the game's windows with taps, drags and waits in a Visit that starts from a given
 * account, and checks what is shown and what becomes of the city, the purse and the orders.
 * Several tests close the open windows first and then reach a building's window through its ring.
 * The managers taken from the visit set up a situation or tell the result, and waits let answers
 * and messages arrive before the next check.
 */
#include "city/model/city_mgr.h"
#include "city/rules/army.h"
#include "city/view/dialogs/effect_desc.h"
#include "city/view/dialogs/jobs.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "session/rules/socket_stp.h"
#include "tour/city_visit.h"
#include "tour/unsteady_line.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/slider_bar.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

std::string effectsAt(Visit& visit, std::string_view place)
{
    std::string all;
    // The bar closes each line, so a check with ends_with covers whole lines at the end, and an
    // empty text means no lines.
    for (const EffectLine& line : initEffectDesc(visit.get<CityMgr>().town(), slotAt(visit, place)))
        all += line.markup + "|";
    return all;
}

TEST(CityWindows, ABuildingTellsOfTheNextLevelThatBringsSomething)
{
    Visit visit("city_young");
    EXPECT_TRUE(effectsAt(visit, "B8").ends_with("At level 10:|Opens: Bowmen|")) << effectsAt(visit, "B8");
    EXPECT_NE(effectsAt(visit, "B3").find("3000/h <color=darkgreen>(+60/h)"), std::string::npos);
    EXPECT_EQ(effectsAt(visit, "B22"), "");
}

TEST(CityWindows, TheInstituteOpensOverAStudyThatOnlyItsServerKnows)
{
    Visit visit("city_young");
    visit.views().closeAll();
    const int slot = slotAt(visit, "B19");
    // Writes the study into the game's own books without an order to the server, so the window has
    // to cope with a TC99 that no request has started.
    visit.game().books.change([&](Ledger& me) {
        Building& institute = *me.mine<City>().building_list.find(slot);
        institute.tech_id = "TC99", institute.tech_lv = 2, institute.end_time = me.now() + 600;
    });
    visit.open("app.city.view.InstituteView");
    visit.tap("TC1");
    EXPECT_TRUE(visit.views().get("app.city.view.InstituteConditionView"));
    // Fetches the city again while both windows are open, so they also have to survive the study's
    // disappearance from under them.
    visit.get<CityMgr>().refresh();
    visit.wait();
}

TEST(CityWindows, ARequirementThatIsMetWhileTheWindowIsOpenLetsTheWorkBegin)
{
    Visit visit("city_young");
    visit.views().closeAll();
    CityMgr& city = visit.get<CityMgr>();
    tapRing(visit, "B20", "upgrade");
    visit.tap("start");
    // The first tap on start must not begin anything, as iron and stone are still short.
    EXPECT_TRUE(city.town().getTimeQueue().empty());
    visit.tap("needs/2/more"); // iron
    visit.tap("items/2/buy");
    visit.tap("ok", 2);
    EXPECT_FALSE(visit.find("needs/2/more"));
    visit.tap("needs/1/more"); // stone, of which he has sacks
    visit.tap("items/2/use");
    visit.tap("ok", 2);
    visit.tap("start");
    EXPECT_TRUE(city.town().constructionAt(slotAt(visit, "B20")));
    EXPECT_FALSE(visit.views().top());
}

TEST(CityWindows, NobodyIsAskedForDiamondsThatWouldNotHelp)
{
    Visit visit("city_young");
    visit.views().closeAll();
    const Town town = visit.get<CityMgr>().town();
    const auto plan = town.planUpgrade(slotAt(visit, "B1"));
    // Makes sure that the case is the right one: something stands in the way that diamonds can't
    // remove. Without it the check below would prove nothing.
    ASSERT_TRUE(plan && plan->firstUnmet(true)) << "the castle has to wait for something";
    tapRing(visit, "B1", "upgrade");
    const BaseView* window = visit.views().top();
    visit.tap("now", 0.3);
    EXPECT_EQ(visit.views().top(), window);
}

TEST(CityWindows, NoSoldiersAreUpgradedWhileBuildersAreAtTheTrainingGround)
{
    Visit visit("lord60");
    CityMgr& city = visit.get<CityMgr>();
    city.upgrade(slotAt(visit, "B23"), false, city);
    visit.open("app.city.view.BarracksUpgradeView", std::string("S6"));
    int orders = 0;
    // Looks at each request on its way out and counts the upgrade orders; the empty Mishap lets
    // them pass undisturbed.
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
        orders += request.url.ends_with("soldierLvUp");
        return UnsteadyLine::Mishap();
    };
    for (const char* button : {"now", "start"}) {
        visit.tap(button, 0.3);
        EXPECT_TRUE(visit.findText("city_busy")) << button;
        // Gives the message time to go, so that the second button isn't credited with the first
        // one's.
        visit.wait(5);
    }
    // The refusal comes from the game itself, before an order is sent.
    EXPECT_EQ(orders, 0);
}

// He has read what it costs to raise a building at once, and loses what it takes before he says yes.
TEST(CityWindows, AQuestionForDiamondsEndsWhenItsPriceRises)
{
    Visit visit("city_young");
    visit.views().closeAll();
    CityMgr& city = visit.get<CityMgr>();
    const std::int64_t diamonds = visit.game().books.count("D");
    tapRing(visit, "B20", "upgrade");
    visit.tap("now", 0.3);
    ASSERT_TRUE(visit.find("btn_msgbox_confirm"));
    const auto price = city.town().getNeedDiamond(city.town().planUpgrade(slotAt(visit, "B20")).value());
    city.upgrade(slotAt(visit, "B3"), false, city); // takes stone, which is short already
    visit.wait(0.5);
    // The question may close for other reasons, so the test first makes sure that the price has
    // really risen.
    ASSERT_GT(city.town().getNeedDiamond(city.town().planUpgrade(slotAt(visit, "B20")).value()), price);
    EXPECT_FALSE(visit.find("btn_msgbox_confirm"));
    EXPECT_TRUE(visit.findText("price_rose"));
    EXPECT_EQ(visit.game().books.count("D"), diamonds);
}

// An ally's help makes it cheaper, and its last minutes cost nothing.
TEST(CityWindows, AQuestionToFinishAJobFollowsIt)
{
    Visit visit("city_busy");
    CityMgr& city = visit.get<CityMgr>();
    const int wall = slotAt(visit, "B2");
    // Looks the job up again at each call, so price() follows the help that shortens it. A copy
    // taken once would keep the old end.
    const auto job = [&] { return city.town().constructionAt(wall).value(); };
    const auto price = [&] { return city.town().getNeedDiamond(job()); };
    const std::int64_t before = price();
    askToFinish(visit.game(), job());
    visit.wait(0.5);
    city.speedUp(job(), "SPDB1", 9, city);
    visit.wait(1);
    ASSERT_LT(price(), before);
    EXPECT_TRUE(visit.findText(tr("word_uI", price())));
    visit.back();

    const std::int64_t diamonds = visit.game().books.count("D");
    askToFinish(visit.game(), city.town().getTimeQueue().at(1));
    visit.wait(0.5);
    // This job is near its end, so asking to finish it does so at once, with no question and no
    // diamonds spent.
    EXPECT_EQ(city.town().getTimeQueue().size(), 1u);
    EXPECT_EQ(visit.game().books.count("D"), diamonds);
}

TEST(CityWindows, TheSecondCrewIsHiredForLongerWhenItWouldLeaveTooSoon)
{
    Visit visit("lord60");
    CityMgr& city = visit.get<CityMgr>();
    city.buySecondQueue();
    visit.pass(47 * 3600);
    city.upgrade(slotAt(visit, "B2"), false, city);
    tapRing(visit, "B7", "upgrade");
    visit.tap("start");
    // The second crew is still hired but would leave before the work is done, so start asks first
    // and begins nothing. After the yes it takes another tap on start.
    EXPECT_EQ(city.town().getTimeQueue().size(), 1u);
    visit.tap("btn_msgbox_confirm");
    visit.tap("start");
    EXPECT_EQ(city.town().getTimeQueue().size(), 2u);
    EXPECT_GT(city.town().getQueueFinishTime(), 48 * 3600);
}

TEST(CityWindows, TheSliderStopsAtTheTroopLimit)
{
    Visit visit("lord60");
    CityMgr& city = visit.get<CityMgr>();
    const int stables = slotAt(visit, "B9"), batch = city.town().effectOf("B9").max_output;
    // Fills the stables' type until exactly 30 places are left. The min keeps the last batch from
    // taking more, and the wait lets the batch count before the rest is read again.
    while (city.town().getLeftTrainNumById("S3") > 30) {
        city.train(stables, "S3", std::min(batch, city.town().getLeftTrainNumById("S3") - 30), true, city);
        visit.wait();
    }
    tapRing(visit, "B9", "train");
    auto& slider = visit.part<QESliderBar>("order/count");
    EXPECT_EQ(slider.getNum(), 30);
    EXPECT_FALSE(visit.findText("word_upperBound"));
    // One more than the limit: the slider has to fall back to 30 and say why, which it did not do
    // when it opened at 30 by itself.
    slider.setBarValue(31);
    visit.wait(0.3);
    EXPECT_EQ(slider.getNum(), 30);
    EXPECT_TRUE(visit.findText("word_upperBound"));
    visit.tap("btn_camp_train");
    EXPECT_EQ(city.workAt(stables).value().amount, 30);
}

TEST(CityWindows, TheHospitalHealsWhomThePlayerHasChosen)
{
    Visit visit("city_young");
    visit.views().closeAll();
    CityMgr& city = visit.get<CityMgr>();
    tapRing(visit, "B17", "treatment");
    const auto& all = visit.part<QECheckBoxGroup>("all");
    EXPECT_TRUE(all.isCheckedAt(0)) << "he can pay for everybody";
    visit.tap("wounded/0/fire");
    visit.tap("dismiss");
    EXPECT_FALSE(visit.find("wounded/2"));
    visit.part<QESliderBar>("wounded/0/slider").setBarValue(0);
    EXPECT_FALSE(all.isCheckedAt(0));
    // Read after the dismissal, because that removed a kind and moved the others up; row 0 is now
    // the kind whose slider was set to 0.
    const std::string first = woundedKinds(city.town()).front().id, last = woundedKinds(city.town()).back().id;
    visit.tap("start");
    visit.pass(static_cast<double>(city.workAt(slotAt(visit, "B17")).value().total));
    tapBubble(visit, "B17", "collect");
    // The kind set to 0 keeps its wounded, while the last one, whose slider was left alone, is
    // healed completely.
    EXPECT_GT(city.soldiers.get(first).wnum, 0);
    EXPECT_EQ(city.soldiers.get(last).wnum, 0);
}

TEST(CityWindows, AHeldHeroIsPouredIntoAgainAndAgainAndADraggedOneNever)
{
    Visit visit("lord60");
    const auto learned = [&] {
        std::int64_t sum = 0;
        for (const auto& [id, hero] : visit.get<HeroMgr>().heroes.had)
            sum += hero.exp;
        return sum;
    };
    int pours = 0;
    visit.game().events.addTaskListener(visit.game(), CityEvent::USE_ALTAR, [&](const TaskEvent&) { ++pours; });
    tapRing(visit, "B16", "practice");
    const std::string last = "heroes/" + std::to_string(visit.get<HeroMgr>().heroes.had.size() - 1);
    const Node& row = visit.part(last);
    visit.wait();
    const Vec2 middle = row.worldOf({100, 40});
    const std::int64_t before = learned();
    // A drag from a point to itself is a finger held still; in 1.8 seconds it pours three times.
    visit.drag(middle, middle, 1.8);
    EXPECT_EQ(pours, 3);
    EXPECT_GT(learned(), before);
    visit.drag(middle, middle + Vec2{0, -120}, 0.3);
    EXPECT_EQ(pours, 3);

    // The last drops, and then the finger strays.
    CityMgr& city = visit.get<CityMgr>();
    const auto& heroes = visit.get<HeroMgr>().heroes.had;
    const auto weakest = std::ranges::min_element(heroes, {}, [](const auto& each) { return each.second.lv; });
    // Leaves a single drop in the pool, so the hold that follows can pour once and then has
    // nothing more to give.
    city.pour(weakest->first, city.town().expPool().produce - 1, city, [](bool) {});
    visit.wait();
    visit.drag(middle, middle + Vec2{15, 0}, 1);
    // Three from the first hold, one from the order above and one for the last drop.
    ASSERT_EQ(pours, 5);
    visit.pass(3600);
    visit.tapAt(middle);
    // After an hour the pool has filled again, and a plain tap must pour: the finger that strayed
    // has not left the row blocked.
    EXPECT_EQ(pours, 6);
}

TEST(CityWindows, WhoTapsOnAfterUsingABoostSparesTheOneThatTakesItsPlace)
{
    Visit visit("city_busy");
    const auto running = [&] { return visit.get<CityMgr>().buffs.gain_list.size(); };
    tapRing(visit, "B1", "gains");
    const std::size_t before = running();
    const Vec2 use = visit.part("buffs/2/use").worldBounds().centre();
    // The used boost leaves its place and another moves under the same point. Six taps with pauses
    // of 0.1 to 0.45 seconds must therefore use one boost and not six.
    for (const double apart : {0.1, 0.1, 0.1, 0.3, 0.3, 0.45})
        visit.tapAt(use, apart);
    EXPECT_EQ(running(), before + 1);
    visit.wait(0.2);
    visit.tapAt(use);
    EXPECT_EQ(running(), before + 2) << "later it is meant";
}

TEST(CityWindows, ABoostThatStaysInItsPlaceIsUsedWithEachTapWhileHeHasSome)
{
    Visit visit("city_busy");
    tapRing(visit, "B1", "gains");
    const Vec2 use = visit.part("buffs/0/use").worldBounds().centre();
    const auto held = [&] { return visit.game().books.count("RESG2"); };
    visit.tapAt(use);
    ASSERT_GT(held(), 2);
    for (auto left = held(); left > 0; --left) {
        EXPECT_EQ(held(), left);
        visit.tapAt(use, 0.3);
    }
    EXPECT_EQ(held(), 0);
    const auto diamonds = visit.game().user.getItem("D");
    // Taps in the same rhythm as before, now that the last one is used up. They must not run on
    // into a purchase; after a longer pause the same tap does open the question.
    for (int taps = 0; taps < 3; ++taps)
        visit.tapAt(use, 0.3);
    EXPECT_FALSE(visit.find("btn_msgbox_confirm")) << "he hasn't seen yet that the next one costs diamonds";
    EXPECT_EQ(visit.game().user.getItem("D"), diamonds);
    visit.wait(0.3);
    visit.tapAt(use);
    EXPECT_TRUE(visit.find("btn_msgbox_confirm"));
}

TEST(CityWindows, PotionsAreBoughtUpToTheDaysLimit)
{
    Visit visit("lordTired");
    const StaminaMgr& stamina = visit.get<StaminaMgr>();
    visit.tap("addEnergy");
    for (int left = stamina.potionsLeft(); left > 0; --left)
        visit.tap("items/1/buy");
    ASSERT_EQ(stamina.potionsLeft(), 0);
    const std::int64_t diamonds = visit.game().books.count("D");
    visit.wait(5);
    ASSERT_FALSE(visit.find("btn_msgbox_confirm"));
    // Set in the game's copy, so that a full lord is not the reason for the refusal and the day's
    // limit is.
    visit.get<UserLordMgr>().lord.power = 0; // as after many battles
    visit.tap("items/1/buy");
    EXPECT_TRUE(visit.findText("VIP_tips5"));
    EXPECT_EQ(visit.game().books.count("D"), diamonds);
}

TEST(CityWindows, AttacksThatArePushedAreToldOneAfterTheOther)
{
    Visit visit("lord60");
    // The middle attack carries refresh and must not be told: after Ulf comes Ada, and after Ada
    // no window is left.
    const Value attacks = Value::parse(R"([{"offensive": {"name": "Ulf", "lv": 30}},
        {"offensive": {"name": "Nobody"}, "refresh": 1}, {"offensive": {"name": "Ada", "lv": 9}}])");
    visit.ask("TestAction.push", {{"stp", int(SOCKET_STP::ISL_ATTACKED)}, {"info", attacks.dump()}});
    visit.waitFor("the news", [&] { return visit.views().top() != nullptr; });
    visit.wait();
    for (const char* attacker : {"Ulf Lv.30", "Ada Lv.9"}) {
        ASSERT_TRUE(visit.findText(attacker)) << attacker;
        visit.tap("frame_close", 2);
    }
    EXPECT_FALSE(visit.views().top());
}

TEST(CityWindows, WhoHasAnsweredIsNotAskedToRateAgain)
{
    Visit visit("lord60");
    auto& phone = static_cast<DesktopPlatform&>(*visit.device().platform);
    phone.storePage = true;
    const auto askedAfter = [&](double seconds) {
        visit.comeBack(seconds);
        visit.wait();
        return visit.find("like") != nullptr;
    };
    EXPECT_TRUE(askedAfter(24 * 3600));
    // He was asked a moment ago, so coming back at once brings no question. He gave no answer
    // either, so a day later it comes again; after the stars it stays away.
    EXPECT_FALSE(askedAfter(0));
    ASSERT_TRUE(askedAfter(24 * 3600));
    visit.tap("like");
    visit.tap("star5");
    EXPECT_EQ(std::ranges::count(phone.asked, "goToGoogleMarket", &DesktopPlatform::Asked::what), 1);
    EXPECT_FALSE(askedAfter(24 * 3600));
}

}

}
