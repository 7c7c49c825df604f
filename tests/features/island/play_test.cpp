/*
 * Plays the islands through the screens and the managers behind them: taking points, spying,
 * raids, the journal, challenges and prizes. Many cases bend the server first, either by adding
 * actions to it or by rewriting, trimming or delaying its replies on the line, and then check what
 * the player sees and what his purse holds. Time is passed on purpose to reach a deadline, so the
 * order of passing, asking and reading matters in most of them.
 */
#include "city/rules/attack_log.h"
#include "core/days.h"
#include "formation/model/formation_mgr.h"
#include "island/model/challenge_mgr.h"
#include "island/model/journal_mgr.h"
#include "island/model/prizes_mgr.h"
#include "island/model/raids_mgr.h"
#include "island/view/pages.h"
#include "server/engine/server.h"
#include "server/features/island/islands.h"
#include "server/features/island/journal.h"
#include "serverlib/test_server.h"
#include "tour/formation_steps.h"
#include "tour/island_steps.h"
#include "tour/unsteady_line.h"
#include "ui/named.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(IslandPlay, APlayerLiftsFogTakesAPointAndEmptiesIt)
{
    Visit visit("lord60");
    ResIslandMgr& islands = visit.get<ResIslandMgr>();
    sailToIslands(visit);
    tapPoint(visit, "F_84");
    visit.tap("btn_msgbox_confirm", 2);
    EXPECT_EQ(islands.island.builds.size(), 3U);
    tapPoint(visit, "F_82");
    EXPECT_NE(visit.findText(tr("island_tips1", 30)), nullptr);

    takePoint(visit, "IS_W01");
    ASSERT_TRUE(islands.pointAt("IS_W01")->isMine());
    EXPECT_EQ(visit.game().scenes.getScene()->getSceneId(), "ResIslandScene");
    EXPECT_EQ(islands.day.win_times, 1);
    EXPECT_GE(islands.island.medal, 1);

    visit.pass(7200);
    const std::int64_t before = visit.game().user.getItem("W");
    lookAtPoint(visit, "IS_W01");
    visit.tapAt(islandMap(visit).worldOf(getMapPosByTile({11, 44}) + Vec2{0, 36}));
    // Two hours must bring at least 0.55 a second, which is 3960. Only a lower bound is set, so a
    // richer yield passes as well.
    EXPECT_GE(visit.game().user.getItem("W") - before, 7200 * 0.55);
}

// Some servers say nothing of a camp in which nobody stands.
TEST(IslandPlay, APointThatNobodyDefendsIsTakenWithoutAFight)
{
    Visit visit("islander");
    sailToIslands(visit);
    const std::string id = pointOf(visit, OCCUPIED_BY::eNpc, false);
    // The id is copied into both handlers, because they run after this call has returned.
    visit.server().extend([id](server::Actions& actions) {
        actions.on("TestAction.desert",
                   [id](server::Call& call) { call.mine<server::IslandKeep>().keepers.at(id).guards.clear(); });
    });
    visit.ask("TestAction.desert");
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) -> UnsteadyLine::Mishap {
        // Other requests go through untouched; only the reply that prepares the battle is
        // rewritten.
        if (!request.url.ends_with("attackPreInfo"))
            return {};
        return {.retold = [](const std::string& body) {
            Value reply = Value::parse(body);
            // The count must be 1: it proves that the server did send the second camp and that the
            // reply without it is really the odd case meant here.
            EXPECT_EQ(reply["info"]["campList"].erase("2"), 1U);
            return reply.dump();
        }};
    };
    takePoint(visit, id);
    EXPECT_TRUE(visit.get<ResIslandMgr>().pointAt(id)->isMine());
}

// The way home lies below the button.
TEST(IslandPlay, ASecondTapOnFightCallsNobodyBack)
{
    Visit visit("islander");
    sailToIslands(visit);
    tapPoint(visit, pointOf(visit, OCCUPIED_BY::eNpc, false));
    visit.tap("island_attack", 1.5);
    // Kept before the first tap, since the button may be gone by the next one and the later taps
    // must still fall on the same spot.
    const Vec2 fight = visit.part("duel").worldBounds().centre();
    for (int tap = 0; tap < 4; ++tap)
        visit.tapAt(fight, 0.35);
    // The back key is tried as well. Neither it nor the extra taps may stop the way into the
    // battle.
    visit.back();
    visit.wait(5);
    EXPECT_EQ(visit.game().scenes.getScene()->getSceneId(), battleScene);
}

