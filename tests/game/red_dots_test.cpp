/*
 * Checks when red dots light up, by feeding the game rows whose conditions read an Observable that
 * the test holds. A test adds its rows, enters the city, changes the observable, lets a moment
 * pass and then reads the state. The pause matters: changes are gathered and the condition is
 * asked later, not at the moment of the write.
 */
#include "game/game_fixture.h"
#include "game/plot_event.h"

namespace vq
{
namespace
{

class RedDotsTest : public GameTest
{
protected:
    // A row whose condition gives `answer`, and which follows it.
    void row(RedDot id, const std::string& extId, const Observable<Value>& answer)
    {
        // The condition counts its calls in `asked`, so a test can tell a fresh question from a
        // remembered answer. Besides the observable, the row also watches the event "news".
        features.redDots.push_back({id, extId,
                                    [this, &answer](Game&) {
                                        ++asked;
                                        return answer.get();
                                    },
                                    [&answer](Game&, RedDotWatch& watch) { watch.on(answer).on("news"); }});
    }
    void enterCity()
    {
        // A test may have started the game itself to look at it before the city is entered; then
        // only the event is sent.
        if (!game)
            start();
        game->events.dispatchEvent({PlotEvent::EnterCity});
        pass(0.05);
    }
    bool lit(RedDot id, const std::string& extId = {}) { return game->redDots.state(id, extId); }

    int asked = 0;
};

TEST_F(RedDotsTest, noAnswerDarkensAllThatARowHadLit)
{
    // With an empty extId in the row, an object as answer lights things by their keys: here "H1",
    // and with it the id as a whole.
    Observable<Value> answer{Value{{"H1", true}}};
    row(RedDot::HERO_CALL, "", answer);
    enterCity();
    ASSERT_TRUE(lit(RedDot::HERO_CALL, "H1"));
    answer = Value();
    pass(0.05);
    EXPECT_FALSE(lit(RedDot::HERO_CALL) || lit(RedDot::HERO_CALL, "H1"));
    EXPECT_EQ(device->log.faults(), 0);
}

TEST_F(RedDotsTest, onlyOneIsLit)
{
    struct Case {
        Value answer;
        bool lit;
    };
    // True and 1 light the dot, also as "1" or 1.0; 2 and "2" don't. The lit cases after the first
    // each follow a dark one, so the dot really has to change.
    const Case cases[] = {{true, true}, {false, false}, {1, true},   {0, false},      {2, false},
                          {"1", true},  {"2", false},   {1.0, true}, {nullptr, false}};
    Observable<Value> answer;
    row(RedDot::LORD_SKL_UP, "", answer);
    start();
    answer = true;
    pass(0.05);
    EXPECT_FALSE(lit(RedDot::LORD_SKL_UP)) << "dark until the city is entered";
    EXPECT_EQ(asked, 0);
    enterCity();
    for (const Case& each : cases) {
        answer = each.answer;
        pass(0.05);
        EXPECT_EQ(lit(RedDot::LORD_SKL_UP), each.lit) << each.answer;
    }
}

TEST_F(RedDotsTest, anIdIsLitWhileAnyOfItsThingsIs)
{
    // Two rows share REWARD_TASK, one lit and one dark, while a single row answers for both
    // heroes. One lit thing is enough for the id.
    Observable<Value> plot{true}, heroes{Value{{"H1", 1}, {"H2", 0}}}, grow{false};
    row(RedDot::REWARD_TASK, "task_rwd_plot", plot);
    row(RedDot::REWARD_TASK, "task_rwd_grow", grow);
    row(RedDot::HERO_CALL, "", heroes);
    enterCity();
    EXPECT_TRUE(lit(RedDot::REWARD_TASK));
    EXPECT_FALSE(lit(RedDot::REWARD_TASK, "task_rwd_grow"));
    EXPECT_TRUE(lit(RedDot::HERO_CALL, "H1"));

    plot = false;
    heroes = Value{{"H3", true}};
    pass(0.05);
    EXPECT_FALSE(lit(RedDot::REWARD_TASK));
    EXPECT_FALSE(lit(RedDot::HERO_CALL, "H1")) << "a thing that is gone doesn't call";
    EXPECT_TRUE(lit(RedDot::HERO_CALL));
    heroes = Value::object();
    pass(0.05);
    EXPECT_FALSE(lit(RedDot::HERO_CALL));
}

TEST_F(RedDotsTest, anIdKeepsItsKind)
{
    Observable<Value> answer{true};
    // An id is either a single dot or a set of named ones. These two rows are each of the wrong
    // kind for their id, so neither lights anything, and asking the single one by name throws.
    row(RedDot::LORD_SKL_UP, "one of several", answer);
    row(RedDot::MAIL, "", answer);
    enterCity();
    EXPECT_FALSE(lit(RedDot::LORD_SKL_UP));
    EXPECT_FALSE(lit(RedDot::MAIL));
    EXPECT_THROW(lit(RedDot::LORD_SKL_UP, "one of several"), Error);
}

TEST_F(RedDotsTest, manyChangesAreOneQuestionAndOnlyANewAnswerIsTold)
{
    Observable<Value> answer{true};
    row(RedDot::MAIL, "1", answer);
    enterCity();
    enterCity();
    EXPECT_EQ(asked, 1) << "a second visit changes nothing";

    int told = 0;
    Owner owner;
    game->redDots.state(RedDot::MAIL).bindWrites(owner, [&](bool) { ++told; });
    // The writes run true, false, true, false, true and end where they began. With the event that
    // makes six reasons to ask, yet `asked` goes from 1 to 2, and the unchanged answer is not
    // written again.
    for (int i = 0; i < 5; ++i)
        answer = i % 2 == 0;
    game->events.dispatchEvent({"news"});
    pass(0.05);
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(told, 0);
}

}
}
