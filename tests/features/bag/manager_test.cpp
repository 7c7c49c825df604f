/*
 * Checks that the bag stays right while its uses, sales and purchases are on their way to a server
 * that may refuse or answer nonsense. The fixture starts a game with the shipped content and fills
 * bag and equipment by hand. Tests call a manager, look at the request and answer it themselves,
 * so they decide when and how each answer comes. What the player got to see is collected as text
 * by took(), and the bag's contents by counts().
 */
#include "bag/model/picks.h"
#include "city/model/city_mgr.h"
#include "game/game_fixture.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "places.h"
#include "setting/model/push_notices.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

namespace
{

class BagTest : public GameTest
{
protected:
    BagTest()
    {
        // The bag shares its state with lord, stamina, VIP and city, so their managers have to be
        // registered too, before start().
        features.manager<UserItemMgr>();
        features.manager<UserLordMgr>();
        features.manager<StaminaMgr>();
        features.manager<VipMgr>();
        features.manager<CityMgr>();
        features.manager<PushNoticeHelp>();
        options.packs = {inSource("content")};
        start();
        game->network.setToken("token");
        // Tests count on these numbers, and the text in before repeats them.
        bag().bag.item_list.updateTo({{"PARCEL1", 5}, {"BS1", 1}, {"PW1", 9}, {"RES16", 3}});
        Lord& lord = game->get<UserLordMgr>().lord;
        lord.equip_bag.set("a1", {.id = "EQ1_2"});
        // Worn, not in the bag: a2 appears neither in counts() nor among what can be sold.
        lord.equip_on.set(2, {.id = "EQ2_2", .eq_idu = "a2"});
    }
    UserItemMgr& bag() { return game->get<UserItemMgr>(); }
    // Lists goods in the order of their keys, capitals before small letters, so one comparison
    // covers both what is there and how much.
    std::string counts()
    {
        std::string all;
        for (const auto& [key, goods] : bag().goods)
            all += fmt::format("{} {}, ", key, goods.num);
        return all;
    }
    // The name of the action follows the first equals sign of the address. Without one, find()
    // gives npos, and npos + 1 is 0, so the whole address comes back.
    std::string asked() { return http->asked().url.substr(http->asked().url.find('=') + 1); }
};

constexpr auto before = "BS1 1, PARCEL1 5, PW1 9, RES16 3, a1 1, ";

}

TEST_F(BagTest, whateverGoesWrongNothingIsLostAndThePlayerCanGoOn)
{
    // The names are those of the requests to the server, and each action is run three times below,
    // so it must be possible again after a failure.
    const std::vector<std::pair<const char*, std::function<void()>>> actions = {
        {"ItemAction.useItem", [&] { bag().useItem("RES16", 1); }},
        {"ItemAction.openbag", [&] { bag().useItem("PARCEL1", 1); }},
        {"BuildingAction.buildUseItem", [&] { game->get<CityMgr>().useBuff("SG1", 1, *game); }},
        {"LordAction.lvUp",
         [&] {
             game->get<UserLordMgr>().lvUp({"EXPL1", 1});
         }},
        {"LordAction.addLordStamina", [&] { bag().useItem("PW1", 1); }},
        {"FeedAction.activateVip", [&] { game->get<VipMgr>().activateVip({"VIPA1"}); }},
        {"FeedAction.addVipPoint", [&] { game->get<VipMgr>().addVipPoint({"VIPC1"}); }},
        {"ItemAction.sellItem",
         [&] {
             bag().sellItem({"EQ1_2", 1, "a1"});
         }},
        {"ItemAction.sellItems",
         [&] {
             bag().sellItems({{{"RES16", 1}}});
         }},
        {"ItemAction.resolveEquip",
         [&] {
             bag().resolveEquip({{{"MR1_1", 1}}});
         }},
        {"ShopAction.buy",
         [&] {
             bag().buyItems({.item = Items{{"FS2", 5}}});
         }},
    };
    // After a refusal some managers ask how things stand, so there may be more than one request.
    const auto refuse = [this](const char* answer) {
        while (http->waiting() > 0)
            http->answer(answer);
    };
    // Each action meets a plain refusal, a lack of diamonds and answers that can't be read. After
    // all three the bag must hold what it held before.
    for (const auto& [name, act] : actions) {
        act();
        EXPECT_EQ(asked(), name);
        refuse(R"({"msg": "msg_code_8"})");
        EXPECT_EQ(took(), "mask; no mask; msg msg_code_8; ") << name;
        act();
        refuse(R"({"msg": "msg_code_2"})");
        // This code leads to the offer to get diamonds instead of a message.
        EXPECT_EQ(took(), "mask; no mask; ask word_diamondsIn; ") << name;
        act();
        // An unreadable answer makes the network ask again, so it takes this many until it gives
        // up.
        for (int tries = 0; tries < GameNetworkEx::tries; ++tries)
            http->answer("rubbish");
        // The first 15 characters are just the two mask entries; what is shown after them may
        // differ between actions.
        EXPECT_EQ(took().substr(0, 15), "mask; no mask; ") << name;
        EXPECT_EQ(counts(), before) << name;
        EXPECT_EQ(http->waiting(), 0u);
    }
}

