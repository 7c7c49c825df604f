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
        goTo(leader);
    }
    // The other one leaves his guild for that of this lord.
    void goTo(TestPlayer& lord)
    {
        other.call("GroupAction.doQuit");
        const auto gid = lord.call("GroupAction.myGroup")["info"]["group"]["gid"].get<int>();
        ASSERT_EQ(other.call("GroupAction.join", {{"gid", std::to_string(gid)}, {"s_id", "1"}})["msg"], done);
    }
    void pass(int seconds) { leader.call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }

    // The builders' work in a lord's city: slot and end.
    static std::pair<std::string, std::int64_t> work(TestPlayer& lord, const char* crew = "1")
    {
        const Value queue = lord.call("UserAction.getMainCity")["info"]["queue"][crew];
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
    goTo(leader);
    EXPECT_EQ(other.call("GroupAction.askGroupHelp", job)["msg"], "guild_help_asked") << "he has taken it along";
    EXPECT_EQ(leader.call("GroupAction.helpOne", one)["msg"], "guild_help_over") << "and who has helped him";
}

TEST_F(GuildLife, aRequestMovesWithItsBuilding)
{
    const std::string slot = work(other, "2").first, free = "82";
    ASSERT_EQ(other.call("GroupAction.askGroupHelp", {{"type", "1"}, {"build_idu", slot}})["msg"], done);
    const Value one{{"type", "1"}, {"build_idu", free}, {"fid", uidOf(other)}};
    ASSERT_EQ(other.call("BuildingAction.move", {{"build_idu", slot}, {"index", free}})["msg"], done);
    EXPECT_EQ(leader.call("GroupAction.helpOne", one)["msg"], done);
    const std::int64_t helped = work(other, "2").second;
    ASSERT_EQ(other.call("BuildingAction.move", {{"build_idu", free}, {"index", slot}})["msg"], done);
    EXPECT_EQ(other.call("GroupAction.askGroupHelp", {{"type", "1"}, {"build_idu", slot}})["msg"], "guild_help_asked");
    pass(7);
    EXPECT_EQ(helped - work(other, "2").second, 80) << "the goddess finds it, too";
}

TEST_F(GuildLife, whatHasJustBegunCanBeHelpedThoughOneLikeItWasFinishedEarly)
{
    const std::string first = work(other, "2").first;
    const auto ask = [&](const std::string& slot) {
        return other.call("GroupAction.askGroupHelp", {{"type", "1"}, {"build_idu", slot}})["msg"];
    };
    ASSERT_EQ(ask(first), done);
    other.call("TestAction.grant", {{"items", R"({"D": 1000})"}});
    pass(30);
    ASSERT_EQ(other.call("BuildingAction.immediatelyBuildingUpgrade", {{"build_idu", first}})["msg"], done);
    std::string second;
    const Value buildings = other.call("UserAction.getMainCity")["info"]["building_list"];
    for (const auto& [slot, building] : buildings.items())
        if (slot != first && building["build_id"] == buildings[first]["build_id"])
            second = slot;
    ASSERT_EQ(other.call("BuildingAction.agreeDelet", {{"build_idu", second}})["msg"], done);
    const Value again{{"build_id", buildings[first]["build_id"]}, {"index", second}, {"queue", "2"}};
    ASSERT_EQ(other.call("BuildingAction.add", again)["msg"], done);
    EXPECT_EQ(ask(second), done);
    EXPECT_EQ(ask(second), "guild_help_asked");
    EXPECT_EQ(other.call("GroupAction.checkGroupHelp")["info"]["help_list"][uidOf(other)].size(), 1);
}

TEST_F(GuildLife, donationsFillATechnologyWhoseStudyMakesTheCityBetter)
{
    EXPECT_EQ(other.call("GroupAction.techUpgrade", {{"tech_id", "UT1"}})["msg"], "guild_jurisdiction");
    TestPlayer founder(server, "guildFounder"); // nobody else gives anything there
    founder.call("GroupAction.create", {{"name", "Alone"}, {"msg", ""}});
    founder.call("TestAction.grant", {{"items", R"({"G": 50000, "W": 50000, "S": 50000, "R": 50000, "I": 50000})"}});
    const auto give = [&](const char* technology) {
        return founder.call("GroupAction.doDonate", {{"tech_id", technology}, {"type", "1"}});
    };
    const Value study{{"tech_id", "UT1"}};
    EXPECT_EQ(give("UT10")["msg"], "guild_tech_closed");
    EXPECT_EQ(founder.call("GroupAction.techUpgrade", study)["msg"], "guild_tech_not_full");
    for (int i = 1; i <= 6; ++i) {
        const Value given = give("UT1")["info"];
        EXPECT_EQ(given["honor"], 10 * i);
        EXPECT_EQ(given["tech_exp"], 10 * i);
        EXPECT_TRUE(given["need_item"].contains("1"));
    }
    EXPECT_EQ(give("UT1")["msg"], "guild_tech_full");
    EXPECT_EQ(founder.call("GroupAction.techUpgrade", study)["info"]["up_cool_time"], 60);
    pass(60);
    const Value after = founder.call("GroupAction.techView")["info"]["tech_list"]["UT1"];
    EXPECT_EQ(after["lv"], 1);
    EXPECT_EQ(after["exp"], 0);
}

