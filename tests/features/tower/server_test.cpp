/*
 * Checks the tower at two levels: its tables and rules by direct calls, and its server through a
 * player who sends it actions by name. A battle is one exchange in three steps: begin() asks for
 * the start data, playOut() fights it out on this side, and end() sends the statistics back.
 * begin() succeeds only after a view that names a tower has opened a run there. Each server test
 * is one story, so its calls build on those before them and can't be reordered.
 */
#include "bag/rules/items.h"
#include "core/days.h"
#include "core/table_files.h"
#include "serverlib/test_server.h"
#include "sim/battle.h"
#include "tower/rules/climb.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

Tables& shipped()
{
    // The packs have to be open before the tables are built from them, and the comma expression
    // does both in that order. The inner parentheses keep its comma from separating two
    // constructor arguments.
    static Packs packs;
    static Tables tables((packs.open(inSource("content")), packs));
    return tables;
}

sim::BattleStatistics playOut(const Value& start, bool withSkills)
{
    static const sim::BattleTables tables(tablesIn(inSource("content") / "tables"));
    sim::Battle battle(tables, sim::readStartData(start));
    // The step itself is in the loop's header, so autoBattle() acts before each mainLoop(), the
    // first one included.
    for (; !battle.state().over; battle.mainLoop())
        if (withSkills)
            battle.autoBattle();
    return battle.state().statistics;
}

struct Climbing : TestPlayer {
    using TestPlayer::TestPlayer;

    std::string says(const std::string& action, Params params = {})
    {
        return call("DnfAction." + action, params)["msg"];
    }
    Value asks(const std::string& action, Params params = {}) { return call("DnfAction." + action, params)["info"]; }
    // With d_view the answer holds the list even while a run is open, when a plain view tells of
    // the run instead.
    Value tower(const char* id) { return asks("view", {{"d_view", "1"}})["dnf_list"][id]; }
    void nextDay() { call("TestAction.pass", {{"seconds", std::to_string(secondsADay)}}); }

    Value begin(int difficulty)
    {
        return call("AttackAction.attackPreInfo", {{"pk_type", "2"}, {"dc_lv", std::to_string(difficulty)}});
    }
    // Needs a begin() that succeeded, because at() throws when the reply has no info. The reply
    // may be older than the state of the run; that is how a test below hands in a battle that came
    // too late.
    Value end(const Value& begun, int difficulty)
    {
        return call("AttackAction.attack",
                    {{"pk_type", "2"},
                     {"dc_lv", std::to_string(difficulty)},
                     {"attack_json", sim::writeExact(sim::writeStatistics(playOut(begun.at("info"), true)))}});
    }
    Value fight(int difficulty) { return end(begin(difficulty), difficulty)["info"]; }
};

TEST(TowerTables, EveryFloorHasSixTeamsAsksMoreThanTheOneBelowAndPaysKnownItems)
{
    // An empty prize would pass the loop without a single check, hence the test for emptiness
    // first.
    const auto expectKnown = [](const Items& items, const std::string& where) {
        EXPECT_FALSE(items.empty()) << where;
        for (const auto& [id, count] : items)
            EXPECT_TRUE(shipped().get<ItemKind>().find(id) && count > 0) << where << " pays " << id;
    };
    for (int number = 1; number <= 12; ++number) {
        const std::string tower = fmt::format("DG{}", number);
        ASSERT_EQ(getMaxLvByType(shipped(), tower), 30);
        expectKnown(towerPrize(shipped(), tower), tower);
        std::int64_t below = 0;
        for (int lv = 1; lv <= 30; ++lv) {
            const TowerFloor easy = *getLvInfo(shipped(), tower, lv, 1), hard = *getLvInfo(shipped(), tower, lv, 3);
            // exchange() returns the power of the floor below and keeps this floor's for the next
            // round. Floor 1 is compared with 0, so its power must be positive.
            EXPECT_GT(easy.power, std::exchange(below, easy.power));
            EXPECT_GT(hard.power, easy.power);
            EXPECT_EQ(enemyFormationOf(shipped(), hostOf(shipped(), hard), 0).teams.size(), 6u) << tower << " " << lv;
            if (lv % floorsABox == 0)
                expectKnown(towerPrize(shipped(), floorKey(tower, lv)), floorKey(tower, lv));
        }
    }
    EXPECT_EQ(getLvInfo(shipped(), "DG1", 6, 3)->reward, (Items{{"DSC", 9}, {"G", 1400}}));
    // One step past each limit there is nothing: floor 31 of 30, difficulty 4 of 3, tower 13 of
    // 12.
    EXPECT_FALSE(getLvInfo(shipped(), "DG1", 31, 1) || getLvInfo(shipped(), "DG1", 1, 4) ||
                 getLvInfo(shipped(), "DG13", 1, 1));
}

