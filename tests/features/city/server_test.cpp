/*
 * Plays requests against a server inside the test and checks its answers, its prices and the state
 * it keeps. A test logs in with comeAs first, since the other helpers speak through that player.
 * act keeps the whole reply and returns its message, while held and building ask the server again,
 * so they show what it has stored. Requests within a test build on each other, and pass moves the
 * time on between them, so their order matters.
 */
#include "city/rules/town.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// What the server lets a player do with his city, and what it doesn't.
class CityServer : public testing::Test
{
protected:
    // Takes the place of the player before, while the server stays the same, so one test can play
    // two accounts in turn.
    void comeAs(const std::string& account) { player.emplace(server, account); }
    std::string act(const std::string& action, TestPlayer::Params params = {})
    {
        reply = player->call("BuildingAction." + action, std::move(params));
        return reply["msg"];
    }
    void pass(int seconds) { player->call("TestAction.pass", {{"seconds", std::to_string(seconds)}}); }
    Value account() { return player->call("IndexAction.run")["info"]; }
    std::int64_t held(const char* letter) { return account()["user_info"]["score"][letter]; }
    Value building(const std::string& slot) { return account()["maincity"]["building_list"][slot]; }

    TestServer server;
    std::optional<TestPlayer> player;
    Value reply;
};

TEST_F(CityServer, BuildsOnlyWhatFitsTheSlotTheCastleAndTheCrew)
{
    comeAs("");
    // The rows build on each other. Slot 69 has to stay empty up to the seventh row, which fills
    // it; the eighth then finds it taken, and the ninth, on another slot, finds the crew at work.
    const struct {
        const char *kind, *slot, *queue, *answer;
    } orders[] = {
        {"B3", "41", "1", "msg_code_1"},         // a sawmill among the barracks
        {"B3", "61", "1", "word_constructionU"}, // ground of castle 8
        {"B4", "69", "1", "city_no_more"},       // the quarry comes with castle 2
        {"B22", "20", "1", "city_no_more"},      // there is a forge
        {"B99", "69", "1", "msg_code_1"},
        {"B3", "69", "2", "castle_name_B3"}, // no second crew
        {"B3", "69", "1", "success"},
        {"B6", "69", "1", "msg_code_1"}, // taken
        {"B6", "70", "1", "city_busy"},
    };
    for (const auto& order : orders)
        EXPECT_EQ(act("add", {{"build_id", order.kind}, {"index", order.slot}, {"queue", order.queue}}), order.answer)
            << order.kind << " on " << order.slot;
    EXPECT_EQ(held("R"), 1900);
}

TEST_F(CityServer, DiamondsBuyResourcesAndTimeButNoConditions)
{
    comeAs("");
    EXPECT_EQ(act("immediatelyBuildingUpgrade", {{"build_idu", "1"}, {"type", "3"}}), "city_condition_unmet");
    comeAs("city_young");
    const std::int64_t diamonds = held("D");
    // Level 7 of the wall: 19k wood, 15k stone, 9.4k iron and 1000 seconds; he has 11k, 6k and 2.5k.
    ASSERT_EQ(act("immediatelyBuildingUpgrade", {{"build_idu", "2"}, {"type", "3"}}), "success");
    // One term for each lack: 19k - 11k of wood gives 8, 15k - 6k of stone 9, 9.4k - 2.5k of iron
    // 7, and the 1000 seconds give 15.
    EXPECT_EQ(diamonds - held("D"), 8 + 9 + 7 + 15);
    EXPECT_EQ(held("W"), 0);
    EXPECT_EQ(building("2")["build_lv"], 7);
}

TEST_F(CityServer, ABuildingIsFinishedForNothingOnlyNearItsEnd)
{
    comeAs("lord60");
    ASSERT_EQ(act("buildingUpgrade", {{"build_idu", "2"}, {"queue", "1"}}), "success");
    const int takes = reply["info"]["end_time"].get<int>() - reply["time"].get<int>();
    EXPECT_EQ(act("freeBuild", {{"queue", "1"}}), "city_not_free_yet");
    EXPECT_EQ(act("immediatelyBuildingUpgrade", {{"build_idu", "2"}, {"type", "3"}}), "city_busy");
    // Leaves 200 seconds of the job, few enough for the freeBuild that was refused at its start.
    pass(takes - 200);
    EXPECT_EQ(act("freeBuild", {{"queue", "1"}}), "success");
    // A new job on the same queue shows that the free finish has released the crew.
    EXPECT_EQ(act("buildingUpgrade", {{"build_idu", "3"}, {"queue", "1"}}), "success");
}

