/*
 * Plays the arena against a test server through its actions, without any views. A Fighter asks for
 * a battle, plays it out in the simulation from the start data he gets and sends back the
 * statistics, as a client does. The server decides who can be met, what a try costs and how places
 * change. Time passes only by request, so days and weeks of the ladder go by within one test. The
 * same simulation also replays battles from the journal, which must end as they were told.
 */
#include "arena/rules/arena.h"
#include "core/days.h"
#include "core/table_files.h"
#include "places.h"
#include "server/features/arena/ladder.h"
#include "server/features/invented_lords/lords.h"
#include "serverlib/test_server.h"
#include "sim/battle.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// Steps the battle without any orders of a player until it is over, so its course follows from the
// start data and the tables alone. The tables are read once, at the first battle.
sim::BattleStatistics playOut(const Value& start)
{
    static const sim::BattleTables tables(tablesIn(inSource("content") / "tables"));
    sim::Battle battle(tables, sim::readStartData(start));
    while (!battle.state().over)
        battle.mainLoop();
    return battle.state().statistics;
}

struct Fighter : TestPlayer {
    using TestPlayer::TestPlayer;

    ArenaInfo look() { return readWire<ArenaInfo>(call("AttackArenaAction.viewArena")["info"]); }
    // Only asks for the battle. The try is spent with that, even if no result follows.
    Value begin(int place)
    {
        return call("AttackAction.attackPreInfo", {{"pk_type", "3"}, {"rank", std::to_string(place)}});
    }
    // Asks for the battle, plays it and reports the result. A refusal is returned as it came, so
    // callers can check its msg in the same way as that of a finished fight.
    Value fight(int place)
    {
        const Value begun = begin(place);
        if (begun["msg"] != "success")
            return begun;
        // The type and place must match those of begin(), so that the result belongs to the battle
        // just begun.
        return call("AttackAction.attack",
                    {{"pk_type", "3"},
                     {"rank", std::to_string(place)},
                     {"attack_json", sim::writeExact(sim::writeStatistics(playOut(begun["info"])))}});
    }
    // Moves the server's clock on by so many seconds, given as text like the other parameters.
    void pass(std::int64_t seconds) { call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
};

TEST(ArenaServer, AVictoryTakesTheRivalsPlaceAndOnlyWhoWasOfferedCanBeMet)
{
    TestServer server;
    Fighter lord(server, "lord60");
    EXPECT_EQ(Fighter(server).call("AttackArenaAction.viewArena")["msg"] == "success", false) << "he is too young";
    const ArenaInfo before = lord.look();
    EXPECT_EQ(before.my_info->rank, 0);
    EXPECT_EQ(before.my_info->attack_num, 10);
    EXPECT_EQ(before.opponents().size(), 6u);
    EXPECT_EQ(before.top3->size(), 3u);
    // The podium is shown in top3 but isn't among the six offered, and neither is 1234; both get
    // the same refusal.
    EXPECT_EQ(lord.fight(1)["msg"], "msg_code_817") << "the podium is for the first twenty";
    EXPECT_EQ(lord.fight(1234)["msg"], "msg_code_817");

    const int place = before.opponents().begin()->first;
    const Value won = lord.fight(place);
    EXPECT_EQ(won["info"]["win"], 1);
    EXPECT_EQ(won["info"]["item_list"], (Value{{"ASC", 50}}));
    const ArenaInfo after = lord.look();
    EXPECT_EQ(after.my_info->rank, place);
    EXPECT_EQ(after.my_info->attack_num, 9);
    // He stands there himself now, so the place can't be offered to him.
    EXPECT_FALSE(after.opponents().contains(place));

    // Leaving a battle dodges no defeat: the try is gone.
    lord.begin(after.opponents().begin()->first);
    EXPECT_EQ(lord.look().my_info->attack_num, 8);
}

TEST(ArenaServer, TwoLordsChangePlacesAndBothCanReadOfIt)
{
    TestServer server;
    Fighter weak(server, "lord60"), strong(server, "lord60");
    // He takes the worst of the places offered, the last by number, to be on the ladder at all.
    weak.fight(weak.look().opponents().rbegin()->first);
    // Others climb meanwhile, so he may have lost his place again by the time he is offered.
    int place = 0;
    for (int tries = 0; place == 0 && tries < 400; ++tries) {
        // A new choice of rivals, and then a little over a minute before the next look.
        strong.call("AttackArenaAction.refreshRank"), strong.pass(61);
        const ArenaFighters offered = strong.look().opponents();
        // Found by uid, as the place at which he stands may have changed since his fight.
        for (const auto& [rank, fighter] : offered)
            if (Value(fighter.uid) == weak.info["lord"]["uid"])
                place = rank;
    }
    ASSERT_NE(place, 0);
    // He climbs on to a better place. The strong one still has the old offer in hand, but somebody
    // else stands there now.
    weak.fight(weak.look().opponents().begin()->first);
    EXPECT_EQ(strong.begin(place)["msg"], "msg_code_817") << "he has moved on";
}

TEST(ArenaServer, ADefeatNeedsRestWhichDiamondsEndAndTriesRunOutAndAreBought)
{
    TestServer server;
    Fighter lord(server, "champion");
    // A win of 2 means that the attacker lost; 1 would be his victory.
    EXPECT_EQ(lord.fight(1)["info"]["win"], 2);
    EXPECT_EQ(lord.begin(1)["msg"], "msg_code_4");
    // The rest takes ten minutes, with some room for the time that the calls themselves need.
    EXPECT_NEAR(double(lord.look().pk_time.value_or(0)), 600, 30);
    EXPECT_TRUE(lord.call("AttackArenaAction.cancelTime")["info"]["money"].contains("D"));
    // Nothing is left to end, so a second payment must be refused.
    EXPECT_NE(lord.call("AttackArenaAction.cancelTime")["msg"], "success");
    // One of ten tries went with the defeat. The nine battles here are begun but not reported, so
    // no rest comes between them.
    for (int left = 9; left > 0; --left)
        EXPECT_EQ(lord.begin(1)["msg"], "success");
    EXPECT_EQ(lord.begin(1)["msg"], "arena_tips9");
    const Value bought = lord.call("AttackArenaAction.buyTimes")["info"];
    // One try bought, the next still for 5 diamonds, and more may be had.
    EXPECT_EQ(std::tuple(bought["attack_num"], bought["need_diamond"], bought["can_buy"]), std::tuple(1, 5, 1));
    lord.pass(secondsADay);
    EXPECT_EQ(lord.look().my_info->attack_num, 10);
}

TEST(ArenaServer, EachEveningThePlacesArePaidForByLetter)
{
    TestServer server;
    Fighter lord(server, "champion");
    const std::int64_t left = *lord.look().rank_time;
    // Five seconds past the time that the server gave for the payment.
    lord.pass(left + 5);
    const std::string box = lord.call("MailAction.getAllMail")["info"].dump();
    EXPECT_NE(box.find("mail_arena_subject"), std::string::npos) << box;
    // The countdown has begun anew, at a little less than a day.
    EXPECT_GT(*lord.look().rank_time, secondsADay - 60);
}

// The lords' battles are fought only when somebody watches them. They have to end as the journal has told before.
TEST(ArenaServer, TheLordsClimbMeanwhileAndTheirBattlesCanBeWatched)
{
    TestServer server;
    Fighter lord(server, "champion");
    // He looks in once a week and is away in between, while the others go on climbing.
    for (int week = 0; week < 3; ++week) {
        lord.look();
        lord.pass(7 * secondsADay);
    }
    const int rank = lord.look().my_info->rank;
    EXPECT_GE(rank, 2);
    EXPECT_LE(rank, 150) << "a few defeats while he is away, no more";

    const auto log = readWire<ArenaLog>(lord.call("AttackArenaAction.arenaLog")["info"]);
    EXPECT_EQ(log.new10_log.size(), 10u);
    EXPECT_FALSE(log.top3_log.empty());
    // A battle can be told in more than one list, and each telling must lead to a film that can be
    // played.
    for (const auto* battles : {&log.arenaLog, &log.top3_log, &log.new10_log})
        for (const ArenaBattle& battle : *battles) {
            const Value film = lord.call("AttackAction.playBack", {{"type", "3"}, {"pk_key", battle.pk_key}});
            ASSERT_EQ(film["msg"], "success") << battle.pk_key;
            // Played from the stored start data, the battle must have the winner that the journal
            // names.
            EXPECT_EQ(playOut(film["info"]["pk_data"]).winner, battle.win);
        }

    std::set<std::string> seen;
    for (int page = 1; page <= 5; ++page)
        for (const auto& [place, row] :
             readWire<ArenaRanking>(lord.call("AttackArenaAction.arenaRank", {{"page", std::to_string(page)}})["info"])
                 .rank)
            EXPECT_TRUE(seen.insert(row.uid).second) << "nobody stands in two places";
    // Five full pages of twenty.
    EXPECT_EQ(seen.size(), 100u);
}

// So whoever is there hears of his defeats, also when he only looks on.
TEST(ArenaServer, TheLadderMovesByItselfWhileAPlayerIsThere)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.on("Test.bouts", [](server::Call& call) {
            // Reads the ladder's own count of battles, which a player isn't told.
            call.answer({{"bouts", call.of<server::ArenaLadder>(homeArena.feature).bouts}});
        });
    });
    Fighter lord(server, "gladiator");
    lord.look();
    // Lets the time pass first and asks then, so the count includes what happened meanwhile.
    const auto boutsAfter = [&](int seconds) {
        lord.pass(seconds);
        return lord.call("Test.bouts")["info"]["bouts"].get<int>();
    };
    const int before = boutsAfter(0);
    int now = before;
    // Fifteen steps of four minutes make an hour, with a sign of the player at each.
    for (int glance = 0; glance < 15; ++glance)
        now = boutsAfter(240);
    EXPECT_GT(now, before);
    now = boutsAfter(server::stillThere + 60); // he is gone
    // The count was taken after his time was up; three more hours must add nothing to it.
    EXPECT_EQ(boutsAfter(3 * 3600), now);
}