TEST(TowerRules, TheListShowsAFewTowersBeyondTheOpenOnes)
{
    // Each pair is the number of open towers and the cards expected. The cards grow by threes: 2
    // open towers still show 6, the third brings 9, and with 12 open there are no more than 12 to
    // show.
    for (const auto& [open, cards] : {std::pair{0, 6u}, {2, 6u}, {3, 9u}, {7, 12u}, {12, 12u}}) {
        TowerList list;
        for (int number = 1; number <= 12; ++number)
            list.dnf_list[fmt::format("DG{}", number)].open = number <= open;
        EXPECT_EQ(list.inSight().size(), cards) << open;
    }
}

TEST(TowerRules, ASweepHasARowForEachFloorAndOneForEachBoxThatTheAnswerKnowsOf)
{
    const TowerRun run{.type = "DG12", .lv = 3, .max_lv = 7};
    // Floor 3 is done and the answer says 12, so floors 4 to 12 give nine rows, and the boxes
    // after 5 and 10 make it eleven. The answer's floor counts here, not the 7 in max_lv.
    const auto rows = sweptFloors(shipped(), run, {12, {{{"DG12_5", {{"FS1", 2}}}}}});
    ASSERT_EQ(rows.size(), 11u);
    EXPECT_EQ(rows[0].item, getLvInfo(shipped(), "DG12", 4, 3)->reward);
    // Rows 0 and 1 are floors 4 and 5, so row 2 is the box of floor 5. Row 8 is the box of floor
    // 10, which has a row although the answer names no items for it.
    EXPECT_TRUE(rows[2].isBox && rows[2].item == (Items{{"FS1", 2}}));
    EXPECT_TRUE(rows[8].isBox && rows[8].item.empty());
    // Without an answer the sweep goes to max_lv: floors 4 to 7, and no row for the box at 5.
    EXPECT_EQ(sweptFloors(shipped(), run, {}).size(), 4u);
}

TEST(TowerServer, TheTopOpensTheNextTowerAndTheChestAndEndsTheRunForTheDay)
{
    TestServer server;
    Climbing lord(server, "lord60");
    EXPECT_EQ(Climbing(server).says("view", {{"type", "DG1"}}), "dungeons_locked");
    EXPECT_EQ(lord.says("view", {{"type", "DG2"}}), "dungeons_locked");
    EXPECT_EQ(lord.says("getReward", {{"type", "DG1"}}), "claim_locked");
    EXPECT_EQ(lord.begin(1)["msg"], "dungeons_no_run");
    lord.says("view", {{"type", "DG1"}});
    // A sweep is refused in this first run, before any floor has been won.
    EXPECT_EQ(lord.says("rushDnf", {{"type", "DG1"}}), "dungeons_tips47");
    EXPECT_EQ(lord.begin(4)["msg"], badRequest);
    // Floor 1 is won at difficulty 3 and the other 29 at difficulty 1, which makes the 32 stars
    // expected below.
    for (int floor = 1; floor <= 30; ++floor) {
        const Value result = lord.fight(floor == 1 ? 3 : 1);
        ASSERT_EQ(result["win"], 1) << floor;
        EXPECT_EQ(result["item_list"].contains("FS1"), floor % 5 == 0);
    }
    EXPECT_TRUE(lord.asks("view").contains("dnf_list"));
    EXPECT_EQ(lord.tower("DG1"), (Value{{"open", 1}, {"attack", 1}, {"reward", 1}, {"lv", 30}, {"star", 32}}));
    EXPECT_EQ(lord.tower("DG2")["open"], 1);
    EXPECT_EQ(lord.says("getReward", {{"type", "DG1"}}), "success");
    EXPECT_EQ(lord.says("getReward", {{"type", "DG1"}}), "claim_taken");
    EXPECT_EQ(lord.says("view", {{"type", "DG1"}}), "dungeons_tips50");

    // A worse battle the next day takes no star away.
    lord.nextDay();
    EXPECT_EQ(lord.says("view", {{"type", "DG1"}}), "success");
    lord.fight(1);
    // The new run counts its own single star, while the list keeps the best result of the tower.
    EXPECT_EQ(lord.asks("view")["star_num"], 1);
    EXPECT_EQ(lord.tower("DG1")["star"], 32);
}

