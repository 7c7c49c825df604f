#include "guide/model/weak_mgr.h"
#include "tour/guide_steps.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(WeakGuide, AChainComesBackUntilItsLastHintIsFollowedAndThenNeverAgain)
{
    Visit visit("lord19");
    comeBackWithHints(visit);
    const auto hint = [&] { return visit.get<MicroGuideMgr>().current(); };

    visit.tap("btn_menu_lord", 1.5);
    ASSERT_EQ(hint(), "MG2");
    visit.tapTab("word_attribute");
    EXPECT_FALSE(visit.find("guide_hint")) << "any touch ends it, and goes through";
    visit.tapTab("word_equipment");
    ASSERT_EQ(hint(), "MG2");
    visit.tap("btn_lord_equip");
    EXPECT_TRUE(visit.find("btn_lord_equip_wear"));
    EXPECT_EQ(visit.device().local.getData(MicroGuideMgr::LOCAL_CASH_KEY)["data"][visit.game().user.uid()],
              Value::array({"MG1", "MG2"}));

    visit.tap("btn_lord_equip_wear", 1.5);
    ASSERT_EQ(hint(), "MG17") << "something done for the first time";
    visit.tap("guide_dialog");

    visit.comeBack();
    EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId("MG2"));
    EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId("MG17"));
    EXPECT_TRUE(visit.get<MicroGuideMgr>().bolExistMgId("MG5"));
    EXPECT_EQ(visit.device().log.faults(), 0);
}

// A hint whose control isn't there when its window opens would end unseen, and one that points beside it would never
// count as followed.
TEST(WeakGuide, HintsLeadThroughTheirWindows)
{
    struct Road {
        const char *account, *route;
        std::vector<std::string> steps; // a hint that he follows, or a control that he taps by himself
    };
    const Road roads[] = {
        {"lord19", "challenge_dungeon", {"MG37", "MG38"}},
        {"firstRider", "mount", {"MG33", "MG34"}},
        {"apprentice", "hero", {"MG7", "MG9", "MG10", "btn_quickLvUp_confirm", "MG13", "frame_close", "MG15", "MG16"}},
    };
    Visit visit(Visit::Options{});
    for (const Road& road : roads) {
        visit.enter(road.account);
        comeBackWithHints(visit);
        visit.game().routes.goTo(road.route);
        visit.wait(2);
        for (const std::string& step : road.steps) {
            const WeakRow* hint = visit.device().tables.get<WeakRow>().find(step);
            const std::string control = hint ? hint->actionParam.front() : step;
            visit.waitFor(control, [&] { return visit.find(control) != nullptr; });
            ASSERT_EQ(visit.get<MicroGuideMgr>().current(), hint ? step : "") << step;
            visit.tap(control, 4);
        }
        EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId(road.steps.back()));
    }
}

TEST(WeakGuide, AYoungLordInHisCityIsOnlyCalledWhenHeIsIdleAndThenEachTime)
{
    Visit visit("story_castle");
    comeBackWithHints(visit);
    const auto hint = [&] { return visit.get<MicroGuideMgr>().current(); };
    EXPECT_FALSE(visit.get<MicroGuideMgr>().bolExistMgId("MG3"));
    for (int round = 0; round < 2; ++round) {
        visit.pass(280);
        visit.wait();
        EXPECT_EQ(hint(), "");
        visit.pass(40);
        visit.wait();
        EXPECT_EQ(hint(), "MG31");
        if (round == 0)
            visit.drag({400, 300}, {440, 300});
    }

    visit.game().user.enterCityScene();
    visit.wait();
    EXPECT_EQ(hint(), "") << "it goes with its scene";
}

}

}
