/*
 * Checks the giants' timetable and the record of a fight by a TestPlayer's calls alone. lookAt
 * reads all bosses, pass moves the clock, and awaitGiant joins the two to stop just when a giant
 * comes. The last_time of a boss depends on his state: with on at 1 it is what remains of his
 * stay, otherwise the wait until he comes.
 */
#include "serverlib/test_server.h"
#include "world_boss/rules/world_boss.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

WorldBosses lookAt(TestPlayer& player)
{
    const Value reply = player.call("WorldBossAction.view");
    EXPECT_EQ(reply["msg"], "success");
    return readWire<WorldBosses>(reply["info"]);
}

void pass(TestPlayer& player, std::int64_t seconds)
{
    player.call("TestAction.pass", {{"seconds", std::to_string(seconds)}});
}

// Lets time pass until the next giant has come. Gives his number.
int awaitGiant(TestPlayer& player)
{
    // The longest stay counts: with 40 and 100 seconds left it waits 100, so that whoever is there
    // now has gone. With nobody there it stays 0.
    std::int64_t wait = 0;
    for (const auto& [number, boss] : lookAt(player).boss_list)
        if (boss.on == 1)
            wait = std::max(wait, boss.last_time);
    pass(player, wait);
    // Read again, because the waits have grown shorter meanwhile; the smallest one belongs to the
    // next to come.
    const auto next = lookAt(player).boss_list;
    const auto first = std::ranges::min_element(next, {}, [](const auto& it) { return it.second.last_time; });
    pass(player, first->second.last_time);
    return first->first;
}

TEST(WorldBoss, alliesAloneNeedAboutHalfOfHisTime)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    const int number = awaitGiant(lord);
    const WorldBoss fresh = lookAt(lord).boss_list.at(number);
    EXPECT_EQ(fresh.on, 1);
    EXPECT_EQ(fresh.hp, fresh.hp_max);
    EXPECT_GT(fresh.hp_max, 1000);
    pass(lord, fresh.last_time * 3 / 10);
    EXPECT_EQ(lookAt(lord).boss_list.at(number).on, 1);
    // Now 7 tenths of his stay are over: he must live after 3 and have fallen after 7.
    pass(lord, fresh.last_time * 4 / 10);
    const WorldBoss fallen = lookAt(lord).boss_list.at(number);
    EXPECT_EQ(fallen.on, 0);
    EXPECT_EQ(fallen.hp, 0);
    EXPECT_EQ(fallen.last_data.size(), 3u);
    EXPECT_GT(fallen.last_time, 20 * 3600);

    const auto record =
        readWire<BossRecord>(lord.call("WorldBossAction.ranking", {{"game_num", std::to_string(number)}})["info"]);
    // Three places and the row for the last blow, which comes at the end.
    ASSERT_EQ(record.rank.size(), 4u);
    EXPECT_GE(record.rank[0].harm, record.rank[1].harm);
    EXPECT_EQ(record.rank[3].rank, lastBlowRow);
    // The lord himself has never struck.
    EXPECT_EQ(record.my_rank, 0);
    EXPECT_NEAR(double(record.end_time), 1800, 500);
}

TEST(WorldBoss, afterWeeksEachOfThemHasComeAndGone)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    lookAt(lord);
    pass(lord, 20 * 86400);
    const auto bosses = lookAt(lord).boss_list;
    EXPECT_EQ(bosses.size(), 6u);
    // Who is on his first visit has no last_data yet, so being there counts too.
    for (const auto& [number, boss] : bosses)
        EXPECT_TRUE(boss.on == 1 || !boss.last_data.empty()) << number;
}

}
}
