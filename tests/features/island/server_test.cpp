/*
 * Checks first that the shipped island tables agree with each other, then how points are
 * uncovered, won, guarded and lost. Battles depend on chance and on whom the map shows, so several
 * tests change the foe with IslandChange, let time pass and try again. In the replies occupied_by
 * tells who holds a point: 0 guards, 1 another lord, 2 the lord who asks. Raids on a lord are read
 * after time has passed and he has signed in again. The table tests share one set loaded on first
 * use, while each played test has a server to itself.
 */
#include "islander.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// Loads the tables once, on the first call. The packs are static too and declared first, so they
// exist before the tables built from them and are destroyed after them. The inner parentheses hold
// a comma expression, which opens the content before handing packs over as the single argument.
Tables& shipped()
{
    static Packs packs;
    static Tables tables((packs.open(inSource("content")), packs));
    return tables;
}

TEST(IslandTables, EveryPointStandsOnAPlotOfItsOwnUnderFogOfItsOwn)
{
    const IslandLand land(shipped().get<IslandLandRow>());
    EXPECT_EQ(land.fog.at("F_10"), (std::vector<IslandTile>{{9, 47}, {10, 48}, {9, 49}, {9, 50}, {10, 50}, {9, 51}}));
    EXPECT_EQ(land.plots.at({5, 28}), IslandGround::snow);
    EXPECT_TRUE(land.plots.contains(CASTLE_MAP_POS));
    // The castle's plot counts as taken from the start, so a point placed on it fails like two
    // points on one plot.
    std::set<IslandTile> taken{CASTLE_MAP_POS};
    std::set<std::string> hidden;
    for (const auto& [id, point] : shipped().get<IslandProduce>()) {
        // insert reports false for a plot that's already taken. The plot is looked up first, so a
        // point that stands nowhere isn't entered in taken.
        EXPECT_TRUE(land.plots.contains(point.pos) && taken.insert(point.pos).second) << id;
        EXPECT_TRUE(hidden.insert(point.f_id).second && shipped().get<IslandFog>().find(point.f_id)) << id;
        EXPECT_EQ(std::ranges::count(land.fog.at(point.f_id), point.pos), 1) << id;
        EXPECT_TRUE(point.produce.contains(std::string(letterOf(point.is_type)))) << id;
        // Exactly two points may be visible without lifting fog; the next test relies on it when
        // it finds two at the start.
        EXPECT_EQ(point.found, id == "IS_G01" || point.pos == MICRO_GUIDE_MAP_POS) << id;
    }
    // The loop proves that each point has a plot of its own. Equal sizes add the other direction,
    // that no plot is left without a point, and the line below does the same for the fog.
    EXPECT_EQ(taken.size(), land.plots.size());
    EXPECT_EQ(hidden.size(), shipped().get<IslandFog>().size());
}

TEST(Islands, FogLiftsForItsPriceAndOnlyWhereTheWatchtowerReaches)
{
    const TestServer server;
    Islander lord(server, "lord60"), young(server);
    EXPECT_EQ(lord.view()["builds"].size(), 2U);
    const auto lift = [](Islander& who, const char* fog) { return who.ask("IslandUnlockCloud", {{"cloud_id", fog}}); };
    const Value lifted = lift(lord, "F_1")["info"];
    // The reply tells only of what has just been uncovered, not the whole map, which would be
    // three points by now.
    EXPECT_EQ(lifted["builds"].size(), 1U);
    EXPECT_EQ(lifted["money"]["G"], lord.purse("G") - 1000);
    EXPECT_FALSE(lift(lord, "F_84")["info"].contains("money")) << "the nearest fog is free";
    // F_1 stands among the refused because it's already lifted and can't be paid for twice.
    for (const char* fog : {"F_1", "F_82", "F_0", ""})
        EXPECT_NE(lift(lord, fog)["msg"], "success") << fog;
    EXPECT_EQ(lift(young, "F_2")["msg"], "island_tips1");
    // Two from the start and one under each of the two lifted fogs; the refused attempts have
    // uncovered nothing.
    EXPECT_EQ(lord.view()["builds"].size(), 4U);
}

