/*
 * Checks how a guild's chests are handed out after a giant's visit, by a leader who plays and by
 * one whom nobody plays. Both tests follow the same order: a giant comes, the player enters the
 * table and strikes CH1 so that he has a share in the fight, and then time passes until it is
 * over. After that the chests, the log and the mail are read.
 */
#include "guild/model/guild_mgr.h"
#include "tour/boss_steps.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

TEST(GiantsChests, theLeaderGivesThemOutOneByOne)
{
    Visit visit("guildLife");
    WorldBossMgr& giants = visit.get<WorldBossMgr>();
    awaitGiant(visit);
    int number = 0;
    // Picks the giant who is there now; the number is needed later, when he has gone.
    for (const auto& [each, boss] : giants.bosses)
        number = boss.on == 1 ? each : number;
    enterTable(visit);
    giants.attackBoss("CH1");
    visit.waitFor("the fight", [&] { return visit.game().scenes.getScene()->getSceneId() == "BattleScene"; });
    visit.pass(3600);

    giants.openSpoils(number);
    visit.waitFor("the chests", [&] { return giants.chests.size() > 0; });
    const std::string letters = visit.ask("MailAction.getAllMail")["info"].dump();
    const std::size_t thanks = letters.find(R"("world_boss_place")");
    ASSERT_NE(thanks, std::string::npos);
    // The first and the last find are the same, so the letter is there exactly once.
    EXPECT_EQ(letters.rfind(R"("world_boss_place")"), thanks); // nobody is paid twice

    const int before = giants.chests.get("WBB1").box_num;
    // With a single chest the second tap would fail for want of chests, and the test would prove
    // nothing.
    ASSERT_GT(before, 1);
    const std::string me = visit.game().user.uid();
    for (int tap = 0; tap < 2; ++tap) // the second is a double tap's
        giants.rewardAllot({me, "WBB1", number});
    visit.wait();
    // Two orders went out, but one chest is gone; below, the server's own count agrees.
    EXPECT_EQ(giants.chests.get("WBB1").box_num, before - 1);
    const Value left = visit.ask("WorldBossAction.rewardView", {{"game_num", number}})["info"];
    EXPECT_EQ(left["reward"]["WBB1"]["box_num"], before - 1);
    EXPECT_GT(left["group_info"][me]["harm"].get<int>(), 0);

    const auto log = readWire<ChestsAllotted>(visit.ask("WorldBossAction.rewardLog")["info"]).allot_log;
    ASSERT_FALSE(log.empty());
    EXPECT_EQ(log.back().f_status, 1);
    EXPECT_EQ(log.back().box_id, "WBB1");
    const auto refusal = [&](const Value& params) { return visit.ask("WorldBossAction.rewardAllot", params)["msg"]; };
    // An unknown member and an unknown box get the same refusal.
    EXPECT_EQ(refusal({{"uid_w", "nobody"}, {"box_id", "WBB1"}, {"game_num", number}}), "no_box");
    EXPECT_EQ(refusal({{"uid_w", me}, {"box_id", "D"}, {"game_num", number}}), "no_box");
}

// Who belongs to a guild whose leader nobody plays gets his chests, too.
TEST(GiantsChests, aLeaderWhomNobodyPlaysHandsThemOut)
{
    Visit visit("lord60");
    GuildMgr& guild = visit.get<GuildMgr>();
    const Value guilds = visit.ask("GroupAction.groupRanking", {{"type", 2}, {"page", 1}})["info"]["rank"];
    // Joins the first guild with a wait of 0. The pause lets the answer arrive, so that isMember
    // stops the loop from joining a second one.
    for (const Value& each : guilds)
        if (!guild.isMember() && each["wait"] == 0) {
            guild.joinGuild({.gid = each["gid"].get<std::int64_t>()});
            visit.wait();
        }
    ASSERT_TRUE(guild.isMember());
    awaitGiant(visit);
    enterTable(visit);
    visit.get<WorldBossMgr>().attackBoss("CH1");
    visit.waitFor("the fight", [&] { return visit.game().scenes.getScene()->getSceneId() == "BattleScene"; });
    visit.pass(7200);
    EXPECT_NE(visit.ask("MailAction.getAllMail")["info"].dump().find(R"("world_boss_chest")"), std::string::npos);
}

}
}
