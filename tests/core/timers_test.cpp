/*
 * Checks named countdown timers, delayed calls and the server's clock, with a Clock moved by hand.
 * Listeners write what they are told into one string, which the tests take and compare after
 * letting time pass. A timer lives as long as an Owner holds it, and time spent in the background
 * is made up for on return.
 */
#include "core/log.h"
#include "core/timers.h"

#include <gtest/gtest.h>

namespace vq
{

class TimersTest : public testing::Test
{
protected:
    // Writes "counts left/seconds elapsed" for each event, or "on" for a timer without end.
    Timers::Listener note()
    {
        return [this](const TimerEvent& event) {
            told += event.counts == Timers::forever ? "on " : fmt::format("{}/{:g} ", event.counts, event.elapsed);
        };
    }
    void pass(double seconds, double frame = 0.1)
    {
        // Half a frame of tolerance keeps rounding errors in the sum from adding or losing a
        // frame: one second is ten frames of 0.1.
        for (double t = 0; t < seconds - frame / 2; t += frame) {
            clock.advance(frame);
            timers.update();
        }
    }
    // Empties the string, so each check sees only what came since the last one.
    std::string took() { return std::exchange(told, {}); }

    Clock clock{1000};
    // Needs the clock above it, and stands before owner so that the owner ends first.
    Timers timers{clock};
    Owner owner;
    std::string told;
};

TEST_F(TimersTest, countsDownTellsItsEndAndIsGone)
{
    timers.start(owner, "build", 3, 1, note(), {.fireNow = true});
    EXPECT_EQ(took(), "3/0 ");
    pass(3.05);
    // The last tick is 0/1 and the end follows as a separate 0/0.
    EXPECT_EQ(took(), "2/1 1/1 0/1 0/0 ");
    EXPECT_EQ(timers.getCountDown("build").counts, 0);
    pass(3);
    EXPECT_EQ(took(), "");
    timers.start(owner, "build", 3, 1, note());
    // One frame of 60 seconds must still tell each tick separately.
    pass(60, 60);
    EXPECT_EQ(took(), "2/1 1/1 0/1 0/0 ") << "a slow frame loses no tick";
}

TEST_F(TimersTest, whatIsOverAlreadyEndsAtOnce)
{
    // A count below zero gives only the end, with no tick before it.
    timers.start(owner, "build", -3, 1, note());
    pass(5);
    EXPECT_EQ(took(), "0/0 ");
    timers.start(owner, "build", 3, 1, note());
    timers.setCountDown("build", -1);
    pass(5);
    EXPECT_EQ(took(), "0/0 ");
}

TEST_F(TimersTest, itsOwnEndMayStartItAgain)
{
    int rounds = 0;
    std::function<void(const TimerEvent&)> again = [&](const TimerEvent& event) {
        // Elapsed 0 tells the end from the last tick, which also has no counts left. The third end
        // starts nothing.
        if (event.counts == 0 && event.elapsed == 0 && ++rounds < 3)
            timers.start(owner, "chat", 1, 1, again);
    };
    timers.start(owner, "chat", 1, 1, again);
    pass(10);
    EXPECT_EQ(rounds, 3);
}

TEST_F(TimersTest, anotherHolderMayGoWithTheListenerThatIsReplaced)
{
    auto other = std::make_shared<Owner>();
    timers.start(owner, "mail", 9, 1, [other](const TimerEvent&) {});
    timers.start(*other, "mail", 9, 1);
    // From here the first listener alone keeps this Owner alive. Replacing that listener destroys
    // the Owner, which gives up its hold while start is still at work on the same timer.
    other.reset();
    timers.start(owner, "mail", 1, 1, note());
    pass(1);
    EXPECT_EQ(took(), "0/1 0/0 ");
}

TEST_F(TimersTest, endsWithItsLastHolder)
{
    Owner other, watcher;
    timers.start(owner, "stamina", Timers::forever, 1, note());
    timers.start(other, "stamina", Timers::forever, 1);
    // Listening doesn't hold the timer: once both holders are gone, the watcher hears nothing
    // more.
    timers.listen(watcher, "stamina", [this](const TimerEvent&) { told += "watched "; });
    timers.start(owner, "mail", Timers::forever, 1, [this](const TimerEvent&) { told += "mail "; });
    pass(1);
    EXPECT_EQ(took(), "mail on watched ");
    timers.stop("stamina", owner);
    pass(1);
    EXPECT_EQ(took(), "mail watched ") << "its listener went, the timer and other timers' listeners stay";
    other.end();
    pass(1);
    EXPECT_EQ(took(), "mail ");
}

TEST_F(TimersTest, anAbsenceIsToldOnceAndALongOneStartsTheGameAnew)
{
    // 600 seconds away is the limit at which the game no longer goes on, unless ignoreForeground
    // was called before leaving.
    const std::tuple<double, bool, bool> cases[] = {{599, false, true}, {600, false, false}, {600, true, true}};
    for (const auto& [away, paying, goesOn] : cases) {
        if (paying)
            timers.ignoreForeground();
        timers.enterBackground();
        clock.advance(away);
        EXPECT_EQ(timers.enterForeground(), goesOn) << away;
    }

    timers.start(owner, "queue", 10, 3, note());
    pass(1);
    timers.enterBackground();
    clock.advance(10);
    EXPECT_TRUE(timers.enterForeground());
    // Of 10 * 3 seconds 11 have passed. The 19 left are 4 until the next tick and five more ticks
    // of 3, and the whole absence is told as one event.
    EXPECT_EQ(took(), "6/10 ");
    EXPECT_NEAR(timers.getCountDown("queue").untilTick, 4, 1e-6);
    timers.enterBackground();
    // Longer than the 19 seconds left, so only the end is told.
    clock.advance(100);
    EXPECT_TRUE(timers.enterForeground());
    EXPECT_EQ(took(), "0/0 ");

    timers.enterBackground();
    clock.advance(300);
    timers.enterBackground();
    // Started 300 seconds into the absence, so just the 5 that follow count against it.
    timers.start(owner, "late", 100, 1, note());
    clock.advance(5);
    EXPECT_TRUE(timers.enterForeground());
    EXPECT_EQ(took(), "95/5 ") << "it has missed only what came after its start";
}

TEST_F(TimersTest, anAbsenceEndsNoTimerBeforeItsTime)
{
    // The update lets the frame after the return tell whatever is due by then.
    const auto away = [this](double seconds) {
        timers.enterBackground();
        clock.advance(seconds);
        EXPECT_TRUE(timers.enterForeground());
        timers.update();
    };
    timers.start(owner, "feast", 3, 100, note());
    away(2);
    EXPECT_EQ(timers.getCountDown("feast").counts, 3);
    away(99);
    EXPECT_EQ(took(), "2/1 ") << "the one tick that fell into it";
    away(150);
    EXPECT_EQ(took(), "1/150 ");
    // 2 + 99 + 150 = 251 of 300 seconds are over, which leaves 49 in the last count.
    EXPECT_NEAR(timers.getCountDown("feast").untilTick, 49, 1e-6);
}

TEST_F(TimersTest, delayedCallsComeOnceInOrderUnlessTheirOwnerEnds)
{
    Owner gone;
    // Asked for first but due second. Both fall into one frame, so they must be ordered by their
    // time and not by the order of the calls.
    timers.performWithDelay(
        owner, [this] { told += "b"; }, 2);
    timers.performWithDelay(
        owner, [this] { told += "a"; }, 1);
    timers.performWithDelay(
        gone, [this] { told += "x"; }, 1);
    gone.end();
    pass(5, 5);
    EXPECT_EQ(took(), "ab");
    // Outlives last, so the Owner goes only while these timers are being destroyed.
    Timers others(clock);
    auto last = std::make_shared<Owner>();
    others.performWithDelay(
        *last, [last] {}, 9); // the step keeps its own owner until the timers go
}

TEST(ServerTime, runsOnFromTheLastReply)
{
    Clock clock(50);
    ServerTime server(clock);
    EXPECT_EQ(server.now(), 50);
    server.reset(1000);
    clock.advance(5);
    EXPECT_EQ(server.now(), 1005);
    clock.advance(0.5);
    // The reply matches the second already reckoned, so the half second is kept and time doesn't
    // jump back. A reply of 1004 disagrees and is taken as it is.
    server.reset(1005);
    EXPECT_EQ(server.now(), 1005.5) << "the server tells whole seconds";
    server.reset(1004);
    EXPECT_EQ(server.now(), 1004);
    server.reset(2000);
    // This is the distance from the first reply, 1000, not from the previous one, 1004, nor from
    // the local clock.
    EXPECT_EQ(server.difference(), 1000);
}

}
