#include "lord/model/lord_mgr.h"
#include "tour/visit.h"
#include "welfare/model/activity_mgr.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(WelfarePlay, aRewardOpensByItselfWhenItsTimeOrLevelHasCome)
{
    Visit visit("lord19");
    ActivityMgr& realm = visit.get<ActivityMgr>();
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

}
}
