/*
 * Checks what the client sends and how it reads answers that keep to the agreed fields but not to
 * their types. The LooseServerTest cases sign in with answers written by hand, and then act, look
 * at the request, answer it and compare what the client holds. The client books the goods itself
 * and takes over a total of money that the server names. The BagVisit cases go through the windows
 * with taps instead, where the client's books have to agree with those of the server.
 */
#include "app/features.h"
#include "bag/model/item_mgr.h"
#include "game/game_fixture.h"
#include "hero/rules/hero.h"
#include "login/model/login_mgr.h"
#include "lord/rules/lord.h"
#include "places.h"
#include "session/rules/session.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest-spi.h>

namespace vq
{

// Against a server that is not ours: it sends the agreed fields and no others, as loosely as such a one may.
class LooseServerTest : public GameTest
{
protected:
    LooseServerTest()
    {
        // Takes over the managers and nothing else of the features, as these tests look at
        // requests and books.
        features.managers = allFeatures().managers;
        options.packs = {inSource("content")};
        start();
        game->user.login({.uid = "ann", .pw = "secret"});
        // The answers go to the requests in the order in which these were made: first the sign-in,
        // then the player's data.
        http->answer(R"({"msg": "success", "info": {"access_token": 4711, "have_lord": "1", "uid_w": 7, "ab": "a1"}})");
        // Loose on purpose: numbers come as text or with a fraction of zero, a name comes as a
        // number, and an empty list stands where a map is meant.
        http->answer(R"({"msg": "success", "time": "1000", "info": {
            "user_info": {"score": {"G": "100", "D": 500}, "vip_lv": "0"}, "special": [], "broadcast_port": "0",
            "stamina": "77", "lord_sword": 1234.0, "group": {"gid": "12"}, "client_data": [],
            "lord": {"uid": 7, "name": 99, "lv": "2147483647", "head": "", "equip_on": [],
                     "equip_bag": {"501": {"id": "EQ1_2", "streng": "3", "gem": []}}},
            "heroView": {"had": []},
            "bagView": {"item_list": {"PW1": "3", "RES16": 2, "PARCEL1": 1, "PARCEL4": "1", "HC5": 2, "MR1_1": 4.0},
                        "equip": {"501": {"id": "EQ1_2"}}}}})");
    }

    // One line for all that is held: first the goods, then the money. A piece of equipment goes by
    // its own key, as in "501:1", and a stack by the id of its item.
    std::string holds()
    {
        std::string all;
        for (const auto& [key, goods] : game->get<UserItemMgr>().goods)
            all += fmt::format("{}:{} ", key, goods.num);
        for (const auto& [id, amount] : game->user.score())
            all += fmt::format("{}:{} ", id, amount);
        return all;
    }
};

TEST_F(LooseServerTest, thePlayerComesIn)
{
    const Lord& lord = game->books.mine<Lord>();
    EXPECT_EQ(game->user.uid(), "7");
    EXPECT_EQ(game->user.gid, 12);
    EXPECT_EQ(game->user.getABTest(), "a1");
    // A name sent as 99 becomes text, the far too high level is cut to 999, the empty head becomes
    // 1001, the stamina arrives as power and 1234.0 is read as 1234.
    EXPECT_EQ(fmt::format("{} {} {} {} {}", lord.name.get(), lord.lv.get(), lord.head.get(), lord.power.get(),
                          lord.sword.get()),
              "99 999 1001 77 1234");
    // Piece 501 was sent both with the lord and in the bag, but counts once.
    EXPECT_EQ(holds(), "501:1 HC5:2 MR1_1:4 PARCEL1:1 PARCEL4:1 PW1:3 RES16:2 D:500 G:100 ");
}

