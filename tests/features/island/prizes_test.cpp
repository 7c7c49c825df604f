/*
 * Plays lords against a test server by the requests that a player's client would send, and
 * compares the replies. Each test signs its Islanders in on prepared accounts, whose names choose
 * the state they start from, and skips time with pass, counted in seconds. The journal, IslandLog,
 * joins the revenge tests: an entry's pk_key names a raid, and a call for help or a battle order
 * must carry it. Where no account has the needed state, the test first extends its server with an
 * action or account of its own and only then signs in.
 */
#include "city/rules/city.h"
#include "island/rules/auto_raids.h"
#include "islander.h"
#include "server/features/battle/formations.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"

#include <gtest/gtest.h>
#include <map>
#include <ranges>

// What follows from the islands: prizes, revenge, raids without a spectator, the world challenge.

namespace vq
{

namespace
{

// The account's 12 victories lie between the chests for 10 and 15, so one day shows both an open
// chest and a locked one. Chest 5 is asked for twice, as only the second request can show that a
// claim is remembered.
TEST(IslandPrizes, ChestsAndTasksAreTakenOnceAndOnlyWhenTheyAreReady)
{
    const TestServer server;
    Islander lord(server, "islandVeteran"); // 12 victories today, 9 of them over guards
    const auto chest = [&](const char* victories) {
        return lord.ask("getDailyTaskReward", {{"type", "1"}, {"index", victories}});
    };
    EXPECT_EQ(chest("5")["info"]["reward_list"]["ISC"], 120);
    EXPECT_EQ(chest("5")["msg"], "claim_taken");
    EXPECT_EQ(chest("10")["msg"], "success");
    EXPECT_EQ(chest("15")["msg"], "claim_locked");
    // 7 is less than his 12 victories and must still be refused: it isn't enough to have won that
    // often, the number must be that of a chest.
    for (const char* nonsense : {"7", "", "-1", "x"})
        EXPECT_NE(chest(nonsense)["msg"], "success") << nonsense;
    // Still locked although chest 10 has just opened, so island tasks don't follow the count that
    // opens the chests.
    EXPECT_EQ(lord.ask("getIslandTaskReward", {{"id", "IT_5"}})["msg"], "claim_locked");
    lord.pass(86400);
    const Value day = lord.ask("dailyTaskView", {{"type", "1"}})["info"];
    // The new day clears the claims along with the victories: chest 5 was taken above and its
    // state is back at 0.
    EXPECT_EQ(day["win_times"], 0);
    EXPECT_EQ(day["task_state"]["5"], 0);
}

TEST(IslandPrizes, MedalsBringOneOfThreeThingsADay)
{
    const TestServer server;
    Islander lord(server, "islandVeteran"), beginner(server, "lord60");
    const auto view = [](Islander& who) { return who.ask("dailyTaskView", {{"type", "2"}})["info"]; };
    const auto take = [&](const std::string& id) {
        return lord.ask("getDailyTaskReward", {{"type", "2"}, {"index", id}})["msg"];
    };
    EXPECT_EQ(view(beginner)["task_state"], 0);
    const Value offered = view(lord);
    ASSERT_EQ(offered["reward"].size(), 3U);
    EXPECT_EQ(offered["task_state"], 1);
    EXPECT_FALSE(offered.contains("getID"));
    const std::string first = offered["reward"].begin().key();
    // Tried before anything is taken, so the refusal must concern the thing itself. After the next
    // line it would prove nothing, because by then the day's choice is made.
    EXPECT_NE(take("H1S"), "success");
    EXPECT_EQ(take(first), "success");
    // Another key of the same offer, as keys in an object differ. The answer claim_taken shows
    // that one choice closes all three for the day.
    EXPECT_EQ(take(std::next(offered["reward"].begin()).key()), "claim_taken");
    EXPECT_EQ(view(lord)["getID"], first);
    lord.pass(86400);
    EXPECT_EQ(view(lord)["task_state"], 1);
}

TEST(IslandPrizes, ProtectionCostsMoreEachTimeAndAddsUp)
{
    const TestServer server;
    Islander lord(server, "islander");
    std::int64_t before = lord.purse("D");
    // Each price is compared with the balance left by the purchase before, which is why before
    // moves along. Together the three cost 360 diamonds.
    for (const int price : {100, 120, 140}) {
        const std::int64_t now = lord.ask("buySafeTime")["info"]["money"]["D"];
        EXPECT_EQ(before - now, price);
        before = now;
    }
    const Value view = lord.ask("IslandView");
    EXPECT_EQ(view["info"]["safe_time_buy_num"], 3);
    // Three purchases of four hours make 43200 seconds. Had each started the time anew, only about
    // 14400 would be left. The end is measured from the time in the same reply, and a minute is
    // allowed for what passes between the requests.
    EXPECT_NEAR(view["info"]["end_safe_time"].get<double>() - view["time"].get<double>(), 3 * 14400, 60);
}

TEST(IslandPrizes, TheRankingGoesByMedals)
{
    const TestServer server;
    Islander lord(server, "islander");
    const Value told = lord.ask("IslandRank", {{"page", "1"}, {"type", "2"}})["info"];
    ASSERT_EQ(told["rank"].size(), 20U);
    // Starts at the second place because each is compared with the one above it. Equal numbers may
    // follow each other.
    for (int place = 2; place <= 20; ++place)
        EXPECT_GE(told["rank"][std::to_string(place - 1)]["num"], told["rank"][std::to_string(place)]["num"]);
    EXPECT_GT(told["myRank"], 0);
    // A page beyond the ranking is an error, not an empty success.
    EXPECT_NE(lord.ask("IslandRank", {{"page", "99"}, {"type", "2"}})["msg"], "success");
}

TEST(IslandRevenge, WhoIsRaidedTakesBackWhatHeLostOnce)
{
    const TestServer server;
    Islander lord(server, "islandVeteran");
    // Type 3 lists the raids that he has suffered. In such an entry win is told from the raider's
    // side, so 1 means that the lord has lost something.
    const auto journal = [&] {
        return lord.ask("IslandLog", {{"pageIndex", "7"}, {"page", "1"}, {"type", "3"}})["info"];
    };
    const Value before = journal();
    // The iterator points into before, which must therefore live as long as raid is used.
    // Searching the result of journal() directly would leave it dangling, since each call returns
    // a new value.
    const auto raid = std::ranges::find_if(before["island_log"], [](const Value& it) { return it["win"] == 1; });
    ASSERT_NE(raid, before["island_log"].end()) << "one of five raiders has won";
    const std::string raider = (*raid)["offensive"]["uid"], key = (*raid)["pk_key"];
    EXPECT_EQ(lord.ask("IslandSpy", {{"type", "3"}, {"fid_w", raider}})["info"]["lord"]["uid"], raider);
    EXPECT_NE(lord.ask("IslandSpy", {{"type", "3"}, {"fid_w", "17_1x"}})["msg"], "success");

    // Type 8 is a lord's own revenge. The order names both the raider and the raid, as one raider
    // may have come more than once.
    const TestPlayer::Params order{{"pk_type", "8"}, {"fid_w", raider}, {"pk_key", key}};
    const Value fought = lord.battle(order);
    ASSERT_EQ(fought["msg"], "success");
    // Checked outside the condition below: a revenge uses up its chance whether it's won or lost.
    EXPECT_EQ(journal()["can_revenge_num"], before["can_revenge_num"].get<int>() - 1);
    if (fought["info"]["win"] == 1) {
        // Victory brings back what the raid took, except medal_change, which the journal keeps
        // beside the goods but which isn't among the spoils. It's erased from a copy, so the entry
        // in before stays whole.
        Value lost = (*raid)["res"];
        lost.erase("medal_change");
        EXPECT_EQ(fought["info"]["item_list"], lost);
        EXPECT_EQ(lord.battle(order)["msg"], "battlefield_tips13");
    }
    // One second beyond two days the raid can't be answered any more, however the battle above
    // ended.
    lord.pass(2 * 86400 + 1);
    EXPECT_EQ(lord.battle(order)["msg"], "battlefield_tips13");
}

TEST(IslandRevenge, AGuildAvengesItsMembers)
{
    const TestServer server;
    Islander lord(server, "islandAlly");
    const auto log = [&](const char* type) {
        return lord.ask("IslandLog", {{"pageIndex", "7"}, {"page", "1"}, {"type", type}})["info"]["island_log"];
    };
    // Type 3 holds the raids on him and type 4 the guild's calls for help. Both are read before he
    // calls himself, so that calls serves as the count to compare with and its first entry can't
    // be his own new call.
    const Value raids = log("3"), calls = log("4");
    const auto raid = std::ranges::find_if(raids, [](const Value& it) { return it["win"] == 1; });
    ASSERT_NE(raid, raids.end());
    EXPECT_TRUE(std::ranges::any_of(raids, [](const Value& it) { return it["offensive"]["group_name"] != ""; }));
    const std::string key = (*raid)["pk_key"];
    EXPECT_EQ(lord.ask("sendGroupHelp", {{"pk_key", key}})["msg"], "success");
    // A raid can be reported to the guild only once. The size check below also shows that the
    // refused second request has added no entry.
    EXPECT_EQ(lord.ask("sendGroupHelp", {{"pk_key", key}})["msg"], "msg_code_313");
    EXPECT_EQ(log("4").size(), calls.size() + 1);

    ASSERT_FALSE(calls.empty());
    // A reference into calls, which stays unchanged for the rest of the test. The later log("4")
    // is a value of its own.
    const Value& mate = *calls.begin();
    // A battle takes two requests: attackPreInfo opens it and attack settles it with the same
    // order. When the opening is refused, its reply is returned at once, so the caller sees the
    // reason and no attack is sent.
    const auto help = [&](const std::string& whom) {
        const TestPlayer::Params order{{"pk_type", "10"}, {"fid_w", whom}, {"pk_key", mate["pk_key"]}, {"form", "1"}};
        if (const Value start = lord.call("AttackAction.attackPreInfo", order); start["msg"] != "success")
            return start;
        TestPlayer::Params end = order;
        end["attack_json"] = "null";
        return lord.call("AttackAction.attack", end);
    };
    // The key is a mate's but the lord named is himself, so the pair doesn't match any call and
    // must be refused. It comes first, while the mate's call is still unanswered.
    EXPECT_NE(help(lord.account["uid"])["msg"], "success");
    const Value fought = help(mate["uid_w"]);
    ASSERT_EQ(fought["msg"], "success");
    // Type 2 lists his own attacks, the latest at the end. The order carried uid_w, the mate who
    // was robbed, yet the defender in the journal is the one the call names as fname.
    const Value attacks = log("2");
    const Value& entry = attacks.back();
    EXPECT_FALSE(entry["res"].empty());
    EXPECT_EQ(entry["res"], fought["info"]["item_list"]);
    EXPECT_EQ(entry["defensive"]["name"], mate["fname"]);
    EXPECT_TRUE(entry["offensive"]["d_soldier"].empty()) << "it has cost him nobody";
}

// All three play. What the avenger brings home doesn't come from the robber's stores.
TEST(IslandRevenge, ForAMateCostsTheRobberNothing)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        // Leaves a single hero on guard, so that the battles below, which the test needs won, meet
        // a weak defence.
        actions.on("Test.leaveOneAtHome", [](server::Call& call) {
            constexpr auto mode = FormationProxyType::DEFENCE;
            const std::string hero = call.mine<Heroes>().had.begin()->first;
            server::saveFormation(call, {.type = mode, .form = saveNumber(mode, 1), .form_json = {{2, {hero}}}});
        });
    });
    Islander robbed(server, "islander"), robber(server, "islander"), mate(server, "islander");
    mate.call("GroupAction.create", {{"name", "Avengers"}, {"msg", ""}});
    // With wait at 0 the guild takes whoever asks, which lets the join two lines below succeed
    // without the founder's consent.
    mate.call("GroupAction.setWait", {{"wait", "0"}});
    const Value guild = mate.call("GroupAction.myGroup")["info"]["group"]["gid"];
    // Parameters are text while gid is a number, hence dump.
    ASSERT_EQ(robbed.call("GroupAction.join", {{"gid", guild.dump()}, {"s_id", "1"}})["msg"], "success");

    const auto newest = [](Islander& who, const char* type) {
        return who.ask("IslandLog", {{"page", "1"}, {"type", type}})["info"]["island_log"].back();
    };
    // Searches the robber's map for a gold point held by the robbed lord and returns its id, or an
    // empty string if there is none. Each gold point held by some other lord is given up for a new
    // match on the way. The loop runs over land, a reply already received, so these changes don't
    // disturb it.
    const auto castle = [&] {
        const Value land = robber.view();
        for (const auto& [id, point] : land["builds"].items())
            if (id.starts_with("IS_G") && point["occupied_by"] == 1) {
                if (point["occupy"]["name"] == robbed.info["lord"]["name"])
                    return id;
                robber.ask("IslandChange", {{"b_id", id}, {"type", "1"}});
            }
        return std::string();
    };
    std::string home = castle();
    // Meeting one certain player is a matter of chance, so the search is repeated up to 40 times
    // with time passing in between. If it fails, home stays empty and the first ASSERT on a battle
    // ends the test.
    for (int tries = 0; tries < 40 && home.empty(); ++tries, home = castle())
        robber.pass(301);
    // Both stand weak for different reasons: the robbed lord so that the robber wins, the robber
    // so that the mate wins afterwards. It must happen before the first battle.
    robbed.call("Test.leaveOneAtHome"), robber.call("Test.leaveOneAtHome");
    ASSERT_EQ(robber.fight(home)["info"].value("win", 0), 1);
    const std::string raid = newest(robbed, "3")["pk_key"];
    ASSERT_EQ(robbed.ask("sendGroupHelp", {{"pk_key", raid}})["msg"], "success");
    // Type 10 is help for a mate. It names the robbed lord, not the robber, who is found by the
    // key of the raid.
    TestPlayer::Params order{{"pk_type", "10"}, {"fid_w", robbed.info["lord"]["uid"]}, {"pk_key", raid}, {"form", "1"}};
    ASSERT_EQ(mate.call("AttackAction.attackPreInfo", order)["msg"], "success");
    order["attack_json"] = "null"; // nobody watches it
    const Value revenge = mate.call("AttackAction.attack", order)["info"];
    ASSERT_EQ(revenge["win"], 1);
    EXPECT_FALSE(revenge["item_list"].empty());
    EXPECT_EQ(newest(mate, "2")["res"], revenge["item_list"]);
    // The same battle seen from the robber's journal: the mate has brought something home, yet
    // nothing is entered as taken from the robber.
    EXPECT_TRUE(newest(robber, "3")["res"].empty());
}