TEST(Islands, AVictoryOverGuardsBringsThePointItsYieldAndAMedal)
{
    const TestServer server;
    Islander lord(server, "lord60");
    // The map may show another lord here. The match is changed until guards hold the point,
    // because the test is about a victory over them.
    while (lord.point("IS_W01")["occupied_by"] != 0)
        lord.ask("IslandChange", {{"b_id", "IS_W01"}, {"type", "2"}}), lord.pass(300);
    const Value report = lord.spy("IS_W01");
    EXPECT_GT(report["sword"], 0);
    EXPECT_GE(report["hformation"]["order"].size(), 6U);

    const Value won = lord.fight("IS_W01");
    ASSERT_EQ(won["msg"], "success");
    ASSERT_EQ(won["info"]["win"], 1);
    // The spies' report was taken before the battle and promised exactly this reward.
    EXPECT_EQ(won["info"]["item_list"], report["reward"]);
    EXPECT_EQ(won["info"]["medal"], 1);
    EXPECT_EQ(lord.point("IS_W01")["occupied_by"], 2);
    EXPECT_EQ(lord.fight("IS_W01")["msg"], "island_point_yours");
    const Value day = lord.ask("dailyTaskView", {{"type", "1"}})["info"];
    EXPECT_EQ(day["win_times"], 1);
    EXPECT_EQ(day["task_info"]["IT_5"], 1);
    EXPECT_FALSE(day["task_info"].contains("IT_15"));
    EXPECT_EQ(lord.ask("getDailyTaskReward", {{"type", "1"}, {"index", "5"}})["msg"], "claim_locked");

    const Value soon = lord.ask("IslandgetReward")["info"]["reward"];
    // Hardly any time has passed since the victory, so there is either no yield at all or less
    // than a minute's worth.
    EXPECT_TRUE(soon.empty() || soon["W"] < 60) << soon;
    lord.pass(7200);
    const std::int64_t wood = lord.ask("IslandgetReward")["info"]["reward"]["W"];
    // Two hours must bring at least 7200 * 0.55 = 3960 wood.
    EXPECT_GE(wood, 7200 * 0.55);

    // Only his own guards can be posted, each once, and no more than he may lead.
    const Value posted = lord.spy("IS_W01"), known = posted["hero_list"];
    EXPECT_LE(posted["hformation"]["order"].size(), 6U);
    EXPECT_GT(known.size(), 6U);
    // Places in a formation are numbered from 1 and written as text, and the whole is sent as a
    // JSON string inside the request.
    const auto post = [&](Value heroes) {
        Value form = Value::object();
        for (std::size_t i = 0; i < heroes.size(); ++i)
            form[std::to_string(i + 1)] = {{"heroidu", heroes[i]}, {"hero_pos", 0}};
        return lord.ask("IslandsetFormation", {{"b_id", "IS_W01"}, {"form_json", form.dump()}});
    };
    EXPECT_EQ(post({known[0], known[2]})["info"]["order"].size(), 2U);
    EXPECT_EQ(lord.spy("IS_W01")["hformation"]["order"].size(), 2U);
    EXPECT_NE(post({known[0], known[0]})["msg"], "success");
    EXPECT_NE(post({"CH1"})["msg"], "success");
}

TEST(Islands, GoldPointsChangeHandsEveryFewHoursButNotBeforeAScoutsEyes)
{
    const TestServer server;
    Islander lord(server, "lord60");
    // A refused battle has no win in its reply, so value turns it into 0 and the loop goes on with
    // another match.
    while (lord.fight("IS_G01")["info"].value("win", 0) != 1)
        lord.ask("IslandChange", {{"b_id", "IS_G01"}, {"type", "1"}}), lord.pass(300);
    EXPECT_EQ(lord.point("IS_G01")["occupied_by"], 2);
    // The refresh time is a number of seconds still to wait. One more second puts the clock just
    // past it.
    lord.pass(lord.view()["coffer_refresh_time"].get<std::int64_t>() + 1);
    const Value news = lord.ask("IslandRefresh", {{"type", "1"}})["info"];
    EXPECT_NE(news["builds"]["IS_G01"]["occupied_by"], 2);
    EXPECT_GT(news["retain_time"], 3600);

    lord.pass(news["retain_time"].get<std::int64_t>() - 60);
    // He looks a minute before the holder's time runs out, and the second look comes a minute
    // after. The same formation shows that the change waits for someone who has just spied there.
    const Value seen = lord.spy("IS_G01");
    lord.pass(120);
    EXPECT_EQ(lord.spy("IS_G01")["hformation"], seen["hformation"]);
}