TEST_F(CityServer, AnOrderToFinishThatComesAMomentTooLateBuysNoNextLevel)
{
    comeAs("city_busy");
    std::string slot;
    // A copy from before the time is moved, so the study's id and end can still be read once it is
    // over.
    const Value buildings = account()["maincity"]["building_list"];
    for (const auto& [number, its] : buildings.items())
        if (its["build_id"] == BuildId::institute)
            slot = number;
    const std::string study = buildings[slot]["tech_id"];
    const auto level = [&] { return account()["techView"]["tech"][study].get<int>(); };
    const TestPlayer::Params now{{"build_idu", slot}, {"tech_id", study}};
    // Goes exactly to the second at which the study ends, so the order below arrives when there is
    // nothing left to finish.
    pass(buildings[slot]["end_time"].get<int>() - player->call("UserAction.getMainCity")["time"].get<int>());
    const std::int64_t diamonds = held("D");
    const int reached = level();
    EXPECT_EQ(act("immediatelyStudyTech", now), "city_just_done");
    EXPECT_EQ(level(), reached);
    EXPECT_EQ(held("D"), diamonds);
    pass(10);
    EXPECT_EQ(act("immediatelyStudyTech", now), "success");
    EXPECT_EQ(level(), reached + 1);
    // Starts a study, which doesn't raise the level yet. The next order ends it at reached + 2,
    // and the one after that buys reached + 3 with no study running.
    EXPECT_EQ(act("studyTech", now), "success");
    EXPECT_EQ(act("immediatelyStudyTech", now), "success") << "finishes it";
    EXPECT_EQ(act("immediatelyStudyTech", now), "success") << "and buys the next one, without a wait";
    EXPECT_EQ(level(), reached + 3);
}

TEST_F(CityServer, AProducerFillsUpToItsLimitAndTwiceAsFastWithItsBuff)
{
    comeAs("");
    ASSERT_EQ(act("add", {{"build_id", "B3"}, {"index", "69"}, {"quick", "1"}}), "success");
    // Gives what one harvest adds to the wood after the wait. The list names slot 69 twice, and an
    // hour must still bring 900.
    const auto harvestAfter = [&](int seconds) {
        const std::int64_t before = held("W");
        pass(seconds);
        EXPECT_EQ(act("win", {{"build_list", "[69,69]"}}), "success");
        return double(held("W") - before);
    };
    EXPECT_NEAR(harvestAfter(3600), 900, 3);
    // Twenty hours at 900 would make 18,000, so 9,000 is the limit. A full building gains nothing
    // in the moments between requests, which is why this check needs no tolerance.
    EXPECT_EQ(harvestAfter(20 * 3600), 9000);
    ASSERT_EQ(act("buildUseItem", {{"item_id", "RESG2"}, {"type", "4"}}), "msg_code_2");
    EXPECT_EQ(act("win", {{"build_list", "[1]"}}), "msg_code_1");

    comeAs("lord60");
    ASSERT_EQ(act("win", {{"build_list", "[69]"}}), "success");
    const double plain = harvestAfter(3600);
    ASSERT_EQ(act("buildUseItem", {{"item_id", "RESG2"}, {"type", "4"}}), "success");
    // The speed is per second, hence the 3600 in both checks below.
    const double buff = building("69")["effect"]["buff"]["p_speed"];
    EXPECT_NEAR(harvestAfter(3600), plain + buff * 3600, 50);
    EXPECT_GT(buff * 3600, 0.8 * plain);
}

TEST_F(CityServer, RefusesWhatNoHonestClientAsks)
{
    comeAs("city_busy");
    const Value before = account()["soldier_list"];
    const struct {
        const char* action;
        TestPlayer::Params params;
    } requests[] = {
        {"trainSoldier", {{"build_idu", "43"}, {"soldier_id", "S3"}, {"num_soldier", "-5"}}},
        {"trainSoldier", {{"build_idu", "43"}, {"soldier_id", "S3"}, {"num_soldier", "2000000000"}}},
        {"trainSoldier", {{"build_idu", "43"}, {"soldier_id", "S18"}, {"num_soldier", "1"}}}, // locked
        {"trainSoldier", {{"build_idu", "43"}, {"soldier_id", "S1"}, {"num_soldier", "1"}}},  // not in the stables
        {"trainSoldier", {{"build_idu", "41"}, {"soldier_id", "S1"}, {"num_soldier", "1"}}},  // one batch at a time
        {"finishTrain", {{"build_idu", "41"}}},
        {"finishCure", {{"build_idu", "46"}, {"type", "0"}}},
        {"finishCure", {{"build_idu", "1"}, {"type", "1"}}},
        {"fireSoldier", {{"soldier_id", "S1"}, {"num_soldier", "-1"}}},
        {"fireSoldier", {{"soldier_id", "S1"}, {"num_soldier", "1"}, {"type", "1"}}},
        {"soldierLvUp", {{"build_idu", "45"}, {"soldier_id", "S6"}, {"type", "1"}}},
        {"studyTech", {{"build_idu", "27"}, {"tech_id", "TC3"}}},
        {"buildUseItem", {{"item_id", "SPDR1"}, {"type", "2"}, {"build_idu", "41"}}},
        {"buildUseItem", {{"item_id", "SPD1"}, {"type", "2"}, {"build_idu", "41"}, {"num_item", "-3"}}},
        {"buildUseItem", {{"item_id", "SPD1"}, {"type", "77"}, {"build_idu", "41"}}},
        {"move", {{"build_idu", "1"}, {"index", "2"}}},
        {"move", {{"build_idu", "41"}, {"index", "20"}}},
        {"agreeDelet", {{"build_idu", "41"}}},
        {"expPoolUse", {{"hero_idu", "H1"}, {"cost", "999999999999"}}},
    };
    for (const auto& [action, params] : requests) {
        const std::string answer = act(action, params);
        // The wording of a refusal is left open here, so a different message does not break the
        // test; besides success, msg_code_6 is the one answer that fails.
        EXPECT_TRUE(answer != "success" && answer != "msg_code_6") << action << " " << Value(params) << ": " << answer;
    }
    // A refusal is not enough by itself: the troops must also be as they were before the first
    // request.
    EXPECT_EQ(account()["soldier_list"], before);
}

}

}