TEST(IslandPlay, WhatCanBeDoneAboutAPointStandsClearOfTheOverlay)
{
    Visit visit("islander");
    sailToIslands(visit);
    ResIslandMap& map = islandMap(visit);
    const Vec2 point = map.getBuildInfoById(pointOf(visit, OCCUPIED_BY::eNpc, false))->pos();
    // Puts the point off the middle, at 0.22 of the screen's height, so that the menu opens where
    // it could run into the overlay.
    map.lookAt(point, {.screen = {0.5f, 0.22f}});
    visit.tapAt(map.worldOf(point + Vec2{0, 20}));
    EXPECT_GT(visit.part("point_menu/island_spy").worldBounds().y, 130);
}

// The window opens with what he saw there last, while the server is still being asked how things stand.
TEST(IslandPlay, WhoComesBackToTheWorldChallengeAfterHalfADayPaysNothingForOthers)
{
    Visit visit("islander");
    const std::int64_t before = visit.game().user.getItem("D");
    visit.open(WorldChallengeMgr::mainView);
    visit.back();
    // Half a day is 43200 seconds, so this goes 100 seconds beyond it.
    visit.pass(43300);
    // Holds back each reply by half a second, so the window is up with its old, overdue state
    // before the new one arrives. A renewal decided on that old state would show in the count and
    // in the purse below.
    UnsteadyLine::of(visit.device()).mishap = [](auto&) { return UnsteadyLine::Mishap{.late = 0.5}; };
    visit.open(WorldChallengeMgr::mainView);
    visit.wait(2);
    const WorldChallenge& season = visit.get<WorldChallengeMgr>().season->value();
    EXPECT_GT(season.next_refresh_time, visit.game().serverTime.now());
    EXPECT_EQ(season.refresh_num, 0);
    EXPECT_EQ(visit.game().user.getItem("D"), before);
}

// Some servers then tell only of his tries and his merit.
TEST(IslandPlay, OthersToChallengeAreNotSentForWhenNobodyHasSaidThatTheyAreDue)
{
    Visit visit("islander");
    visit.open(WorldChallengeMgr::mainView);
    visit.back();
    visit.pass(43300);
    const std::int64_t before = visit.game().user.getItem("D");
    int renewed = 0;
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) -> UnsteadyLine::Mishap {
        if (!request.url.ends_with("worldChallengeView"))
            return {};
        // Counts only requests that ask for renewal; a plain view has another type and adds 0.
        renewed += request.form.at("type") == "2";
        return {.retold = [](const std::string& body) {
            Value reply = Value::parse(body);
            // Drops everything else, above all the time of the next renewal. A missing time must
            // not be taken for one that has passed.
            reply["info"] = {{"can_challenge_num", 5}, {"merit", 0}};
            return reply.dump();
        }};
    };
    visit.open(WorldChallengeMgr::mainView);
    visit.wait(3);
    EXPECT_EQ(renewed, 0);
    EXPECT_EQ(visit.game().user.getItem("D"), before);
    // Asking by hand is still possible, but then the price is shown before anything is spent.
    visit.tap("refresh");
    EXPECT_EQ(visit.part<QEButton>("btn_msgbox_confirm").label().text(), "20") << "they may cost that";
}

TEST(IslandPlay, TheBackKeyPutsTheJournalAwayForGood)
{
    Visit visit("islander");
    sailToIslands(visit);
    visit.open(IslandJournalMgr::journalView);
    visit.back();
    // The back key closes the view without its own button being used, and the manager's flag has
    // to follow all the same.
    EXPECT_FALSE(visit.get<IslandJournalMgr>().isOpen);
}

TEST(IslandPlay, WhatHisGuildIsToAvengeIsNoLongerHis)
{
    Visit visit("islandAlly");
    sailToIslands(visit);
    visit.open(IslandJournalMgr::journalView);
    visit.wait();
    visit.tap("log/5");
    visit.tap("ask_help");
    visit.tap("btn_msgbox_confirm");
    // The same entry again: after the call for help it belongs to the guild, so his own attempt is
    // turned down and the page of guards must not open.
    visit.tap("log/5");
    visit.tap("avenge");
    EXPECT_TRUE(visit.findText("msg_code_326"));
    EXPECT_FALSE(visit.views().get(IslandPath::scanGuard));
}