TEST(Islands, WhoHasAttackedNobodyIsLeftAloneAndAMonthAwayCostsLittle)
{
    const TestServer server;
    constexpr std::int64_t month = 30 * 86400;
    const auto news = [](Islander& who) {
        who.signIn();
        return who.call("IndexAction.run")["info"]["island_tips_log"];
    };
    // This lord has won nothing from anyone, so even a month away brings him no raid. The raiders
    // below differ in just that.
    Islander peaceful(server, "lord60");
    peaceful.view();
    peaceful.pass(month);
    EXPECT_EQ(news(peaceful).size(), 0U);

    int attacks = 0, beaten = 0;
    std::size_t letters = 0;
    for (int round = 0; round < 8; ++round) {
        Islander raider(server, "islander");
        const auto mines = [&] {
            int held = 0;
            const Value land = raider.view();
            // The fourth letter of an id is the kind of point, as the G in IS_G01. Gold points are
            // left out because they change hands by themselves and would look like losses to
            // raids.
            for (const auto& [id, point] : land["builds"].items())
                held += id[3] != 'G' && point["occupied_by"] == 2;
            return held;
        };
        const int before = mines();
        const auto gold = double(raider.purse("G"));
        raider.pass(month);
        const Value log = news(raider);
        EXPECT_GE(log.size(), 3U);
        EXPECT_LE(log.size(), 4U);
        const Value talks = raider.call("MailAction.getAllMail")["info"]["mail"]["1"];
        letters += talks.size();
        EXPECT_EQ(talks.dump().find("island_grumble"), std::string::npos) << "words, not their key";
        double lost = 0;
        for (const Value& attack : log) {
            // Nothing taken means that the raid was beaten off; the comparison adds 1 or 0.
            ++attacks, beaten += attack["res"].empty();
            lost += attack["res"].value("G", 0.0);
        }
        EXPECT_LE(lost, gold / 10);
        // Whole-number division: with 7 mines one may be lost, with 3 none.
        EXPECT_LE(before - mines(), before / 4);
    }
    EXPECT_GT(letters, 0U) << "some of the beaten write";
    // Eight lords with 3 or 4 raids each make 24 to 32 attacks. Of 28, between 7 and 21 must have
    // been beaten off, so neither side may win nearly always.
    EXPECT_GE(beaten, attacks / 4);
    EXPECT_LE(beaten, attacks * 3 / 4);
}

// Thanks to his VIP level some of the fallen are neither dead nor wounded.
TEST(Islands, TheJournalCountsWhomTheAttackHasCost)
{
    const TestServer server;
    Islander lord(server, "vipPatron");
    ASSERT_EQ(lord.call("FeedAction.activateVip", {{"item_id", "VIPA1"}})["msg"], "success");
    const auto sumOf = [](const Value& teams) {
        std::pair<int, int> all;
        for (const Value& team : teams)
            all.first += team["dead"].get<int>(), all.second += team["hurt"].get<int>();
        return all;
    };
    // Who watches the battle again reads the same of either camp.
    const auto expectSameAgain = [&sumOf](Islander& reader, const Value& entry) {
        Value again = reader.call("AttackAction.playBack", {{"pk_type", "1"}, {"pk_key", entry["pk_key"]}});
        Value& told = again["info"]["pk_data"]["soldier_dead_array"];
        EXPECT_EQ(sumOf(told["1"]), sumOf(entry["offensive"]["d_soldier"]));
        EXPECT_EQ(sumOf(told["2"]), sumOf(entry["defensive"]["d_soldier"]));
        // Nine teams must be listed even where nobody fell.
        EXPECT_EQ(told["1"].size(), 9u) << "of whom nothing is told would count as dead";
        Value& lords = again["info"]["pk_data"]["lord"];
        EXPECT_EQ(lords["1"]["medal"], entry["offensive"]["medal"]);
        EXPECT_EQ(lords["2"]["medal"], entry["defensive"]["medal"]);
    };
    int dead = 0;
    for (int battles = 1; battles <= 5; ++battles) {
        const Value result = lord.fight("IS_G01")["info"];
        const Value journal = lord.ask("IslandLog", {{"page", "1"}, {"type", "2"}})["info"]["island_log"];
        // Entries are numbered from 1 and each battle adds one, so the number of battles is also
        // the key of the latest.
        const Value& entry = journal[std::to_string(battles)];
        const auto cost = sumOf(result["soldier_dead_array"]["1"]);
        EXPECT_EQ(sumOf(entry["offensive"]["d_soldier"]), cost);
        EXPECT_EQ(sumOf(entry["defensive"]["d_soldier"]), sumOf(result["soldier_dead_array"]["2"]));
        expectSameAgain(lord, entry);
        dead += cost.first;
        // Time for a gold point he has won to find another holder, since his own point can't be
        // attacked.
        lord.pass(4 * 3600);
    }
    // Guards against five bloodless battles, in which all the sums above would agree at zero.
    EXPECT_GT(dead, 0);

    // Now the same comparison from the side of the raided, whose journal tells of attacks that
    // others made.
    Islander raided(server, "islandVeteran");
    const Value raids = raided.ask("IslandLog", {{"page", "1"}, {"type", "3"}})["info"]["island_log"];
    ASSERT_FALSE(raids.empty());
    for (const Value& raid : raids)
        expectSameAgain(raided, raid);

    const auto lost = std::ranges::find_if(raids, [](const Value& it) { return it["win"] == 1; });
    ASSERT_NE(lost, raids.end());
    const Value revenge = raided.battle(
        {{"pk_type", "8"}, {"fid_w", (*lost)["offensive"]["uid"]}, {"pk_key", (*lost)["pk_key"]}})["info"];
    const Value attacks = raided.ask("IslandLog", {{"page", "1"}, {"type", "2"}})["info"]["island_log"];
    const Value& entry = attacks.back();
    expectSameAgain(raided, entry);
    EXPECT_EQ(sumOf(revenge["soldier_dead_array"]["2"]), sumOf(entry["defensive"]["d_soldier"]));
    EXPECT_EQ(sumOf(revenge["soldier_dead_array"]["1"]), std::pair(0, 0)) << "revenge costs him nobody";
    // No losses, and yet all nine teams are present: zeros must be told, not left out.
    EXPECT_EQ(revenge["soldier_dead_array"]["1"].size(), 9u);
    EXPECT_EQ(sumOf(entry["offensive"]["d_soldier"]), std::pair(0, 0)) << "and the journal knows it";
}