TEST(ArenaServer, AdmirationIsThankedForOnceADayAndTheBestGoodsAskForAPlace)
{
    TestServer server;
    Fighter lord(server, "gladiator");
    const Value admired = lord.call("AttackArenaAction.topAdmired", {{"rank", "2"}});
    EXPECT_EQ(admired["info"]["item_list"], (Value{{"PW1", 1}}));
    // The limit is one a day for all places together, so another rank doesn't help.
    EXPECT_EQ(lord.call("AttackArenaAction.topAdmired", {{"rank", "1"}})["msg"], "arena_admired_today");
    lord.pass(secondsADay);
    EXPECT_EQ(lord.call("AttackArenaAction.topAdmired", {{"rank", "1"}})["msg"], "success");

    const auto buy = [&](const char* item) {
        return lord.call("AttackArenaAction.buyItem", {{"page", "2"}, {"itemid", item}, {"buy_num", "1"}});
    };
    // Refused before anything is paid, so the points left after the next purchase are those of
    // that one alone.
    EXPECT_NE(buy("EQ7_3")["msg"], "success");
    const Value bought = buy("EQ7_1");
    EXPECT_EQ(bought["info"]["scores2"], 7000);
    EXPECT_EQ(bought["info"]["equip_list"].size(), 1u);
}

}

}