TEST(IslandRevenge, StaysWithWhoHasNobodyToAsk)
{
    const TestServer server;
    Islander lord(server, "islandVeteran");
    // He is in a guild but its only member, so the call fails for want of an avenger rather than
    // of a guild.
    ASSERT_EQ(lord.call("GroupAction.create", {{"name", "Hermits"}, {"msg", ""}})["msg"], "success");
    const Value raids = lord.ask("IslandLog", {{"pageIndex", "7"}, {"page", "1"}, {"type", "3"}})["info"]["island_log"];
    const auto raid = std::ranges::find_if(raids, [](const Value& it) { return it["win"] == 1; });
    ASSERT_NE(raid, raids.end());
    EXPECT_EQ(lord.ask("sendGroupHelp", {{"pk_key", (*raid)["pk_key"]}})["msg"], "island_no_avenger");
    const TestPlayer::Params order{
        {"pk_type", "8"}, {"fid_w", (*raid)["offensive"]["uid"]}, {"pk_key", (*raid)["pk_key"]}};
    // A refused call must not spend the raid: his own revenge can still be opened.
    EXPECT_EQ(lord.call("AttackAction.attackPreInfo", order)["msg"], "success");
}

TEST(IslandRevenge, ComesBackToWhoHasLeftTheGuildThatHeAsked)
{
    const TestServer server;
    Islander lord(server, "islandAlly");
    const Value raids = lord.ask("IslandLog", {{"pageIndex", "7"}, {"page", "1"}, {"type", "3"}})["info"]["island_log"];
    const auto raid = std::ranges::find_if(raids, [](const Value& it) { return it["win"] == 1; });
    ASSERT_NE(raid, raids.end());
    ASSERT_EQ(lord.ask("sendGroupHelp", {{"pk_key", (*raid)["pk_key"]}})["msg"], "success");
    const TestPlayer::Params order{
        {"pk_type", "8"}, {"fid_w", (*raid)["offensive"]["uid"]}, {"pk_key", (*raid)["pk_key"]}};
    // While the call stands, the raid belongs to the guild and he can't take revenge himself.
    // Dismissing the guild ends the call, and the very same order is then accepted. Only the
    // opening is requested, so no battle changes the state between the two.
    EXPECT_EQ(lord.call("AttackAction.attackPreInfo", order)["msg"], "msg_code_326");
    ASSERT_EQ(lord.call("GroupAction.doDismiss")["msg"], "success");
    EXPECT_EQ(lord.call("AttackAction.attackPreInfo", order)["msg"], "success");
}