TEST(TowerServer, OneRunAtATimeAResetCostsDiamondsAndNoBattleCountsForAnotherFloor)
{
    TestServer server;
    Climbing lord(server, "climber");
    // The grant is a way to read the balance: its reply shows the diamonds he has afterwards,
    // which the next line compares with.
    const std::int64_t diamonds = lord.call("TestAction.grant", {{"items", R"({"D":1})"}})["info"]["money"]["D"];
    EXPECT_EQ(lord.asks("view", {{"type", "DG6"}})["money"]["D"], diamonds - 50);
    EXPECT_EQ(lord.says("view", {{"type", "DG8"}}), "dungeons_one_run");
    lord.says("exitDnf");
    EXPECT_EQ(lord.says("view", {{"type", "DG6"}}), "dungeons_tips50");

    lord.says("view", {{"type", "DG8"}});
    // This battle has to begin before the sweep. The sweep moves the run on, and the statistics
    // sent afterwards belong to a floor that he has already left.
    const Value begun = lord.begin(1);
    EXPECT_EQ(lord.asks("rushDnf", {{"type", "DG8"}})["reward"].size(), 2u);
    EXPECT_EQ(lord.end(begun, 1)["msg"], "battle_expired");
    EXPECT_FALSE(lord.asks("rushDnf", {{"type", "DG8"}}).contains("money")) << "a second sweep pays nothing";
    lord.nextDay();
    // The open run outlasts the change of day and still stands at floor 12.
    EXPECT_EQ(lord.asks("view")["lv"], 12);
}

TEST(TowerServer, RetriesAreUsedBoughtThriceAndComeBackWithTheDay)
{
    TestServer server;
    Climbing lord(server, "overreacher");
    lord.says("view", {{"type", "DG1"}});
    EXPECT_EQ(lord.fight(3)["win"], 2);
    // A battle counts as a try when it begins, so the one he leaves uses up the second and the
    // third is refused.
    EXPECT_EQ(lord.begin(3)["msg"], "success") << "and he leaves it";
    EXPECT_EQ(lord.begin(3)["msg"], "dungeons_no_retry");
    // The first purchase only sets the balance to count from. The loop then checks the second and
    // third prices, lowering the expected balance each time, and the fourth purchase is refused.
    std::int64_t diamonds = lord.asks("buyTimes")["money"]["D"];
    for (const int price : {15, 20})
        EXPECT_EQ(lord.asks("buyTimes")["money"]["D"], diamonds -= price);
    EXPECT_EQ(lord.says("buyTimes"), "msg_code_804");
    EXPECT_EQ(lord.begin(3)["msg"], "success");
    lord.nextDay();
    const Value run = lord.asks("view");
    EXPECT_TRUE(run["buy_num"] == 0 && run["rev_num"] == 0 && run["lv"] == 0);
}

TEST(TowerServer, VideosPlayToAVictoryAndAPlayersOwnTakesItsPlace)
{
    TestServer server;
    Climbing lord(server, "lord60");
    // Gives 0 when there is no video, so it can't be mistaken for a victory, which is 1. The
    // battle is played without autoBattle(), so what the video holds must win by itself.
    const auto winnerOf = [&](const char* tower, const char* floor, const char* kind) {
        const Value reply =
            lord.call("AttackAction.playBack", {{"type", "2"}, {"dnf_id", tower}, {"lv", floor}, {"video_type", kind}});
        return reply["msg"] == "success" ? playOut(reply["info"]["pk_data"], false).winner : 0;
    };
    EXPECT_EQ(winnerOf("DG1", "1", "best"), 1);
    EXPECT_EQ(winnerOf("DG6", "15", "latest"), 1);
    EXPECT_EQ(winnerOf("DG11", "30", "best"), 1);
    EXPECT_EQ(winnerOf("DG12", "30", "best"), 0);
    EXPECT_EQ(winnerOf("DG1", "31", "best"), 0);

    EXPECT_EQ(lord.asks("ranking")["my_rank"], 0);
    lord.says("view", {{"type", "DG1"}});
    lord.fight(3);
    const Value videos = lord.asks("videoView", {{"dnf_type", "DG1"}, {"lv", "1"}});
    // His win replaces the latest video at once, but the best one stays with somebody else.
    EXPECT_EQ(videos["latest"]["name"], lord.info["lord"]["name"]);
    EXPECT_NE(videos["best"]["name"], lord.info["lord"]["name"]) << "a far stronger army isn't the best";
    EXPECT_EQ(winnerOf("DG1", "1", "latest"), 1);
    EXPECT_GT(lord.asks("ranking")["my_rank"], 100);
}

}

}
