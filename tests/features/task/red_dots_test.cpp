/*
 * Gives one lord things step by step and checks after each gift that the red dots agree with their
 * conditions. A gift goes to the server and into the client's books, a short wait lets the dots
 * follow, and then each row's condition is asked afresh and compared with the state that its dots
 * show.
 */
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

// A dot whose row doesn't watch all that its condition reads lags behind that condition.
void expectNoDotLags(Visit& visit, const std::string& after)
{
    Game& game = visit.game();
    visit.wait(0.05);
    for (const RedDotRow& row : game.device.features.redDots) {
        // A condition answers for one dot, which is then named by extId, or with an object that
        // names several. A plain answer is wrapped into an object of one entry, so that both kinds
        // go through the same loop.
        const Value answer = row.condition(game);
        const Value byName = answer.is_object() ? answer : Value{{row.extId, answer}};
        for (const auto& [name, lit] : byName.items())
            EXPECT_EQ(game.redDots.state(row.id, name).get(), lit == true || lit == 1)
                << wordsOf(row.id)[std::size_t(row.id)] << ' ' << name << " after " << after;
    }
}

// On both sides.
void give(Visit& visit, const Items& things)
{
    visit.ask("TestAction.grant", {{"items", things}});
    visit.game().books.change([&](Ledger& me) { me.grant(things); });
}

TEST(RedDotsOfAllFeatures, followTheBagAndTheLevelByThemselves)
{
    Visit visit("recruit");
    const auto isLit = [&](RedDot id, const char* name = "") { return visit.game().redDots.state(id, name).get(); };
    const auto lights = [&](const Items& things, RedDot id, const char* name = "") {
        const std::string what = things.begin()->first;
        // Agreement alone would also hold if dot and condition both stayed dark, so the dot must
        // be dark before the gift and lit after it.
        EXPECT_FALSE(isLit(id, name)) << "before " << what;
        give(visit, things);
        expectNoDotLags(visit, what);
        EXPECT_TRUE(isLit(id, name)) << "after " << what;
    };
    expectNoDotLags(visit, "the way in");
    lights({{"H16S", 200}}, RedDot::HERO_CALL, "H16");
    lights({{"H21S", 200}}, RedDot::HERO_UP_STAR, "H21");
    lights({{"MR1_1", 9}, {"MR1_2", 9}, {"MR1_4", 9}}, RedDot::HERO_RANK);
    lights({{"EXPL", 20'000}}, RedDot::REWARD_TASK, "task_rwd_daily");
    lights({{"MT4", 500}}, RedDot::LORD_MOUNT, "train");
    for (const char* thing : {"MT1", "MT2", "MT3", "FS1", "FS2", "FS4", "SF", "MTIT2_501", "G", "D"}) {
        give(visit, {{thing, 5000}});
        expectNoDotLags(visit, thing);
    }
}

}
}