TEST(IslandPlay, OfSeveralRaidsTheWorstIsToldWithTheWayToTheJournal)
{
    Visit visit("islander");
    visit.server().extend([](server::Actions& actions) {
        // The raids are put off by ten minutes, so that they happen while the player is away and
        // not while he looks on.
        actions.on("TestAction.raids", [](server::Call& call) { call.later(600, "test.raids"); });
        actions.job("test.raids", [](server::Call& call) {
            // Worst loses 18500 and three medals, and so does Equal with 8500 + 10000. Of two
            // equal losses the one that stands first is told.
            const std::pair<const char*, Items> raids[] = {
                {"Beaten", {}},
                {"Medals", {{IslandAttack::medals, 3}}},
                {"Worst", {{"G", 18500}, {IslandAttack::medals, 3}}},
                {"Equal", {{"G", 8500}, {"W", 10000}, {IslandAttack::medals, 3}}},
                {"Small", {{"G", 400}}}};
            for (const auto& [name, taken] : raids)
                call.mine<AttackLog>().set(int(call.mine<AttackLog>().size()) + 1,
                                           {.offensive = Attacker{{.head = 3001}, name, 31}, .res = taken});
        });
    });
    const double now = visit.game().serverTime.now();
    // Stops half an hour before the day ends. The raids then fall on the old day, ten minutes
    // later, and an absence of one hour brings him back half an hour into the new one.
    visit.pass(double(nextDayStart(now)) - now - 1800);
    visit.ask("TestAction.raids");
    visit.comeBack(3600); // the first time on that day
    visit.wait(2);
    EXPECT_TRUE(visit.findText(tr("city_at_level", "Worst", 31)));
    visit.tap("journal", 2);
    EXPECT_EQ(visit.game().scenes.getScene()->getSceneId(), "ResIslandScene");
    EXPECT_TRUE(visit.views().get(IslandJournalMgr::journalView));
    EXPECT_EQ(visit.views().top()->path(), "app.vip.view.VipLoginRewardView") << "the day's greeting lies above it";
}

TEST(IslandPlay, WhoBuysProtectionReadsHowLongItLasts)
{
    Visit visit("islander");
    sailToIslands(visit);
    visit.game().routes.goTo("res_island_protection");
    visit.wait();
    visit.tap("buy");
    EXPECT_TRUE(visit.findText(tr("sale_question", "Protection (4 hours)", Markup{"<a img=D_28_28></a>\u00a0100"})));
}

// Four pages tell of new holders only. The last battle has cost him a mine.
TEST(IslandPlay, TheJournalShowsBattlesWhereverTheyStandAndNamesALostMine)
{
    Visit visit("islandVeteran");
    visit.server().extend([](server::Actions& actions) {
        actions.on("TestAction.history", [](server::Call& call) {
            // Both names refer to the journal's own data, so the counter here is the one that
            // enterRefresh moves on. The loop below ends only because of that.
            auto& [records, last] = call.mine<server::IslandJournal>().defences;
            // Entered before the refreshes, so the battle is older than all of them and lies
            // behind the pages they fill.
            records[++last] = {.time = call.now(), .build_id = "IS_W10", .offensive = server::sideOf(call, "17_1")};
            while (last < 45)
                server::enterRefresh(call, "IS_G01");
        });
    });
    visit.ask("TestAction.history");
    sailToIslands(visit);
    visit.open(IslandJournalMgr::journalView);
    visit.wait();
    // More than five rows must be there without any scrolling or turning of pages by the player.
    EXPECT_GT(visit.part<QEScrollList>("log").getCounts(), 5);
    visit.tapText("revenge_tips16");
    visit.wait(2);
    EXPECT_EQ(visit.part<QEScrollList>("log").getCounts(), 6);
    visit.tap("log/6");
    EXPECT_TRUE(visit.findText(named("battlefield_tips4", tr("island_IS_W"))));
    EXPECT_FALSE(visit.findText("battlefield_tips5"));
}

// Guards follow guards, and nothing on the map tells them apart.
TEST(IslandPlay, WhatSpiesHaveSeenIsForgottenWithTheRival)
{
    Visit visit("islander");
    ResIslandMgr& islands = visit.get<ResIslandMgr>();
    // The wait lets the answer come in before the result is looked for. A failed ASSERT leaves
    // only this lambda, not the whole test.
    const auto look = [&](const std::string& id) {
        islands.spy(id, visit.game());
        visit.wait();
        ASSERT_TRUE(islands.spied.contains(id));
    };
    const std::string mine = pointOf(visit, OCCUPIED_BY::eNpc, false), gold = pointOf(visit, OCCUPIED_BY::eNpc, true);
    look(mine), look(gold);
    islands.changeRival(mine);
    visit.wait();
    EXPECT_FALSE(islands.spied.contains(mine));
    EXPECT_TRUE(islands.spied.contains(gold));
    // Only the report on the gold point is left by now, so renewing the gold points must empty the
    // list.
    islands.refresh({RefreshIsland::gold});
    visit.wait();
    EXPECT_TRUE(islands.spied.empty());
    look(mine);
    // Looking at the islands afresh drops the reports too, since the rivals may have changed in
    // the meantime.
    islands.view();
    visit.wait();
    EXPECT_TRUE(islands.spied.empty());
}

