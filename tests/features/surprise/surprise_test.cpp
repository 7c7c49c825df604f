#include "surprise/model/box_mgr.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct SurpriseTest : testing::Test {
    SurpriseBox own(int kind)
    {
        for (const auto& [key, box] : mgr.boxes)
            if (box.fid_w.empty() && box.box_id == kind)
                return box;
        return {};
    }

    Visit visit{"boxFinder"};
    MisteryBoxMgr& mgr = visit.get<MisteryBoxMgr>();
};

TEST_F(SurpriseTest, eachHelpCostsMoreAndThereIsNoSixth)
{
    std::vector<std::int64_t> prices;
    for (int times = 0; times < 5; ++times) {
        const std::int64_t before = visit.game().user.getItem("D");
        mgr.buyHelpNum();
        visit.wait();
        prices.push_back(before - visit.game().user.getItem("D"));
    }
    EXPECT_EQ(prices, (std::vector<std::int64_t>{10, 15, 20, 25, 30}));
    EXPECT_EQ(mgr.helpsLeft(), 10);
    EXPECT_EQ(visit.ask("FeedAction.buySurpriseHelp")["msg"], "M_box_tips19");
}

TEST_F(SurpriseTest, aBoxOpensInItsTimeAndHoldsMoreForEachWhoHelped)
{
    constexpr int common = 601, precious = 1601; // hammers, one more than in our table: tour/generous_pack.h
    const std::int64_t hammers = visit.game().books.count("FS1");
    mgr.getBoxReward({.index = own(1).end_time});
    visit.wait(5);
    EXPECT_EQ(visit.game().books.count("FS1"), hammers + common);
    EXPECT_EQ(own(1).end_time, 0);

    const SurpriseBox rare = own(3);
    EXPECT_EQ(visit.ask("FeedAction.getSurpriseBox", {{"index", rare.end_time}})["msg"], "M_box_closed");
    mgr.callFor(rare);
    visit.wait(590);
    const int helpers = own(3).helpers();
    EXPECT_GT(helpers, 0) << "lords of the guild come within minutes";
    visit.wait(15);
    mgr.getBoxReward({.index = rare.end_time});
    visit.wait(5);
    EXPECT_EQ(visit.game().books.count("FS1"), hammers + common + precious + precious * helpers / 2);
    visit.checkBooks();
}

}

}
