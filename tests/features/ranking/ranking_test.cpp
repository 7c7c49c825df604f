/*
 * Checks the rankings both as a player taps through them and as the server answers when asked
 * directly. Where equal ranks are needed, a page made by hand is shown instead. The rule for names
 * is a plain function and needs no visit.
 */
#include "lord/model/lord_mgr.h"
#include "tour/visit.h"
#include "ui/lists/ranked_list.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(Rankings, GoOnPageByPageAndLeadToTheLordsInThem)
{
    Visit visit("lord60");
    visit.tap("reduceMore");
    visit.tap("ranking");
    auto& rows = visit.part<QEScrollList>("ranks/rows");
    EXPECT_EQ(rows.getCounts(), 20u);
    for (std::size_t pages = 2; pages <= 6; ++pages) {
        rows.toBottom();
        visit.drag({600, 180}, {600, 540}, 1);
        visit.wait();
        // Each page brings 20 rows and the fifth is the last, so the rounds find 40, 60, 80, 100
        // and then 100 again.
        EXPECT_EQ(rows.getCounts(), 20 * std::min<std::size_t>(pages, 5));
    }
    visit.tap("rows/1");
    EXPECT_TRUE(visit.views().get("app.checkLord.view.checkLordView"));
}

TEST(Rankings, AreOrderedByWhatTheySay)
{
    Visit visit("lord60");
    const char* counted[] = {"sword", "lv", "cityLv", "g_sword"};
    for (int type = 1; type <= 4; ++type) {
        const Value told = visit.ask("RankingAction.rankView", {{"type", type}, {"page", 1}})["info"];
        // Starts above any count so that the first row passes. Later rows may equal the one before
        // them but not exceed it.
        std::int64_t before = std::numeric_limits<std::int64_t>::max();
        for (const Value& ranked : told["rank_list"]) {
            EXPECT_LE(ranked[counted[type - 1]], before);
            before = ranked[counted[type - 1]];
        }
        EXPECT_GT(before, 0);
    }
    EXPECT_EQ(visit.ask("RankingAction.rankView", {{"type", 4}, {"page", 1}})["info"]["my_rank"], "0");
    for (const int page : {0, std::numeric_limits<int>::max()})
        EXPECT_EQ(visit.ask("RankingAction.rankView", {{"type", 1}, {"page", page}})["msg"], "msg_code_1") << page;
}

TEST(Rankings, WhoSharesAPlaceStandsBehindTheOther)
{
    Visit visit("lord60");
    visit.tap("reduceMore");
    visit.tap("ranking");
    RankedPage page;
    // Ann and Cyril share rank 1, so Cyril takes place 2 and pushes Bob to 3, while Dora keeps 5.
    // Place 4 stays without a row and is left out of the reading below.
    for (const auto& [rank, name] : {std::pair{1, "Ann"}, {2, "Bob"}, {1, "Cyril"}, {5, "Dora"}})
        page.add(rank, {.name = name, .cells = {{}}});
    visit.part<RankedList>("ranks").show(visit.game(), page);
    visit.wait();
    std::string names;
    for (const char* place : {"1", "2", "3", "5"})
        names += visit.part<QELabel>(fmt::format("rows/{}/name", place)).text() + " ";
    EXPECT_EQ(names, "Ann Cyril Bob Dora ");
}

TEST(Rankings, NameTheWorldOfAStranger)
{
    // What follows the underscore names the world, unless a third argument gives another. Without
    // an underscore the name stays bare.
    EXPECT_EQ(nameWithWorld("Ann", "7_12"), "Ann(S12)");
    EXPECT_EQ(nameWithWorld("Ann", "7_12", 3), "Ann(S3)");
    EXPECT_EQ(nameWithWorld("Ann", "7"), "Ann");
}

}

}
