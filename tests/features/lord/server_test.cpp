/*
 * Puts requests about the lord, his things and his VIP time to a test server through signed-in
 * players, and checks what the server answers rather than what a window shows. Success or refusal
 * is read from "msg" and the resulting state from "info"; lordOf fetches the lord's view afresh at
 * each call, so a test can compare before and after. Tests that need an unusual account first
 * teach the server how to prepare it and then sign in under its name. Time is moved on by a
 * request as well, so that whole days go by within a test.
 */
#include "core/days.h"
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

void pass(TestPlayer& player, std::int64_t seconds)
{
    player.call("TestAction.pass", {{"seconds", std::to_string(seconds)}});
}

Value lordOf(TestPlayer& player)
{
    return player.call("LordAction.lordView").at("info");
}

// The bag is keyed by the single piece, while "id" names its kind, so a piece has to be looked up
// before a request can name it. The first piece of the kind is taken; if there is none the result
// is an empty key, which goes into the request as it is.
std::string keyOf(TestPlayer& player, const std::string& id)
{
    const Value bag = lordOf(player).at("equip_bag");
    for (const auto& [idu, piece] : bag.items())
        if (piece["id"] == id)
            return idu;
    return "";
}

}

TEST(LordServer, refusesWhatNoHonestClientAsks)
{
    TestServer server;
    TestPlayer lord(server, "lordSmith");
    // Taken before the table is built, as the keyOf calls in the table already ask the server for
    // the view.
    const Value before = lordOf(lord);
    const std::tuple<const char*, TestPlayer::Params, const char*> cases[] = {
        {"LordAction.setLordEquip", {{"equip_idu", "worn1"}}, "msg_code_1"},
        {"LordAction.setLordEquip", {{"equip_idu", keyOf(lord, "EQ6_1")}}, "lord_too_low"},
        {"LordAction.offLordEquip", {{"position", "8"}}, "msg_code_1"},
        {"BuildingAction.doForging", {{"equip_idu", "worn1"}, {"type", "1"}}, "forging_tips5"},
        {"BuildingAction.doForging", {{"equip_idu", "worn1"}, {"type", "2"}}, "msg_code_8"},
        {"BuildingAction.doForging", {{"equip_idu", "worn2"}, {"type", "3"}}, "msg_code_1"},
        {"BuildingAction.doForging",
         {{"equip_idu", keyOf(lord, "EQ4_1")}, {"type", "2"}, {"in_up", "1"}},
         "lord_too_low"},
        {"BuildingAction.doForging", {{"equip_idu", keyOf(lord, "EQ7_1")}, {"type", "2"}}, "forging_tips3"},
        {"LordAction.buyLordFashion", {{"fashion_id", "2002"}}, "msg_code_1"},
        {"LordAction.buyLordFashion", {{"fashion_id", "1004"}}, "bag_not_for_sale"},
        {"LordAction.buyLordFashion", {{"fashion_id", "1008"}}, "bag_not_for_sale"},
        {"LordAction.intensifyFashion", {{"fashion_id", "1002"}}, "msg_code_1"},
        {"LordAction.setLordFashion", {{"fashion_json", "[1002]"}}, "msg_code_1"},
        {"LordAction.unlockLordSkill", {{"skill_id", "SK2"}}, "lord_tier_taken"},
        {"LordAction.unlockLordSkill", {{"skill_id", "SK13"}}, "lord_too_low"},
        {"LordAction.lordSkillLvUp", {{"skill_id", "SK1"}}, "hero_tips3"},
        {"LordAction.lordSkillLvUp", {{"skill_id", "SK7"}}, "msg_code_1"},
        {"LordAction.addLordStamina", {{"item_id", "PW1"}, {"type", "1"}}, "msg_code_1"},
        {"LordAction.addLordStamina", {{"item_id", "PW2"}, {"type", "1"}, {"item_num", "-1"}}, "msg_code_1"},
        {"LordAction.addLordStamina", {{"item_id", "PW2"}, {"item_num", "5"}}, "boss_tips9"},
        {"LordAction.setLordTitle", {{"title", "TT65"}}, "lord_title_ended"},
        {"LordAction.changeName", {{"name", "aldric ASHFORD"}}, "lord_name_taken"},
        {"LordAction.changeName", {{"name", "Aldric\u200b\u00a0Ashford"}}, "lord_name_odd"},
        {"LordAction.changeName", {{"name", "Aldric\u00a0Ashford"}}, "lord_name_taken"},
        {"LordAction.changeName", {{"name", "\u3000"}}, "lord_name_empty"},
        {"LordAction.changeName", {{"name", "\u202eniboR"}}, "lord_name_odd"},
        {"LordAction.changeName", {{"name", "SYSTEM"}}, "lord_name_kept"},
        {"LordAction.changeName", {{"name", "[G M]:"}}, "lord_name_kept"},
        {"LordAction.changeName", {{"name", "\u0405ystem"}}, "lord_name_kept"},     // with a Cyrillic S
        {"LordAction.changeName", {{"name", "AIdric Ashford"}}, "lord_name_taken"}, // with a capital I
        {"LordAction.changeName", {{"name", "<b>"}}, "lord_name_odd"},
        {"LordAction.changeName", {{"name", std::string(21, 'a')}}, "RoleName_tips1"},
        {"UserAction.view", {{"fid_w", "nobody"}}, "lord_unknown"},
    };
    // A wrong answer does not end the loop; the action and its parameters are printed because they
    // alone tell the rows apart.
    for (const auto& [action, params, refusal] : cases)
        EXPECT_EQ(lord.call(action, params)["msg"], refusal) << action << " " << Value(params);
    // One comparison of the whole view covers all rows: a refusal that had still cost or given
    // something shown there would appear here.
    EXPECT_EQ(lordOf(lord), before);
}

