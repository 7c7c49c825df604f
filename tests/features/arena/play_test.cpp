/*
 * Plays the arena as a player would, by taps on views, against a server that runs along with the
 * visit. Each test starts from a named player, opens the arena and compares the managers' state,
 * the books and the open views with what the taps should have led to. Where a rare event is
 * needed, the test adds or replaces an action of the server before it is called. Fights go through
 * choosing a rival, starting, watching the result and closing it.
 */
#include "server/engine/server.h"
#include "seven_day/model/seven_day_mgr.h"
#include "tour/arena_steps.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(ArenaPlay, AVictoryRaisesThePlayerAndHisTasksAndLeadsBack)
{
    Visit visit("lord60");
    Books& books = visit.game().books;
    const auto& arena = visit.get<ArenaMgr>();
    askTheArenaMaster(visit);
    // Zero stands for no place on the ladder yet.
    EXPECT_EQ(arena.ownRank(), 0);
    // Taken before the fight, since the victory gives the player this place and a new list.
    const int best = arenaOpponents(arena).front().rank;
    tapFighter(visit, best);
    startFight(visit);
    watchResult(visit);
    visit.tap("close");
    awaitView(visit, arenaMain);
    EXPECT_EQ(arena.ownRank(), best);
    EXPECT_EQ(arena.getAttackNums(), 9);
    EXPECT_EQ(books.count("ASC"), 50);
    EXPECT_EQ(visit.game().user.actorInfo.arena_attack_win.get(), 1);
    // The tasks that ask for a rank must have heard of the new place, not merely the arena's own
    // manager.
    for (const auto& [id, task] : books.table<SevenDayTask>())
        if (task.task_ck_type == CheckType::arenaRank)
            EXPECT_EQ(visit.get<SevenDayTaskMgr>().event(task.flag()).task_info.of(task), best) << id;

    visit.tap("log");
    EXPECT_TRUE(visit.find("battles/0/play"));
    visit.tap("frame_close");
    visit.tap("back");
    EXPECT_FALSE(visit.views().get(arenaMain));
}

TEST(ArenaPlay, WhoHasMovedOnIsNotFoughtAndTheListIsNew)
{
    Visit visit("lord60");
    openArena(visit);
    const int place = arenaOpponents(visit.get<ArenaMgr>()).front().rank;
    tapFighter(visit, place);
    visit.server().extend([](server::Actions& actions) {
        // Answers as the server does when the rival is no longer to be met at that place, whatever
        // the ladder really looks like.
        actions.on("AttackAction.attackPreInfo", [](server::Call& call) { call.refuse("msg_code_817"); });
    });
    visit.tap("duel", 2);
    EXPECT_EQ(visit.views().top()->path(), arenaMain);
}

TEST(ArenaPlay, SomebodyElsesClimbIsToldAndLeavesThePlayersPreparationsAlone)
{
    Visit visit("gladiator");
    openArena(visit);
    // Pushes the news to the caller himself, so the test can set it off at a moment of its choice.
    visit.server().extend([](server::Actions& actions) {
        actions.on("Test.climb",
                   [](server::Call& call) { call.push(call.uid(), SOCKET_STP::ARENA_REFRESH, Value::object()); });
    });
    tapFighter(visit, arenaOpponents(visit.get<ArenaMgr>()).front().rank);
    const std::string before = visit.views().top()->path();
    // The comparison at the end would show nothing if the player were still in the main window
    // here.
    EXPECT_NE(before, arenaMain);
    visit.ask("Test.climb");
    visit.waitFor("the news", [&] { return visit.findText("arena_tips32"); });
    EXPECT_EQ(visit.views().top()->path(), before);
}

TEST(ArenaPlay, TheEveningsBellClosesTheWindow)
{
    Visit visit("gladiator");
    openArena(visit);
    // Two seconds past the time of settling, so that it has surely been reached.
    visit.pass(visit.get<ArenaMgr>().settles->value() - visit.game().serverTime.now() + 2);
    visit.wait();
    EXPECT_TRUE(visit.findText("arena_tips16"));
    visit.tap("frame_close");
    EXPECT_FALSE(visit.views().get(arenaMain));
}

TEST(ArenaPlay, InTheArenaOfAllWorldsTheChosenOneIsAttacked)
{
    Visit visit("gladiator");
    openArena(visit, true);
    const auto& arena = visit.get<CrossArenaMgr>();
    // Stops the test here if the list is wrong, since the next step reads its first entry.
    ASSERT_EQ(arena.opponents->size(), 4u);
    // The rivals are sorted by place, so the first is the best one.
    const int best = arena.opponents->begin()->first;
    visit.tap(fmt::format("opponents/{}", best));
    visit.tap("attack");
    startFight(visit);
    watchResult(visit);
    // The order must carry the place that was tapped, as text.
    EXPECT_EQ(visit.get<UserBattleMgr>().last()->request.order.b_id, std::to_string(best));
    visit.tap("close");
    awaitView(visit, crossArenaMain);
    EXPECT_EQ(arena.getAttackNums(), 4);
}

}

}