TEST(IslandRevenge, SpiesTellOnlyOfThoseWhoDefend)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.on("Test.defend", [](server::Call& call) {
            const auto& [id, hero] = *call.mine<Heroes>().had.begin();
            constexpr auto mode = FormationProxyType::DEFENCE;
            server::saveFormation(call, {.type = mode, .form = saveNumber(mode, 1), .form_json = {{2, {id}}}});
            // He owns more heroes than the one posted; if they counted too, the power at home
            // would exceed this hero's own.
            EXPECT_EQ(server::powerAtHome(call, call.uid()), hero.sword);
        });
    });
    Islander lord(server, "islander");
    // The expectation stands inside the action and is met only if the action runs, which this
    // reply confirms.
    EXPECT_EQ(lord.call("Test.defend")["msg"], "success");
}

TEST(IslandRevenge, OldCallsStandOnLaterPages)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        // Builds on islandAlly, whose lord must already have a guild, as the pointer is used
        // unchecked. Invented lords are enlisted up to 28 members, leaving out those who belong to
        // a guild, this one included.
        actions.prepared("largeGuild", [](server::Call& call) {
            call.begin("islandAlly");
            server::Guild& guild = *server::guildOf(call, call.uid());
            for (const std::string& uid : server::inventedLords())
                if (guild.members.size() < 28 && !server::guildOf(call, uid))
                    server::enlist(call, guild, uid);
        });
    });
    Islander lord(server, "largeGuild");
    const auto page = [&](int number) {
        return lord.ask("IslandLog", {{"pageIndex", "7"}, {"page", std::to_string(number)}, {"type", "4"}});
    };
    Value first = page(1)["info"];
    // Calls gather as the days pass. The loop stops at the first day with a second page and gives
    // up after 12.
    for (int days = 0; days < 12 && first["total_page"] == 1; ++days, first = page(1)["info"])
        lord.pass(86400);
    ASSERT_EQ(first["total_page"], 2);
    EXPECT_EQ(first["island_log"].size(), 10U);
    // Looks through all entries for the latest time, so the comparison doesn't depend on how a
    // page is sorted.
    const auto newest = [](const Value& told) {
        std::int64_t time = 0;
        for (const Value& call : told["island_log"])
            time = std::max<std::int64_t>(time, call["time"]);
        return time;
    };
    EXPECT_GT(newest(first), newest(page(2)["info"]));
    EXPECT_NE(page(first["total_page"].get<int>() + 1)["msg"], "success");
}