TEST(LordServer, potionsFromTheShopCountTowardsTheDaysLimit)
{
    TestServer server;
    TestPlayer lord(server);
    lord.call("TestAction.grant", {{"items", R"({"D": 5000})"}});
    // The purchase is asserted because the refusal below means something only if the six potions
    // were really bought. They were not granted, so the shop's sale itself has to use up the day's
    // number.
    ASSERT_EQ(lord.call("ShopAction.buy", {{"item_id", "PW2"}, {"item_num", "6"}})["msg"], "success");
    EXPECT_EQ(lord.call("LordAction.addLordStamina", {{"item_id", "PW2"}, {"type", "1"}})["msg"], "lord_potions_spent");
}

TEST(LordServer, staminaThatCameBackUnnoticedRefusesNoFood)
{
    TestServer server;
    TestPlayer lord(server, "lordTired");
    lord.call("TestAction.grant", {{"items", R"({"PW2": 6})"}});
    // Between this pause and the feeding nobody asks for the lord's view, so the server has to
    // work out for itself, while feeding him, what came back in the 400 seconds.
    lord.call("TestAction.pass", {{"seconds", "400"}});
    const Value fed = lord.call("LordAction.addLordStamina", {{"item_id", "PW2"}, {"item_num", "6"}});
    ASSERT_EQ(fed["msg"], "success");
    EXPECT_EQ(fed["info"]["stamina"], 360);
}

TEST(LordServer, onlyTheFirstNameIsFree)
{
    TestServer server;
    TestPlayer lord(server);
    // The guide's number makes the first change free. Sent again with the same number it is
    // refused, and without the number the change is refused for another reason; the name stays
    // "Kay" through both.
    EXPECT_EQ(lord.call("LordAction.changeName", {{"name", "Kay"}, {"guide_id", "7"}})["msg"], "success");
    EXPECT_EQ(lord.call("LordAction.changeName", {{"name", "Bors"}, {"guide_id", "7"}})["msg"], "msg_code_1");
    EXPECT_EQ(lord.call("LordAction.changeName", {{"name", "Bors"}})["msg"], "msg_code_2");
    EXPECT_EQ(lordOf(lord)["name"], "Kay");
}