TEST_F(GuildLife, theLordsFiguresTellWhatHisGuildGivesHim)
{
    const auto figures = [](TestPlayer& lord) { return lord.call("LordAction.LordInfo")["info"]["group"]; };
    const Value techs = leader.call("GroupAction.techView")["info"]["tech_list"];
    const Value told = figures(leader);
    EXPECT_GT(told["can_help_time"], 0);
    EXPECT_GT(told["help_time"], 0);
    EXPECT_EQ(told["build_rate"], techs["UT6"]["lv"].get<int>() / 100.0);
    other.call("GroupAction.doQuit");
    EXPECT_EQ(figures(other), Value::object());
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
    // Ten gifts fill the time; what has run off meanwhile may leave room for one more.
    int gifts = 0;
    while (gifts < 20 && give())
        ++gifts;
    EXPECT_GE(gifts, 10);
    EXPECT_LE(gifts, 11);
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

TEST_F(GuildLife, theBossKeepsItsWoundsAndItsFallPaysEverybody)
{
    const auto boss = [&](TestPlayer& lord) { return lord.call("GroupAction.groupBossView")["info"]["group_boss"]; };
    const Value first{{"level", "1"}};
    EXPECT_EQ(other.call("GroupAction.summonGroupBoss", first)["msg"], "union_boss_tips6");
    EXPECT_EQ(other.call("AttackAction.attack", {{"pk_type", "6"}, {"form", "1"}})["msg"], "msg_code_237");
    ASSERT_EQ(leader.call("GroupAction.summonGroupBoss", first)["msg"], done);
    EXPECT_EQ(leader.call("GroupAction.summonGroupBoss", first)["msg"], "guild_boss_there");
    EXPECT_NEAR(other.call("GroupAction.myGroup")["info"]["group"]["boss_time"].get<double>(), 7200, 5);
    const std::int64_t whole = boss(other)["boss_hp_max"];
    const Value fought = other.call("AttackAction.attack", {{"pk_type", "6"}, {"form", "1"}});
    ASSERT_EQ(fought["msg"], done);
    const std::int64_t left = boss(leader)["boss_hp"];
    RecordProperty("left", std::to_string(100 * left / whole));
    EXPECT_LT(left, whole);
    EXPECT_EQ(other.call("AttackAction.attack", {{"pk_type", "6"}, {"form", "1"}})["msg"], "guild_boss_revive");
    for (int fight = 0; fight < 11 && boss(other)["boss_hp"] > 0; ++fight) {
        pass(600);
        other.call("AttackAction.attack", {{"pk_type", "6"}, {"form", "1"}});
    }
    EXPECT_EQ(boss(other)["boss_hp"], 0);
    EXPECT_EQ(boss(other)["max_level"], 2);
    const Value gifts = leader.call("GroupAction.giftView")["info"]["data"];
    ASSERT_EQ(gifts.size(), 1);
    const Value which{{"type", "0"}, {"index", "1"}};
    EXPECT_FALSE(leader.call("GroupAction.getGiftOne", which)["info"]["reward_list"].empty());
    EXPECT_EQ(leader.call("GroupAction.getGiftOne", which)["msg"], "guild_gift_gone");
}

TEST_F(GuildLife, theRestAfterAFightLastsUntilTheNextSummonsWhereverHeGoes)
{
    const Value first{{"level", "1"}}, fight{{"pk_type", "6"}, {"form", "1"}};
    TestPlayer founder(server, "guildFounder");
    founder.call("GroupAction.create", {{"name", "Alone"}, {"msg", ""}});
    founder.call("GroupAction.setWait", {{"wait", "0"}});
    pass(86400);
    ASSERT_EQ(leader.call("GroupAction.summonGroupBoss", first)["msg"], done);
    ASSERT_EQ(other.call("AttackAction.attack", fight)["msg"], done);
    goTo(founder);
    EXPECT_GT(other.call("GroupAction.groupBossView")["info"]["group_boss"]["revive_time"], 590);
    goTo(leader);
    EXPECT_EQ(other.call("AttackAction.attack", fight)["msg"], "guild_boss_revive");
    goTo(founder);
    ASSERT_EQ(founder.call("GroupAction.summonGroupBoss", first)["msg"], done);
    EXPECT_EQ(other.call("AttackAction.attack", fight)["msg"], done);
}

// Two weeks of a member whose guild nobody plays but him. He comes for ten minutes in the morning, after work and in
// the evening, and fights whenever he finds the boss.
TEST(GuildBossDays, whoComesThreeTimesADayFightsItOnMostOfThem)
{
    constexpr int days = 14, visit = 600, look = 120;
    TestServer server;
    TestPlayer lord(server, "lord60");
    const Value guilds = lord.call("GroupAction.groupRanking", {{"type", "1"}, {"page", "1"}})["info"]["rank"];
    const auto open = std::ranges::find_if(
        guilds, [](const Value& card) { return card["wait"] == 0 && card["member"] < card["maxmember"]; });
    ASSERT_NE(open, guilds.end());
    lord.call("GroupAction.join", {{"gid", std::to_string((*open)["gid"].get<int>())}, {"s_id", "1"}});
    const auto boss = [&] { return lord.call("GroupAction.groupBossView")["info"]["group_boss"]; };
    const auto pass = [&](int seconds) { lord.call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); };

    pass(8 * 3600); // since noon
    int met = 0;
    for (int day = 0; day < days; ++day) {
        bool hasFought = false;
        for (const int hoursAway : {12, 5, 7}) {
            pass(hoursAway * 3600 - visit);
            lord.signIn();
            lord.call("IndexAction.run");
            for (int time = 0; time < visit; time += look) {
                pass(look);
                const Value found = boss();
                if (found["boss_time"] == 0 || found["revive_time"] != 0)
                    continue;
                EXPECT_GE(found["boss_hp"].get<double>() / found["boss_hp_max"].get<double>(), 0.6);
                hasFought |= lord.call("AttackAction.attack", {{"pk_type", "6"}, {"form", "1"}})["msg"] == done;
            }
        }
        met += hasFought;
    }
    RecordProperty("days", met);
    EXPECT_GE(met, days * 3 / 4);
    EXPECT_GE(boss()["max_level"], 5) << "what he begins is finished, and harder ones come";
}