// Seven tenths of his power is what a lord is offered, and there he wins.
TEST(IslandRaids, AreOfferedOnlyWhereTheyAreWon)
{
    // The limit itself is still allowed: seven tenths of 1000 is 700, and 701 is one too many.
    EXPECT_TRUE(isRaidSafe(1000, 700));
    EXPECT_FALSE(isRaidSafe(1000, 701));

    int fought = 0, won = 0;
    for (int round = 1; round <= 4; ++round) {
        const TestServer server;
        server::loadDice(round); // each on islands of its own
        Islander lord(server, "islander");
        const Value told = lord.ask("rushResource")["info"];
        for (const auto& [point, target] : told["list"].items())
            if (isRaidSafe(told["my_sword"], target["sword"])) {
                const Value result = lord.fight(point);
                ASSERT_EQ(result["msg"], "success") << point;
                ++fought, won += result["info"]["win"] == 1;
            }
    }
    // Without a minimum the next check would pass when nothing was fought, as 0 is at least 0. Of
    // 25 battles that check demands 22 victories, 225 / 10 rounded down.
    EXPECT_GE(fought, 20);
    EXPECT_GE(won, fought * 9 / 10) << fought; // of so few battles, chance loses one or two more than of many
}

TEST(IslandRaids, AnArmyWithoutSoldiersIsOfferedWeakerFoes)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.prepared("noSoldiers", [](server::Call& call) {
            call.begin("islander");
            call.mine<SoldierList>().updateTo({});
        });
    });
    const auto powerOf = [&](const char* account) {
        return Islander(server, account).ask("rushResource")["info"]["my_sword"].get<double>();
    };
    // Both accounts differ only in their soldiers, so the ratio is the effect of having none. The
    // point in 2. matters: 2 / 3 in whole numbers would be 0.
    EXPECT_NEAR(powerOf("noSoldiers") / powerOf("islander"), 2. / 3, 0.001);
}