TEST(LordServer, whoLearnedWhenLevelsAskedForMoreKeepsHisAndGoesOnFromThere)
{
    TestServer server;
    // The account has to be known before the player is made, since making him signs him in and
    // "info" is filled from then on.
    server.extend([](server::Actions& actions) {
        actions.prepared("veteran", [](server::Call& call) {
            call.begin("lord60");
            // More experience is stored than level 60 has room for: 80,000 are kept, but the view
            // shows 37,564.
            call.mine<Lord>().exp = 80'000;
        });
    });
    TestPlayer lord(server, "veteran");
    EXPECT_EQ(lord.info["lord"]["lv"], 60);
    EXPECT_EQ(lord.info["lord"]["exp"], 37'564) << "he sees as much as counts";
    lord.call("TestAction.grant", {{"items", R"({"EXPL": 10})"}});
    // Ten EXPL are enough for the next level because counting goes on from the stored sum. A
    // stored sum cut down to the shown one would lose what he had learned.
    EXPECT_EQ(lordOf(lord)["lv"], 61);
}

TEST(LordServer, anAchievementStaysWhenWhatHasEarnedItIsSold)
{
    TestServer server;
    server.extend([](server::Actions& actions) {
        actions.prepared("armourer", [](server::Call& call) {
            call.begin("lord60");
            // Keys made from the number, "old1" to "old6", let the loop below sell just these
            // pieces.
            for (int piece = 1; piece <= 6; ++piece)
                call.mine<Lord>().equip_bag.set(fmt::format("old{}", piece), {.id = "EQ4_1", .streng = 40});
        });
    });
    TestPlayer lord(server, "armourer");
    // Asks the server at each call, so that the last comparison sees the state after the sales and
    // no kept copy.
    const auto smithing = [&] { return lord.call("LordAction.lordAchievementView")["info"]["ACH30"]; };
    const Value earned = smithing();
    // At a level below 2 there would be little to lose, and the comparison at the end would prove
    // nothing.
    ASSERT_GE(earned["lv"], 2);
    for (int piece = 1; piece <= 6; ++piece)
        lord.call("ItemAction.sellItem",
                  {{"item_id", "EQ4_1"}, {"item_num", "1"}, {"equip_idu", fmt::format("old{}", piece)}});
    EXPECT_EQ(smithing()["lv"], earned["lv"]);
}

TEST(LordServer, vipTimeRunsDownAndPointsBringLevels)
{
    TestServer server;
    TestPlayer lord(server, "lord60");
    EXPECT_EQ(lord.call("FeedAction.activateVip", {{"item_id", "VIPA1"}})["info"]["vip_time"], secondsADay);
    Value standing;
    // Each answer replaces the one before, so the standing after the twentieth item is what gets
    // checked.
    for (int i = 0; i < 20; ++i)
        standing = lord.call("FeedAction.addVipPoint", {{"item_id", "VIPC1"}})["info"];
    EXPECT_EQ(standing["vip_lv"], 2);
    // The points brought 14,400 seconds, or four hours, on top of the day. The 30 seconds of
    // tolerance allow for the clock running between the requests.
    EXPECT_NEAR(standing["vip_time"].get<double>(), secondsADay + 14400, 30);
    pass(lord, secondsADay);
    EXPECT_NEAR(lord.call("IndexAction.run")["info"]["vipView"]["vip_time"].get<double>(), 14400, 30);
    pass(lord, secondsADay);
    // The second day is longer than the four hours left, 14,400 - 86,400 = -72,000, and the answer
    // must be 0 and not a negative time.
    EXPECT_EQ(lord.call("FeedAction.vipView")["info"]["vip_time"], 0);
}

TEST(LordServer, aProfileShowsTheOtherAndChangesNothingOfOnesOwn)
{
    TestServer server;
    TestPlayer smith(server, "lordSmith"), guest(server);
    // Both views are taken first: the guest's to show that looking changes nothing, the smith's to
    // compare with what the guest is shown.
    const Value before = lordOf(guest), his = lordOf(smith);
    const Value seen = guest.call("UserAction.view", {{"fid_w", his["uid"]}})["info"];
    EXPECT_EQ(seen["lord_data"]["sword"], his["sword"]);
    EXPECT_EQ(seen["lord_data"]["skills"], his["have_skill"]);
    EXPECT_GT(seen["lord_data"]["propertys"]["t_attack"], 64);
    // No player signs in here under this uid, yet the server has to answer with heroes and a city
    // as it does for a played lord.
    const Value invented = guest.call("UserAction.view", {{"fid_w", "200_1"}})["info"];
    EXPECT_FALSE(invented["hero_data"].empty());
    EXPECT_FALSE(invented["city_data"]["resources"].empty());
    EXPECT_EQ(lordOf(guest), before);
}

}