TEST_F(BagTest, whatIsUsedWhileAnAnswerIsOnItsWayCountsToo)
{
    // Three are held, and both uses begin before the first answer, so the second must find two
    // left.
    bag().useItem("RES16", 1);
    bag().useItem("RES16", 2);
    http->answer(success({{"money", {{"R", 1000}}}}, 1000));
    // The server tells the new total, not the gain: 3000 after 1000 makes the +2000 of the second
    // message.
    http->answer(success({{"money", {{"R", 3000}}}}, 1000));
    EXPECT_EQ(counts(), "BS1 1, PARCEL1 5, PW1 9, a1 1, ");
    EXPECT_EQ(bag().getItemById("R"), 3000);
    // Throws away what was shown so far, so that only the delayed messages remain to be compared.
    took();
    pass(0.6);
    EXPECT_EQ(took(), "msg Rice +1000; msg Rice +2000; ");
}

TEST_F(BagTest, noMoreIsUsedThanFits)
{
    // Held, worth of each, room and the most that fits: 10 of room takes two of 5, 4 takes none,
    // and one held is one at most. A negative room gives 0, and a thing that fills nothing is
    // limited only by what is held.
    const std::tuple<int, int, int, int> cases[] = {
        {9, 5, 10, 2}, {9, 5, 4, 0}, {1, 5, 10, 1}, {9, 5, -3, 0}, {9, 0, 10, 9}};
    for (const auto& [held, each, room, most] : cases)
        EXPECT_EQ(mostToUse(held, each, room), most) << held << " of " << each << " into " << room;
    // Nine are held, but with this much power only two more fit.
    game->get<UserLordMgr>().lord.power = 335;
    EXPECT_EQ(bag().mostUseable("PW1"), 2);
    EXPECT_EQ(bag().mostUseable("PARCEL1"), 5);
    // More than a 32-bit number can hold, so the count has to be capped before it is narrowed.
    bag().bag.item_list.set("PARCEL1", 5'000'000'000);
    EXPECT_EQ(bag().mostUseable("PARCEL1"), mostAtOnce) << "the server takes no more";
}

TEST_F(BagTest, picksFollowWhatTheBagHolds)
{
    // The first function says what may be picked, the second what one piece brings.
    Picks picks(bag(), {[](const ItemKind& kind) { return kind.sell; },
                        [this](const std::string& id) { return bag().priceOf(id).sale(); }});
    for (const char* key : {"PW1", "RES16", "PARCEL1", "a2"})
        picks.pick(key, true);
    EXPECT_EQ(picks.all(), (Items{{"PW1", 9}, {"RES16", 3}})); // a parcel isn't for sale
    picks.setCount("PW1", 4);
    // Only three are held, so 7 becomes 3, as the worth of 4 * 50 + 3 * 10 = 230 shows.
    picks.setCount("RES16", 7);
    EXPECT_EQ(picks.worth(), (Items{{"G", 4 * 50 + 3 * 10}}));
    bag().sellItems({picks.all()});
    http->answer(R"({"msg": "msg_code_8"})");
    // A refused sale leaves the picks as they were, ready for another try.
    EXPECT_EQ(picks.all().size(), 2u);
    bag().sellItems({picks.all()});
    http->answer(success());
    // Nine less four leaves five, enough for the pick of four to stay. The last RES16 is sold, so
    // its pick goes with it.
    EXPECT_EQ(picks.all(), (Items{{"PW1", 4}}));
    picks.pickQuality(2, false);
    EXPECT_TRUE(picks.all().empty());
}

}