TEST_F(GuildLife, aLoneFounderFellsHisFirstBossAfterADay)
{
    TestPlayer founder(server, "guildFounder");
    founder.call("GroupAction.create", {{"name", "Alone"}, {"msg", ""}});
    founder.call("GroupAction.setWait", {{"wait", "0"}});
    pass(86400);
    ASSERT_EQ(founder.call("GroupAction.summonGroupBoss", {{"level", "1"}})["msg"], done);
    const auto left = [&] { return founder.call("GroupAction.groupBossView")["info"]["group_boss"]["boss_hp"]; };
    for (int fight = 0; fight < 12 && left() > 0; ++fight) {
        founder.call("AttackAction.attack", {{"pk_type", "6"}, {"form", "1"}});
        pass(600);
    }
    EXPECT_EQ(left(), 0);
    EXPECT_EQ(founder.call("GroupAction.doDismiss")["msg"], done);
    EXPECT_EQ(founder.call("GroupAction.groupStore")["msg"], "guild_none");
}

TEST_F(GuildLife, theWheelTurnsForHonourAFewTimesADay)
{
    const auto turn = [&] { return leader.call("GroupAction.lottery"); };
    EXPECT_NE(turn()["msg"], done) << "without honour";
    leader.call("TestAction.grant", {{"items", R"({"UPHN": 100})"}});
    for (int i = 1; i <= 5; ++i) {
        const Value won = turn()["info"];
        EXPECT_EQ(won["today_num"], i);
        EXPECT_EQ(won["honor"], 100 - 10 * i);
        EXPECT_EQ(won["item_list"].size(), 1);
    }
    EXPECT_EQ(turn()["msg"], "guild_no_tries");
    pass(86400);
    EXPECT_EQ(turn()["msg"], done);
}

}