TEST(IslandPlay, WhenMedalsAreSettledTheWindowHearsOfIt)
{
    constexpr int period = 600;
    Visit visit("islandVeteran");
    visit.server().extend([](server::Actions& actions) {
        actions.on("ResourceIslandAction.dailyTaskView", [](server::Call& call) {
            MedalReward& reward = call.mine<MedalReward>();
            // Starts a new period when the old one has run out or can't be one of this length.
            // With an end at 1000, a call at 1000 moves it to 1600 and adds a medal; a call at
            // 1300 then has 300 left and changes nothing.
            if (const std::int64_t left = reward.end_time - call.now(); left <= 0 || left > period)
                reward.end_time = call.now() + period, ++reward.medal;
            call.answer(writeRecord(reward));
        });
    });
    // A reference, so it shows what the window's own request brings in later. No call is made here
    // after the time has passed.
    const MedalReward& reward = visit.get<IslandPrizesMgr>().forMedals;
    visit.get<IslandPrizesMgr>().viewForMedals({TakeDaily::forMedals});
    visit.wait();
    visit.open("app.View.resIsland.IslandMedalDailyRewardView");
    const std::int64_t before = reward.medal;
    visit.pass(period + 10);
    // Exactly one more: asking several times within the new period must not add another.
    EXPECT_EQ(reward.medal, before + 1);
}

// Another player comes while this one looks on. What he loses is booked at once, and the visit's end compares all
// books.
TEST(IslandPlay, ANewRivalStaysAsLongAsTheServerSays)
{
    Visit visit("islander");
    ResIslandMgr& islands = visit.get<ResIslandMgr>();
    const std::string gold = pointOf(visit, OCCUPIED_BY::eNpc, true);
    // Makes the two ways of counting differ: with 300 seconds counted from the earlier look only
    // about 100 would be left, counted from the change nearly all of them.
    visit.pass(200); // since he looked at the islands
    islands.changeRival(gold);
    visit.wait();
    EXPECT_NEAR(double(islands.changeLeft(gold)), 300, 3);
}

// Of a victory some servers tell nothing: its loot is what they had promised.
TEST(IslandPlay, OfARaidThatNobodyWatchesOnlyADefeatIsTold)
{
    Visit visit("islander");
    IslandRaidsMgr& raids = visit.get<IslandRaidsMgr>();
    raids.rush();
    visit.wait();
    // The target with the lowest strength, so that the raid can be expected to be won.
    const auto weakest = std::ranges::min_element(raids.targets->list, {}, [](auto& it) { return it.second.sword; });
    ASSERT_NE(weakest, raids.targets->list.end());
    // Copies the first promised reward, because the list of targets may change with the raid.
    const auto [letter, promised] = *weakest->second.reward.begin();
    ASSERT_GT(promised, 0);
    const std::int64_t before = visit.game().user.getItem(letter);
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) -> UnsteadyLine::Mishap {
        if (!request.url.ends_with("AttackAction.attack"))
            return {};
        return {.retold = [](const std::string& body) {
            Value reply = Value::parse(body);
            // Takes out the result and the loot, so the client has only the promise to go by.
            for (const char* field : {"win", "item_list", "money"})
                reply["info"].erase(field);
            return reply.dump();
        }};
    };
    // Empty until the raid has been settled, which tells no answer yet from a defeat.
    std::optional<bool> won;
    raids.raid(weakest->first, raids, [&](std::optional<bool> result) { won = result; });
    visit.waitFor("the raid", [&] { return won.has_value(); });
    EXPECT_TRUE(*won);
    EXPECT_EQ(visit.game().user.getItem(letter), before + promised);
}

TEST(IslandPlay, WhoIsRaidedHearsOfItAndKnowsWhatHeHasLost)
{
    Visit visit("islander");
    ResIslandMgr& islands = visit.get<ResIslandMgr>();
    const std::int64_t medals = islands.island.medal;
    int heard = 0;
    visit.game().broadcast.onData(visit.game(), int(SOCKET_STP::ISL_ATTACKED), [&](const Value&) { ++heard; });
    // Raids come at times that the test doesn't set, so hours are passed until one is heard of, 40
    // at the most.
    for (int hours = 0; hours < 40 && heard == 0; ++hours)
        visit.pass(3600);
    EXPECT_GT(heard, 0);
    visit.wait(2);
    // Equal is allowed, because a raid may be beaten off and cost him nothing.
    EXPECT_LE(islands.island.medal, medals);
}

}

}