TEST(WorldChallenge, AVictoryBringsMeritAndTheSeasonsEndALetter)
{
    const TestServer server;
    Islander lord(server, "islander");
    const auto view = [&](const char* type = "1") { return lord.ask("worldChallengeView", {{"type", type}})["info"]; };
    Value told = view();
    EXPECT_EQ(told["can_challenge_num"], 5);
    // A multimap, since two foes may be equally strong and a map would drop one of them. Its order
    // lets the five attempts go to the five weakest, where victory is likeliest.
    std::multimap<std::int64_t, std::pair<std::string, std::size_t>> foes; // the weakest first
    for (const auto& [section, lords] : told["challenge_list"].items())
        for (std::size_t i = 0; i < lords.size(); ++i)
            foes.emplace(lords[i]["sword"], std::pair(section, i));
    ASSERT_GE(foes.size(), 5U);
    std::int64_t merit = 0;
    for (const auto& [section, index] : foes | std::views::values | std::views::take(5)) {
        const Value fought = lord.battle({{"pk_type", "12"}, {"section", section}, {"index", std::to_string(index)}});
        ASSERT_EQ(fought["msg"], "success") << section;
        if (fought["info"]["win"] == 1)
            merit += 2 * std::stoi(section);
    }
    told = view();
    EXPECT_EQ(told["merit"], merit);
    EXPECT_GT(merit, 0);
    EXPECT_EQ(told["can_challenge_num"], 0);
    const std::string first = told["challenge_list"].begin().key();
    EXPECT_NE(lord.battle({{"pk_type", "12"}, {"section", first}, {"index", "0"}})["msg"], "success");
    EXPECT_EQ(lord.ask("worldChallengeBuyTimes")["info"]["can_challenge_num"], 1);

    // Type 2 is paid for: the first request already costs, and its reply gives the balance after
    // that. The second must then show 20 less.
    const std::int64_t diamonds = view("2")["money"]["D"];
    EXPECT_EQ(view("2")["money"]["D"], diamonds - 20);
    lord.pass(43200);
    EXPECT_FALSE(view("2").contains("money")) << "their time was up";
    lord.pass(31 * 86400);
    // After 31 days the season is over and merit starts again from nothing.
    EXPECT_EQ(view()["merit"], 0);
}

}

}