TEST_F(LooseServerTest, theBagKeepsItsOwnBooks)
{
    UserItemMgr& bag = game->get<UserItemMgr>();
    // Each step has the act, the request it must send, the info of the answer and what is held
    // then. A step begins with what the one before has left, so their order is fixed. useItem()
    // sends useItem for RES16 but openbag for boxes and cards. PARCEL1 is answered with an empty
    // list and its contents are booked all the same.
    const struct {
        std::function<void()> act;
        const char *sent, *info, *holds;
    } steps[] = {
        {[&] {
             // The answer names a total of 207 gold, and that is what he has then, whatever the
             // client would have reckoned.
             bag.sellItem({"PW1", 2});
         },
         "sellItem item_id=PW1 item_num=2", R"({"money": {"G": "207"}})",
         "501:1 HC5:2 MR1_1:4 PARCEL1:1 PARCEL4:1 PW1:1 RES16:2 D:500 G:207 "},
        {[&] {
             // This answer says nothing about money, so the client adds the price itself: 207 and
             // 100 make 307.
             bag.sellItem({"EQ1_2", 1, "501"});
         },
         "sellItem equip_idu=501 item_id=EQ1_2 item_num=1", "[]",
         "HC5:2 MR1_1:4 PARCEL1:1 PARCEL4:1 PW1:1 RES16:2 D:500 G:307 "},
        {[&] {
             // The last PW1 is sold here, so its entry has to vanish and not stay with 0.
             bag.sellItems({{{"PW1", 1}, {"RES16", 1}}});
         },
         R"(sellItems item_json={"PW1":1,"RES16":1})", R"({"money": {"G": 367}})",
         "HC5:2 MR1_1:4 PARCEL1:1 PARCEL4:1 RES16:1 D:500 G:367 "},
        {[&] { bag.useItem("RES16", 1); }, "useItem item_id=RES16 num_item=1", R"({"money": {"R": 1000}})",
         "HC5:2 MR1_1:4 PARCEL1:1 PARCEL4:1 D:500 G:367 R:1000 "},
        {[&] { bag.useItem("PARCEL1", 1); }, "openbag item_id=PARCEL1 item_num=1", R"({"reward_list": []})",
         "EXPL1:3 HC5:2 MR1_1:4 PARCEL4:1 PW1:2 SPD1:2 D:500 G:2367 R:1000 "},
        {[&] { bag.useItem("PARCEL4", 1); }, "openbag item_id=PARCEL4 item_num=1",
         R"({"reward_list": {"NEW9": "5", "EQ1_1": 1}, "equip_list": {"502": {"id": "EQ1_1"}}})",
         "502:1 EXPL1:3 HC5:2 MR1_1:4 NEW9:5 PW1:2 SPD1:2 D:500 G:2367 R:1000 "},
        {[&] { bag.useItem("HC5", 1); }, "openbag item_id=HC5 item_num=1", R"({"hero_idu": "H5"})",
         "502:1 EXPL1:3 HC5:1 MR1_1:4 NEW9:5 PW1:2 SPD1:2 D:500 G:2367 R:1000 "},
        {[&] { bag.useItem("HC5", 1); }, "openbag item_id=HC5 item_num=1",
         R"({"hero_idu": "H5", "reward_list": {"H5S": 10}})",
         "502:1 EXPL1:3 H5S:10 MR1_1:4 NEW9:5 PW1:2 SPD1:2 D:500 G:2367 R:1000 "},
        {[&] {
             // All four MR1_1 go, and a kind of money he did not have before appears with the
             // total from the answer.
             bag.resolveEquip({{{"MR1_1", 4}}});
         },
         R"(resolveEquip item={"MR1_1":4})", R"({"money": {"EPG": 9}})",
         "502:1 EXPL1:3 H5S:10 NEW9:5 PW1:2 SPD1:2 D:500 EPG:9 G:2367 R:1000 "},
        {[&] {
             // The answer gives just the diamonds left, as text. The five FS2 are added by the
             // client.
             bag.buyItems({"FS2", 5});
         },
         "buy item_id=FS2 item_num=5", R"({"money": {"D": "450"}})",
         "502:1 EXPL1:3 FS2:5 H5S:10 NEW9:5 PW1:2 SPD1:2 D:450 EPG:9 G:2367 R:1000 "},
    };
    for (const auto& step : steps) {
        while (http->waiting() > 0) // managers have asked for things of their own, whose answers come first
            http->answer(R"({"msg": "success"})");
        step.act();
        const HttpRequest& asked = http->asked();
        // The address ends with a dot and the name of the action, so what follows the last dot is
        // the action alone.
        std::string sent = asked.url.substr(asked.url.rfind('.') + 1);
        // These two fields are left out because they are not what a step is about. The rest is
        // compared whole, so a field too many fails as well.
        for (const auto& [name, value] : asked.form)
            if (name != "access_token" && name != "act_unique_version")
                sent += fmt::format(" {}={}", name, value);
        EXPECT_EQ(sent, step.sent);
        // The doubled braces are single ones in the text that is sent. The info goes in as it
        // stands, an object or an empty list.
        http->answer(fmt::format(R"({{"msg": "success", "info": {}}})", step.info));
        EXPECT_EQ(holds(), step.holds) << step.sent;
    }
    // The first HC5 brought the hero. The second came with H5S, and he is still there.
    EXPECT_TRUE(game->books.mine<Heroes>().had.contains("H5"));
}

