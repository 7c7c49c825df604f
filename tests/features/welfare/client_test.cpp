/*
 * Plays through the reward and offer screens with a test player and checks that they follow time,
 * level and the server's reply. Each test holds on to live objects of the visit, so a wait or a
 * tap is enough to bring them up to date.
 */
#include "lord/model/lord_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/windows/tabbed_window.h"
#include "welfare/model/activity_mgr.h"
#include "welfare/rules/top_ups.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(WelfarePlay, aRewardOpensByItselfWhenItsTimeOrLevelHasCome)
{
    Visit visit("lord19");
    ActivityMgr& realm = visit.get<ActivityMgr>();
    // Waits a moment before reading, so that the red dot has had time to follow the last change.
    const auto isLit = [&](const char* what) {
        visit.wait(0.1);
        return visit.game().redDots.state(RedDot::REWARD_ACTIVITIES, what).get();
    };
    realm.getReward({WelfareKind::day, 1});
    visit.wait();
    EXPECT_FALSE(isLit("activities_rwd_login_rwd"));
    EXPECT_FALSE(onlineSteps(realm.welfare).front().waits());
    visit.pass(90);
    EXPECT_TRUE(onlineSteps(realm.welfare).front().waits());
    EXPECT_TRUE(isLit("activities_rwd_login_rwd"));

    // The steps already reached are collected first, so that the dot is dark and only the level
    // gained below can light it.
    for (const int level : {10, 15}) {
        realm.getReward({WelfareKind::growth, level});
        visit.wait();
    }
    EXPECT_FALSE(isLit("activities_rwd_lord_lv_rwd"));
    std::vector<int> told;
    realm.grown.bind(realm, [&](int level) { told.push_back(level); });
    visit.get<UserLordMgr>().lvUp({"EXPL4", 1});
    visit.wait();
    EXPECT_EQ(told, std::vector{20});
    EXPECT_TRUE(isLit("activities_rwd_lord_lv_rwd"));
    visit.checkBooks();
}

TEST(WelfarePlay, aSecondTapOnATabChoosesNoneThatHasMovedUnderTheFinger)
{
    Visit visit("lord60");
    visit.game().routes.goTo("activity_gather", {{"tabIndex", "LODIN"}});
    visit.wait(2);
    auto& window = dynamic_cast<TabbedWindow&>(*visit.views().top());
    const Node& strip = visit.part("strip");
    // A point on the last visible tab, 70 pixels from the strip's right end.
    const Vec2 last = strip.worldOf({strip.size().width - 70, strip.size().height / 2});
    const View* before = window.page();
    visit.tapAt(last, 0.3);
    // The weak pointer turns empty when the page is destroyed, so it tells whether a later tap has
    // replaced the page. The second tap comes too soon and must leave it alone; the third may
    // replace it.
    const Weak<View> chosen(window.page());
    ASSERT_NE(chosen, before);
    visit.tapAt(last);
    EXPECT_TRUE(chosen);
    visit.tapAt(last);
    EXPECT_FALSE(chosen) << "now he has seen which one is there";
}

TEST(WelfarePlay, theTopUpRankingHasAPageOnlyWhereThereIsOne)
{
    Visit visit("vipPatron");
    const auto isThere = [&] { return visit.get<CommunicateUIMgr>().offers.contains("PAYMENT_RANKING"); };
    EXPECT_TRUE(isThere());
    // Takes the ranking block out of the reply to one request and lets the others pass unchanged.
    // The offer can vanish only after that reply has been fetched again, hence the return below.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap mishap;
        if (request.url.ends_with("IndexAction.run"))
            mishap.retold = [](const std::string& body) {
                Value reply = Value::parse(body);
                reply["info"].erase(TopUpRanking::block);
                return reply.dump();
            };
        return mishap;
    };
    visit.comeBack();
    EXPECT_FALSE(isThere());
}

}
}
