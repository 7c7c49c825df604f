/*
 * Sends bag, shop, lord and hero actions to a TestServer and checks the message of the reply
 * together with what the bag holds afterwards. act() loads the bag before and after the call and
 * keeps the difference, so a test names just the entries that moved. The money and the whole info
 * of the reply are left in fields that the next act() overwrites. Inside a test the actions build
 * on one another, so a later amount depends on what was used, sold or refused before it.
 */
#include "serverlib/test_server.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// A new lord begins with a purse and a few things; see addBag().
class BagServerTest : public testing::Test
{
protected:
    // The answer's message. What it has changed in the bag is seen by loading that again.
    std::string act(const std::string& action, TestPlayer::Params params)
    {
        const Value before = load()["bagView"]["item_list"];
        const Value reply = lord.call(action, std::move(params));
        const Value after = load()["bagView"]["item_list"];
        // Starts from an empty object, so a refused call leaves nothing here, not the changes of
        // the call before.
        changed = Value::object();
        // The difference is a JSON patch. Its path "/PW1" loses the slash and becomes the key PW1.
        // A removed entry has no value in the patch and is kept as null, which is how a test sees
        // that the last one is gone.
        for (const Value& step : Value::diff(before, after))
            changed["item_list"][step["path"].get<std::string>().substr(1)] = step.value("value", Value());
        // A reply without money gives an empty object here, so an old sum can't be mistaken for a
        // new one.
        money = reply["info"].value("money", Value::object());
        info = reply["info"];
        return reply["msg"];
    }
    Value load() { return lord.call("IndexAction.run")["info"]; }

    TestServer server;
    // Declared after the server because it is built from it, and so also destroyed before it.
    TestPlayer lord{server};
    Value changed, money, info;
};

}

TEST_F(BagServerTest, aBoxGivesWhatItHolds)
{
    // One parcel is there and two are asked for: the whole call is refused and the bag stays as it
    // was.
    EXPECT_EQ(act("ItemAction.openbag", {{"item_id", "PARCEL1"}, {"item_num", "2"}}), "msg_code_8");
    EXPECT_EQ(changed, Value::object());
    EXPECT_EQ(act("ItemAction.openbag", {{"item_id", "PARCEL1"}, {"item_num", "1"}}), "success");
    // These are totals and not gains: PW1 stands at 5 because three were there and the parcel adds
    // two.
    EXPECT_EQ(changed["item_list"], Value({{"EXPL1", 8}, {"PARCEL1", nullptr}, {"PW1", 5}, {"SPD1", 2}}));
    EXPECT_EQ(money, Value({{"G", 7000}}));
    EXPECT_EQ(act("ItemAction.openbag", {{"item_id", "PARCEL4"}}), "success");
    EXPECT_EQ(info["reward_list"].size(), 1u);
}

TEST_F(BagServerTest, aCardCallsItsHeroOrMakesUpForHim)
{
    EXPECT_EQ(act("ItemAction.openbag", {{"item_id", "HC5"}}), "success");
    EXPECT_EQ(info["hero_idu"], "H5");
    EXPECT_EQ(load()["heroView"]["had"]["H5"]["lv"], 1);
    EXPECT_EQ(changed["item_list"], Value({{"HC5", nullptr}}));

    // Two cards at once for another lord on the same server: the reward is 20 H5S and nothing
    // else.
    info = TestPlayer(server, "lord60").call("ItemAction.openbag", {{"item_id", "HC5"}, {"item_num", "2"}})["info"];
    EXPECT_EQ(info["reward_list"], Value({{"H5S", 20}}));
}