TEST(LooseHero, hisLevelsAreBroughtIntoRange)
{
    // Numbers too large for a level end at 999, also when they come as the text "1e30", and a
    // skill below zero ends at 0.
    const auto hero = readWire<Hero>(Value::parse(
        R"({"id": "H1", "lv": 2147483647, "soldier_lv": "1e30", "skills": {"SK1": 2147483647, "SK2": -4}})"));
    EXPECT_EQ(fmt::format("{} {} {} {}", hero.lv, hero.soldier_lv, hero.skillLevel("SK1"), hero.skillLevel("SK2")),
              "999 999 999 0");
}

TEST_F(LooseServerTest, logsAndReportsHaveTheAgreedForm)
{
    // The newest request, returned as a copy, so it doesn't depend on what is sent or answered
    // later.
    const auto last = [this] { return http->asked(http->waiting() - 1); };
    // The state is given as 2.0 and must be written as 2.
    game->user.taskLog("plot", 2.0);
    EXPECT_TRUE(last().url.ends_with("=ClientAction.loadingLog"));
    EXPECT_EQ(last().form.at("data_json"), R"({"a":0,"de":2,"state":2,"stp":3,"type":"plot","uid":"7"})");

    game->network.sendErrorMsgToServer("oh", 3);
    EXPECT_EQ(last().form.at("error_msg"), "\n" + std::string(40, '-') + "oh\n" + std::string(40, '='));
    EXPECT_EQ(last().form.at("uid"), "7");

    // The old game is destroyed before a new one is made on the same device. The new one knows no
    // player, so its report must go out without a uid.
    game.reset();
    game = std::make_unique<Game>(*device);
    game->network.sendErrorMsgToServer("early", 3);
    EXPECT_FALSE(last().form.contains("uid")) << "nobody has signed in";
}

TEST_F(LooseServerTest, aDraughtWithoutHeroesSaysWhy)
{
    game->books.change([](Ledger& me) { me.grant({{"EXPH1", 1}}); });
    // Takes away what has been said so far, so that the next call returns only the message about
    // the heroes.
    took();
    game->get<UserItemMgr>().useItem("EXPH1", 1);
    EXPECT_EQ(took(), "msg bag_no_heroes; ");
}

TEST_F(LooseServerTest, theLastSignInIsRepeatedAlsoWithoutAButtonForIt)
{
    game.reset();
    game = std::make_unique<Game>(*device);
    dynamic_cast<DesktopPlatform&>(*device->platform).channel = "GooglePlay";
    // The setting belongs to the device and not to the game, so the new game finds it.
    device->settings.lastLoginType = static_cast<int>(Platform::LoginType::LOGIN_WITH_VK);
    const LoginMgr& login = game->get<LoginMgr>();
    // The premise of the test: there is no button for this way to sign in. Without it the next
    // line would prove nothing.
    ASSERT_EQ(std::ranges::count(login.offered(), Platform::LoginType::LOGIN_WITH_VK), 0);
    EXPECT_EQ(login.automatic(), Platform::LoginType::LOGIN_WITH_VK);
}

TEST(BagVisit, aTypedCountIsShownInTheSumAndSold)
{
    Visit visit("lord60");
    UserItemMgr& items = visit.get<UserItemMgr>();
    const std::int64_t held = items.getItemById("PW1");
    visit.tap("btn_bag");
    visit.tap("goods/PW1");
    visit.tap("sell");
    Node& slider = *visit.part("slider").children().front();
    visit.tapAt(slider.worldOf({slider.size().width - 20, slider.size().height / 2}));
    // The width of the sum stands for its length: ten times the price needs a digit more and has
    // to be wider.
    const float forOne = visit.part("price").size().width;
    visit.part<QETextInput>("written").typed("10");
    visit.wait();
    EXPECT_GT(visit.part("price").size().width, forOne) << "the sum has a digit more";
    visit.tap("ok");
    // The typed count is what is sold, wherever the slider stood before.
    EXPECT_EQ(items.getItemById("PW1"), held - 10);
}