// Six lords about as strong as the guards of his mines are in his guild.
TEST(Islands, NobodyRaidsOrIsRaidedWithinAGuild)
{
    const TestServer server;
    Islander lord(server, "islandAlly");
    const auto own = "Gulls of the Bay";
    int raids = 0;
    for (int week = 0; week < 12; ++week) {
        const Value land = lord.view();
        for (const auto& [id, point] : land["builds"].items())
            if (point["occupied_by"] == 1)
                EXPECT_NE(lord.spy(id).value("gname", ""), own) << id;
        lord.pass(7 * 86400);
        lord.signIn();
        const Value log = lord.call("IndexAction.run")["info"]["island_tips_log"];
        for (const Value& raid : log) {
            ++raids;
            EXPECT_NE(raid["offensive"].value("group_name", ""), own) << raid;
        }
    }
    // Had nobody come in twelve weeks, the checks in the loop would have passed without testing
    // anything.
    EXPECT_GT(raids, 20);
}

// Two who play: each is the other's match. What one takes is lost on the other's map, and he hears of it.
TEST(Islands, APointTakenFromAPlayerIsLostOnHisMap)
{
    const TestServer server;
    Islander owner(server, "islander"), raider(server, "islander");
    const std::string name = owner.info["lord"]["name"];
    const std::string taken = "IS_W01";
    const auto seek = [&](Islander& who) {
        who.ask("IslandChange", {{"b_id", taken}, {"type", "2"}});
        who.pass(301);
    };
    while (owner.fight(taken)["info"].value("win", 0) != 1)
        seek(owner);
    // The name of the lord whom the raider sees on the point, or an empty string when guards or
    // the raider himself hold it.
    const auto holder = [&] {
        const Value point = raider.point(taken);
        return point["occupied_by"] == 1 ? point["occupy"]["name"].get<std::string>() : "";
    };
    for (int tries = 0; tries < 40 && holder() != name; ++tries)
        seek(raider);
    ASSERT_EQ(holder(), name) << "players are met before invented lords";
    ASSERT_EQ(raider.fight(taken)["info"]["win"], 1);
    // One battle, two maps: the raider sees the point as his own, and the owner sees it in another
    // lord's hands and is told of exactly one raid.
    EXPECT_EQ(raider.point(taken)["occupied_by"], 2);
    owner.signIn();
    EXPECT_EQ(owner.call("IndexAction.run")["info"]["island_tips_log"].size(), 1U);
    EXPECT_EQ(owner.point(taken)["occupied_by"], 1);
}

}

}
