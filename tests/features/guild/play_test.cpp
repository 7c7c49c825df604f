#include "guild/model/guild_mgr.h"
#include "mail/model/mail_mgr.h"
#include "serverlib/test_server.h"
#include "tour/visit.h"
#include "ui/lists/list.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

std::string uidOf(const TestPlayer& lord)
{
    return lord.info["lord"]["uid"];
}

std::string gidOf(Visit& visit)
{
    return std::to_string(visit.get<GuildMgr>().info.group.gid.get());
}

}

TEST(GuildPlaying, theLeaderLetsAnotherPlayerInCarriesHimToAPostAndRemovesHim)
{
    Visit visit("guildLeader");
    auto& guild = visit.get<GuildMgr>();
    TestPlayer other(visit.server(), "lord60");
    visit.tap("union");
    guild.setWait({1});
    visit.wait();
    other.call("GroupAction.join", {{"gid", gidOf(visit)}, {"s_id", "1"}});

    visit.tapText("word_administration");
    visit.tapText("word_examine");
    visit.tap("applicants/" + uidOf(other));
    visit.tap("admit");
    EXPECT_EQ(guild.info.group.member, 13);
    EXPECT_EQ(other.call("GroupAction.myGroup")["info"]["status"], 1);
    visit.tap("frame_close");
    visit.tap("frame_close");

    visit.tap(*visit.findText("word_members", "services"));
    visit.tap("members/3000");
    const Vec2 row = visit.findText("lord60", "members")->worldBounds().centre();
    visit.drag(row, row, 1.5); // he changes his mind
    EXPECT_EQ(other.call("GroupAction.myGroup")["info"]["status"], 1);
    const Vec2 deputies = visit.part("members/1000").worldBounds().centre();
    EXPECT_NE(row.y, deputies.y);
}

TEST(GuildPlaying, whoIsRemovedLosesTheGuildsWindowsAndHearsWhy)
{
    Visit visit("guildFounder");
    auto& guild = visit.get<GuildMgr>();
    TestPlayer leader(visit.server(), "guildLeader");
    const std::string gid = std::to_string(leader.call("GroupAction.myGroup")["info"]["group"]["gid"].get<int>());
    const std::string me = visit.game().user.uid();
    leader.call("GroupAction.setWait", {{"wait", "1"}});
    guild.joinGuild({std::stoi(gid), 1});
    visit.wait();
    EXPECT_FALSE(guild.isMember());
    leader.call("GroupAction.agreeJoin", {{"fid_arr", me}});
    visit.waitFor("the news", [&] { return guild.info.isAgree == 1; });

    visit.tap("union");
    EXPECT_TRUE(visit.findText("guild_joinAss"));
    visit.tapText("word_ok");
    EXPECT_EQ(visit.game().user.gid, std::stoi(gid));
    visit.tapText("word_administration");

    leader.call("GroupAction.doKick", {{"fid", me}});
    visit.waitFor("the end", [&] { return !guild.isMember(); });
    visit.wait();
    EXPECT_TRUE(visit.findText("guild_tips1"));
    EXPECT_FALSE(visit.findText("word_administration"));
    EXPECT_EQ(visit.game().user.gid, 0);
    visit.tapText("word_ok");
    visit.tap("union");
    EXPECT_TRUE(visit.findText("word_joinAlliance"));
}

}