TEST(BagVisit, booksThatDifferFailTheTestWithTheirField)
{
    Visit visit;
    // Sent past the item manager, so the server takes one of the two packs and the client's books
    // know nothing of it.
    visit.ask("ItemAction.useItem", {{"item_id", "RES16"}, {"num_item", 1}});
    visit.game().books.change([](Ledger& me) { me.grant({{"R", 1000}}); }); // and forgets to take the pack
    // The failure is what is wanted here. The macro passes only if the comparison fails once and
    // its text names the field and both amounts.
    EXPECT_NONFATAL_FAILURE(visit.picture(""), "bagView.item_list.RES16: the client has 2, the server 1");
}

TEST(BagVisit, aDoubleTapSpendsNothingElse)
{
    Visit visit;
    visit.tap("btn_bag");
    visit.tap("goods/PARCEL1");
    // Measured once before the taps, so that both fall on the same point even if the window
    // changes after the first.
    const Vec2 use = visit.part("use").worldBounds().centre();
    // The second tap follows 0.15 seconds later, when PARCEL1 is on its way out. It must not open
    // the box that is chosen next.
    visit.tapAt(use, 0.15);
    visit.tapAt(use, 3);
    const auto& bag = visit.get<UserItemMgr>().bag.item_list;
    EXPECT_FALSE(bag.contains("PARCEL1"));
    EXPECT_TRUE(bag.contains("PARCEL4")) << "the choice has moved to its neighbour";
    // The guard is only for the quick second tap: an unhurried one opens the neighbour.
    visit.tap("use");
    EXPECT_FALSE(bag.contains("PARCEL4"));
}

TEST(BagVisit, picksOutliveAChangeOfTabAndPurchasesAreCountedForTheDay)
{
    Visit visit("lord60");
    visit.open("app.View.Bag.ResolveActionView");
    visit.tap("goods/MR1_1");
    // Goes to another tab and back, since the picks have to be kept by the window and not by the
    // list that a tab shows.
    visit.tapTab("word_lordEqu");
    visit.tapTab("word_rankEq");
    EXPECT_TRUE(visit.find("picks/MR1_1"));

    visit.get<UserItemMgr>().buyItems({"PW2", 1});
    visit.wait();
    // Bought through the manager while another window is open, and counted as 1 under the id of
    // the item.
    EXPECT_EQ(visit.game().user.actorInfo.special.get("PW2"), 1);
}

TEST(BagVisit, whatIsKeptBackWhenTheRestIsTakenApartIsNotPickedForTheNextTime)
{
    Visit visit("lord60");
    const auto held = [&] { return visit.game().books.count("MR1_1"); };
    const std::int64_t before = held();
    visit.open("app.View.Bag.ResolveActionView");
    visit.tap("goods/MR1_1");
    // The tap on the goods picks the whole stack and this puts one back. So one is left at the
    // end, however many there were.
    visit.tap("picks/MR1_1/less");
    const auto takeApart = [&](bool refused) {
        // Set anew in each call, so the second one also lifts the refusal of the first. Requests
        // for other actions are not refused.
        UnsteadyLine::of(visit.device()).mishap = [refused](const HttpRequest& request) {
            return UnsteadyLine::Mishap{.refused = refused && request.url.ends_with("resolveEquip")};
        };
        visit.tap("go");
        visit.tap("btn_msgbox_confirm");
    };
    // Nothing may be booked before the server has agreed: the count stays, and so do the picks.
    takeApart(true);
    EXPECT_EQ(held(), before);
    EXPECT_TRUE(visit.find("picks/MR1_1")) << "he can try again";
    takeApart(false);
    EXPECT_EQ(held(), 1);
    EXPECT_TRUE(visit.find("goods/MR1_1"));
    // The one kept back lies among the goods again. If it stayed picked, the next tap on the
    // button could take it apart unasked.
    EXPECT_FALSE(visit.find("picks/MR1_1"));
}

}
