/*
 * Checks the surprise boxes: buying helps, opening a box in its time, and how often one turns up.
 * The first tests work on the manager of a visiting player and measure costs and gains in the
 * books. The last sends sweeps straight to a test server and counts the boxes over many days.
 */
#include "serverlib/test_server.h"
#include "surprise/model/box_mgr.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

struct SurpriseTest : testing::Test {
    // Finds the player's own box of a kind, that is one with an empty fid_w. If there is none, an
    // empty box comes back, and its end_time of 0 shows that the box is gone.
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
        // The price is taken from the diamonds that went, so it is what was really charged.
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

    // Copied because its end_time is needed later, when it serves as the index that names the box
    // to the server.
    const SurpriseBox rare = own(3);
    EXPECT_EQ(visit.ask("FeedAction.getSurpriseBox", {{"index", rare.end_time}})["msg"], "M_box_closed");
    mgr.callFor(rare);
    // Stops shortly before the box opens, so that the helpers can be counted while it is still
    // there.
    visit.wait(590);
    const int helpers = own(3).helpers();
    EXPECT_GT(helpers, 0) << "lords of the guild come within minutes";
    visit.wait(15);
    mgr.getBoxReward({.index = rare.end_time});
    visit.wait(5);
    // Each helper adds half of the box: one brings 1601 / 2 = 800 more, two bring 1601.
    // Multiplying before dividing matters, as three bring 2401 and not 3 × 800.
    EXPECT_EQ(visit.game().books.count("FS1"), hammers + common + precious + precious * helpers / 2);
    visit.checkBooks();
}

}

// Each sweep is ten battles for 60 stamina. One in ten finds a box.
TEST(SurpriseServer, boxesTurnUpForStaminaAndNotForEachBattle)
{
    TestServer server;
    TestPlayer lord(server, "campaigner");
    int found = 0;
    constexpr int days = 40, sweepsADay = 5;
    for (int day = 0; day < days; ++day) {
        lord.call("TestAction.pass", {{"seconds", std::to_string(secondsADay)}});
        for (int sweep = 0; sweep < sweepsADay; ++sweep) {
            // Granted before each sweep, so that lack of stamina never stops one.
            lord.call("TestAction.grant", {{"items", R"({"P": 60, "BS1": 10})"}});
            const Value swept =
                lord.call("AttackAction.rushDungeon", {{"index", "BR1_1"}, {"type", "1"}, {"times", "10"}});
            ASSERT_EQ(swept["msg"], "success");
            found += swept["info"]["surpriseBox"].is_object();
        }
    }
    // 40 days of 5 sweeps are 200 chances of one in ten, so about 20 boxes, and anything from 5 to
    // 35 passes.
    EXPECT_NEAR(found, days * sweepsADay / 10, 15) << "a chance in each battle would bring over a hundred";
}

}
