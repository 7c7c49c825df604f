/*
 * Tests the timed gift boxes, first the pure timing in checkKingBoxState(), then the rules of
 * taking boxes against a TestServer. The KingGifts fixture puts two lords at the start of a gift
 * period, and pass() moves the server's clock instead of waiting. A test finds a box by type,
 * calls pickUp, abandBox or getBox with its bid, and reads the msg that grants or refuses.
 */
#include "core/days.h"
#include "hub/rules/gifts.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

TEST(GiftPeriods, AreAnnouncedTenMinutesAheadAndRunUntilTheirEnd)
{
    using enum GiftState::Phase;
    const GiftPeriods periods{{1, {1000, 1900, {{10, 400}}}}, {2, {5000, 5900, {{10, 4400}}}}};
    // Here until is the moment the phase next changes: at 0 it is 400, ten minutes before the
    // start at 1000, and after the last period it is 0. A start belongs to its phase and an end
    // does not, so 1900 is already none.
    const std::tuple<double, GiftState::Phase, int> cases[] = {
        {0, none, 400},     {400, coming, 1000},  {1000, running, 1900}, {1899, running, 1900},
        {1900, none, 4400}, {4999, coming, 5000}, {5900, none, 0}};
    for (const auto& [now, phase, until] : cases) {
        EXPECT_EQ(checkKingBoxState(periods, now).phase, phase) << now;
        EXPECT_EQ(checkKingBoxState(periods, now).until, until) << now;
    }
}

// Two lords at the beginning of tomorrow's first period.
struct KingGifts : testing::Test {
    KingGifts()
    {
        // A day is added so that the clock moves forward even if today's period is over: with
        // start 36000 and time 50000 it moves by secondsADay - 13999, one second into the period.
        const Value reply = anne.call("IndexAction.run");
        pass(reply["info"]["king_box_time"]["1"]["start"].get<std::int64_t>() + secondsADay -
             reply["time"].get<std::int64_t>() + 1);
    }

    void pass(std::int64_t seconds)
    {
        anne.call("TestAction.pass", {{"seconds", std::to_string(seconds)}});
        anne.signIn();
        ben.signIn();
    }
    static std::map<int, KingBox> boxes(TestPlayer& lord)
    {
        return *readWire<KingBoxes>(lord.call("FeedAction.kingBoxView")["info"]).box;
    }
    int anyOfType(int type)
    {
        for (const auto& [bid, box] : boxes(anne))
            if (box.type == type)
                return bid;
        throw Error("no such box");
    }
    static Value ask(TestPlayer& lord, const std::string& what, int bid)
    {
        return lord.call("FeedAction." + what, {{"bid", std::to_string(bid)}});
    }

    TestServer server;
    TestPlayer anne{server}, ben{server};
};

TEST_F(KingGifts, APlainBoxGoesToWhoComesFirst)
{
    std::set<int> places;
    for (const auto& [bid, box] : boxes(anne))
        EXPECT_TRUE(places.insert(box.pid).second) << "two boxes stand at " << box.pid.get();
    const int bid = anyOfType(1);
    EXPECT_EQ(ask(anne, "getBox", bid)["info"]["reward_list"], Value({{"SPDB1", 3}}));
    EXPECT_EQ(ask(anne, "getBox", bid)["msg"], "kingGift_gone");
    EXPECT_EQ(ask(ben, "getBox", bid)["msg"], "kingGift_gone");
    EXPECT_FALSE(boxes(ben).contains(bid));
}

TEST_F(KingGifts, AFullBoxOpensEarlyAndGivesAllTiersToEachWhoWaits)
{
    TestPlayer carl(server), dora(server);
    const int bid = anyOfType(2);
    EXPECT_EQ(ask(anne, "getBox", bid)["msg"], "kingGift_early") << "she hasn't picked it up";
    ask(anne, "pickUp", bid);
    EXPECT_EQ(ask(anne, "pickUp", bid)["info"]["num"], 1) << "nobody counts twice";
    EXPECT_EQ(ask(anne, "getBox", bid)["msg"], "kingGift_early");
    ask(ben, "pickUp", bid);
    // Carl is the third to wait, which fills the box: dora is turned away, and those who wait may
    // open it before its time.
    ask(carl, "pickUp", bid);
    EXPECT_EQ(ask(dora, "pickUp", bid)["msg"], "kingGift_full");
    for (TestPlayer* lord : {&anne, &ben})
        EXPECT_EQ(ask(*lord, "getBox", bid)["info"]["reward_list"], Value({{"RES4", 2}, {"MT2", 50}}));
    EXPECT_EQ(ask(anne, "getBox", bid)["msg"], "kingGift_gone");
    EXPECT_TRUE(boxes(carl).contains(bid));
    EXPECT_FALSE(boxes(dora).contains(bid));
}

TEST_F(KingGifts, WhoLeavesGivesUpHisShareAndWhoWaitsOutlastsThePeriod)
{
    const int bid = anyOfType(4), other = anyOfType(1);
    ask(anne, "pickUp", bid);
    ask(ben, "pickUp", bid);
    ask(ben, "abandBox", bid);
    EXPECT_EQ(boxes(ben).at(bid).num, 1);
    // Runs past the period's end, which empties the list. Anne still waits, so her box pays, while
    // ben has given up his claim.
    pass(1000);
    EXPECT_TRUE(boxes(anne).empty());
    EXPECT_EQ(ask(anne, "getBox", other)["msg"], "kingGift_gone");
    EXPECT_EQ(ask(ben, "getBox", bid)["msg"], "kingGift_gone");
    EXPECT_EQ(ask(anne, "getBox", bid)["msg"], "success");
}

TEST_F(KingGifts, WhoVanishesMakesRoomAndNobodyWaitsAtTwo)
{
    const int bid = anyOfType(4), other = anyOfType(2);
    ask(anne, "pickUp", bid);
    pass(240); // by now passers-by may have filled it
    // Anne let 240 pass without taking the box, so ben is counted as the first, and for her it is
    // too early again.
    EXPECT_EQ(ask(ben, "pickUp", bid)["info"]["num"], 1);
    EXPECT_EQ(ask(anne, "getBox", bid)["msg"], "kingGift_early");

    // Picking up a second box gives up the first, so its count falls to 0 and the 130 count
    // towards the other alone.
    ask(ben, "pickUp", other);
    EXPECT_EQ(boxes(anne).at(bid).num, 0);
    pass(130);
    EXPECT_EQ(ask(ben, "getBox", bid)["msg"], "kingGift_early");
    EXPECT_EQ(ask(ben, "getBox", other)["msg"], "success");
}

TEST_F(KingGifts, TwelveADay)
{
    constexpr int waitAt[] = {0, 30, 60, 120}; // by type
    int taken = 0, waited = 0;
    for (const int pause : {0, 8 * 3600}) {
        pass(pause);
        for (const auto& [bid, box] : boxes(anne)) {
            const int wait = waitAt[box.type - 1];
            ask(anne, "pickUp", bid);
            pass(wait);
            waited += wait;
            taken += ask(anne, "getBox", bid)["msg"] == "success";
        }
    }
    EXPECT_EQ(taken, 12);
    // The 8 hours, the waits and this step make 24 hours together, so the same time of the next
    // day is reached and boxes can be taken again.
    pass(16 * 3600 - waited);
    EXPECT_EQ(ask(anne, "getBox", anyOfType(1))["msg"], "success");
}

}

}