TEST_F(BagServerTest, usingDoesWhatTheItemSaysAndRefusesWhatDoesNotFit)
{
    EXPECT_EQ(act("ItemAction.useItem", {{"item_id", "RES16"}, {"num_item", "2"}}), "success");
    EXPECT_EQ(money, Value({{"R", 4000}}));
    EXPECT_FALSE(info.contains("reward_list"));
    EXPECT_EQ(act("LordAction.lvUp", {{"item_id", "EXPL1"}, {"item_num", "5"}}), "success");
    EXPECT_EQ(load()["lord"]["exp"], 50);
    EXPECT_EQ(act("LordAction.addLordStamina", {{"item_id", "PW1"}, {"item_num", "3"}}), "success");
    EXPECT_EQ(info["stamina"], 150);
    EXPECT_EQ(act("BuildingAction.buildUseItem", {{"item_id", "SG1"}, {"num_item", "1"}, {"type", "4"}}), "success");
    // Wrong ways to use things that are there, and things that are nowhere.
    for (const char* id : {"PARCEL1", "EQ1_2", "D", "../item", ""})
        EXPECT_EQ(act("ItemAction.useItem", {{"item_id", id}, {"num_item", "1"}}), "msg_code_1") << id;
    // A negative count must not turn spending into getting. Which message refuses it is left open.
    EXPECT_NE(act("ItemAction.openbag", {{"item_id", "PARCEL1"}, {"item_num", "-1"}}), "success");

    TestPlayer rich(server, "lord60");
    // Five are too many and four are not. The refused call must take nothing, or the next one
    // could not go through.
    EXPECT_EQ(rich.call("LordAction.addLordStamina", {{"item_id", "PW2"}, {"item_num", "5"}})["msg"], "boss_tips9");
    EXPECT_EQ(rich.call("LordAction.addLordStamina", {{"item_id", "PW2"}, {"item_num", "4"}})["msg"], "success");
    // A hero never rises above his lord, and nothing is wasted on one who can't learn more.
    const auto feed = [&](const char* hero, const char* count) {
        return rich.call("HeroAction.lvUp", {{"hero_idu", hero}, {"item_id", "EXPH1"}, {"item_num", count}});
    };
    EXPECT_EQ(feed("H1", "2")["msg"], "success");
    EXPECT_EQ(feed("H99", "1")["msg"], "msg_code_1");
}

TEST_F(BagServerTest, sellingBuyingAndResolvingGoThroughAsAWholeOrNotAtAll)
{
    // The server chooses the key of a piece, so it is read from the bag. The size is asserted
    // first because begin() of an empty list has no key to give.
    const auto pieces = lord.info["bagView"]["equip"];
    ASSERT_EQ(pieces.size(), 1u);
    const std::string blade = pieces.begin().key();
    // Two RES16 are held, so asking for three refuses the PW1 as well. The next call shows it: PW1
    // goes from 3 to 1, which it couldn't if two had been taken already.
    EXPECT_EQ(act("ItemAction.sellItems", {{"item_json", R"({"PW1": 2, "RES16": 3})"}}), "msg_code_8");
    EXPECT_EQ(act("ItemAction.sellItems", {{"item_json", R"({"PW1": 2, "RES16": 2})"}}), "success");
    EXPECT_EQ(money, Value({{"G", 5120}}));
    EXPECT_FALSE(info.contains("reward_list"));
    EXPECT_EQ(changed["item_list"], Value({{"PW1", 1}, {"RES16", nullptr}}));
    EXPECT_EQ(act("ItemAction.sellItem", {{"item_id", "PARCEL1"}}), "msg_code_1");
    EXPECT_EQ(act("ItemAction.resolveEquip", {{"item", R"({"PW1": 1})"}}), "msg_code_1");
    EXPECT_EQ(act("ItemAction.resolveEquip", {{"item", R"({"MR1_1": 1})"}}), "msg_code_8");
    // The id has to fit the piece behind the key. With the right id the same piece is sold below,
    // and after that its key leads nowhere.
    EXPECT_EQ(act("ItemAction.sellItem", {{"item_id", "EQ6_2"}, {"equip_idu", blade}}), "msg_code_8")
        << "not its price";
    EXPECT_EQ(act("ItemAction.sellItem", {{"item_id", "EQ1_2"}, {"equip_idu", blade}}), "success");
    EXPECT_TRUE(load()["lord"]["equip_bag"].empty());
    EXPECT_EQ(act("ItemAction.sellItem", {{"item_id", "EQ1_2"}, {"equip_idu", blade}}), "msg_code_8");
    EXPECT_EQ(act("ShopAction.buy", {{"item", R"({"FS2": 11})"}}), "msg_code_2");
    // Four for the price of one: rounding can't be turned into money.
    EXPECT_EQ(act("ShopAction.buy", {{"item", R"({"SF": 4})"}}), "msg_code_1");
    // Two kinds in one purchase are paid for together. The refused purchases above have cost
    // nothing.
    EXPECT_EQ(act("ShopAction.buy", {{"item", R"({"FS2": 5, "SF": 101})"}}), "success");
    EXPECT_EQ(money, Value({{"D", 10}}));
    // The form with a single id and a count: three BS1 bring the diamonds from 10 down to 7, one
    // for each.
    EXPECT_EQ(act("ShopAction.buy", {{"item_id", "BS1"}, {"item_num", "3"}}), "success");
    EXPECT_EQ(money, Value({{"D", 7}}));
    EXPECT_EQ(act("ShopAction.buy", {}), "msg_code_1");
}

}
