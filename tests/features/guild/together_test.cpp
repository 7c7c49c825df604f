#include "guild/rules/help.h"
#include "guild/rules/technology.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

constexpr auto done = "success";

// The leader of a guild whose city is busy, and another player whom he has let in.
struct GuildLife : testing::Test {
    TestServer server;
    TestPlayer leader{server, "guildLife"}, other{server, "city_busy"};

    static std::string uidOf(const TestPlayer& lord) { return lord.info["lord"]["uid"]; }
    void SetUp() override
    {
        leader.call("GroupAction.setWait", {{"wait", "0"}});
        const auto gid = leader.call("GroupAction.myGroup")["info"]["group"]["gid"].get<int>();
        other.call("GroupAction.join", {{"gid", std::to_string(gid)}, {"s_id", "1"}});
    }
    void pass(int seconds) { leader.call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }

    // The builders' work in a lord's city: slot and end.
    static std::pair<std::string, std::int64_t> work(TestPlayer& lord)
    {
        const Value queue = lord.call("UserAction.getMainCity")["info"]["queue"]["1"];
        return {std::to_string(queue["build_idu"].get<int>()), queue["time"]};
    }
};

}

TEST(GuildGoddess, helpsAMomentAfterTheRequestAndThenEveryFiveMinutes)
{
    const GoddessLevel level{.help_num = 3};
    for (const auto& [age, helps] : std::initializer_list<std::pair<int, int>>{
             {0, 0}, {4, 0}, {6, 1}, {299, 1}, {305, 1}, {306, 2}, {606, 3}, {5000, 3}})
        EXPECT_EQ(goddessHelps(level, age), helps) << age;
    EXPECT_EQ(nextGoddessHelp(level, 0), 6);
    EXPECT_EQ(nextGoddessHelp(level, 6), 306);
    EXPECT_EQ(nextGoddessHelp(level, 606), std::nullopt);
}

TEST_F(GuildLife, eachMemberShortensAJobOnceAndTheGoddessComesByHerself)
{
    const auto [slot, end] = work(other);
    const Value job{{"type", "1"}, {"build_idu", slot}};
    ASSERT_EQ(other.call("GroupAction.askGroupHelp", job)["msg"], done);
    EXPECT_EQ(other.call("GroupAction.askGroupHelp", job)["msg"], "guild_help_asked");
    Value one = job;
    one["fid"] = uidOf(other);
    EXPECT_EQ(other.call("GroupAction.helpOne", one)["msg"], "guild_help_over") << "his own";
    ASSERT_EQ(leader.call("GroupAction.helpOne", one)["msg"], done);
    EXPECT_EQ(leader.call("GroupAction.helpOne", one)["msg"], "guild_help_over") << "once is enough";
    const std::int64_t helped = work(other).second;
    EXPECT_LT(helped, end);
    EXPECT_EQ(other.call("GroupAction.checkHelpLog")["info"]["help_log"].size(), 1);

    pass(7);
    EXPECT_EQ(helped - work(other).second, 80) << "the goddess at her first level";
    pass(1200);
    const Value list = other.call("GroupAction.checkGroupHelp")["info"]["help_list"][uidOf(other)];
    ASSERT_EQ(list.size(), 1);
    EXPECT_GT(list[0]["current"], 1) << "lords whom nobody plays help within minutes";

    ASSERT_EQ(other.call("GroupAction.doQuit")["msg"], done);
    EXPECT_FALSE(leader.call("GroupAction.checkGroupHelp")["info"]["help_list"].contains(uidOf(other)));
}

TEST_F(GuildLife, donationsFillATechnologyWhoseStudyMakesTheCityBetter)
{
    const auto give = [&](TestPlayer& lord) {
        return lord.call("GroupAction.doDonate", {{"tech_id", "UT8"}, {"type", "1"}});
    };
    const Value before = leader.call("GroupAction.techView")["info"];
    EXPECT_EQ(other.call("GroupAction.doDonate", {{"tech_id", "UT10"}, {"type", "1"}})["msg"], "guild_tech_closed");
    EXPECT_EQ(other.call("GroupAction.techUpgrade", {{"tech_id", "UT8"}})["msg"], "guild_jurisdiction");
    EXPECT_EQ(leader.call("GroupAction.techUpgrade", {{"tech_id", "UT8"}})["msg"], "guild_tech_not_full");

    const Value first = give(other)["info"];
    EXPECT_EQ(first["honor"], 10);
    EXPECT_EQ(first["cool_time"], 600);
    EXPECT_TRUE(first["need_item"].contains("1"));
    std::string answer;
    for (int i = 0; i < 6 && answer != "guild_tech_full"; ++i)
        answer = give(leader)["msg"];
    EXPECT_EQ(answer, "guild_tech_full");
    const Value begun = leader.call("GroupAction.techUpgrade", {{"tech_id", "UT8"}});
    ASSERT_EQ(begun["msg"], done);
    EXPECT_EQ(begun["info"]["up_cool_time"], 60);
    pass(60);
    const Value after = leader.call("GroupAction.techView")["info"];
    EXPECT_EQ(after["tech_list"]["UT8"]["lv"], 1);
    EXPECT_EQ(after["tech_list"]["UT8"]["exp"], 0);
}

TEST_F(GuildLife, whoHasGivenTooMuchRestsOrPays)
{
    // To whichever technology still has room.
    const auto give = [&] {
        for (int number = 1; number < 10; ++number)
            if (other.call("GroupAction.doDonate", {{"tech_id", fmt::format("UT{}", number)}, {"type", "1"}})["info"]
                    .contains("need_item"))
                return true;
        return false;
    };
    for (int i = 0; i < 10; ++i)
        EXPECT_TRUE(give()) << i;
    EXPECT_FALSE(give());
    pass(5000);
    EXPECT_FALSE(give()) << "until all of it is over";
    EXPECT_EQ(other.call("GroupAction.cancelDonateTime")["msg"], done);
    EXPECT_TRUE(give());
}

TEST(GuildTechnology, ranksDonorsByPointsAndThenByName)
{
    DonorRanking ranking;
    const auto add = [&](const char* name, int points) {
        ranking.rank[name].name = name, ranking.rank[name].num = points;
    };
    add("beta", 500), add("alpha", 500), add("gamma", 600);
    std::string order;
    for (const auto& row : ranking.sorted())
        order += row.name + " ";
    EXPECT_EQ(order, "gamma alpha beta ");
}

TEST_F(GuildLife, honourBuysFromTheStoreWithinItsLimits)
{
    leader.call("TestAction.grant", {{"items", R"({"UPHN": 250})"}});
    const auto buy = [&](int count) {
        return leader.call("GroupAction.buyItem", {{"itemid", "MT2"}, {"buy_num", std::to_string(count)}});
    };
    const Value bought = buy(9)["info"];
    EXPECT_EQ(bought["honor_num"], 70);
    EXPECT_EQ(bought["buy_num"], 9);
    EXPECT_EQ(buy(2)["msg"], "shop_sold_out");
    EXPECT_EQ(buy(1)["msg"], done);
    EXPECT_EQ(leader.call("GroupAction.groupStore")["info"]["item_list"]["MT2"]["buy_num"], 10);
}

}
