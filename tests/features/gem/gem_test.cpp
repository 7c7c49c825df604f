/*
 * Checks setting, composing, forging and buying gems, first by bare requests to a test server and
 * then by taps in a running game. The request tests compare the message of each answer and the bag
 * before and after; the playing tests tap through the gem pages and read what the models hold
 * afterwards. In the long playing test the steps build on one another, so its counts hold only in
 * the order in which they stand.
 */
#include "bag/model/item_mgr.h"
#include "campaign/rules/campaign.h"
#include "gem/model/gem_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/rules/power.h"
#include "serverlib/test_server.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/widgets/slider_bar.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

constexpr auto setting = "GemAction.gemSet", composing = "GemAction.gemCompose";
constexpr auto forging = "BuildingAction.doForgingGem";

TestPlayer::Params intoSocket(const std::string& idu, const std::string& gem, int socket)
{
    return {{"type", "1"}, {"equip_idu", idu}, {"gem", gem}, {"position", std::to_string(socket)}};
}

// Requests name a piece by its key in the bag and not by its id. Gives the key of the first piece
// with this id, or an empty string if there is none.
std::string keyInBag(const TestPlayer& player, const std::string& id)
{
    for (const auto& [idu, piece] : player.info["lord"]["equip_bag"].items())
        if (piece["id"] == id)
            return idu;
    return {};
}

}

TEST(GemServer, refusesWhatCannotBeAndKeepsEverything)
{
    TestServer server;
    TestPlayer lord(server, "jeweller");
    const std::string spare = keyInBag(lord, "EQ2_3");
    ASSERT_EQ(lord.call(setting, intoSocket(spare, "GEM1_1", 1))["msg"], "success");
    // Taken after the first setting, so the GEM1_1 in socket 1 is part of what the refusals must
    // leave alone.
    const Value before = lord.call("IndexAction.run")["info"];

    // The cases lean on the gem set above: GEM1_4 is refused in socket 2 because its kind already
    // sits in socket 1, and the piece cannot be sold while it holds one. Composing takes four gems
    // for one, so 7 and -4 are bad requests, while 8 is a proper number and fails only because he
    // has too few.
    const std::tuple<const char*, TestPlayer::Params, std::string> cases[] = {
        {setting, intoSocket(spare, "GEM1_4", 2), "gem_kind_is_set"},
        {setting, intoSocket(spare, "GEM2_4", 1), "gem_no_socket"},
        {setting, intoSocket("worn2", "GEM3_2", 4), "gem_no_socket"},
        {setting, intoSocket(spare, "GEM2_4", 0), badRequest},
        {setting, intoSocket(spare, "FS5", 2), badRequest},
        {setting, intoSocket(spare, "GEM2_9", 2), std::string(shortageText("GEM2_9"))},
        {setting, intoSocket(keyInBag(lord, "EQ7_1"), "GEM2_4", 1), badRequest},
        {setting, intoSocket("nobody's", "GEM2_4", 1), badRequest},
        {setting, {{"type", "2"}, {"equip_idu", spare}, {"position", "2"}}, badRequest},
        {setting, {{"type", "7"}, {"equip_idu", spare}, {"position", "1"}}, badRequest},
        {composing, {{"gemBef", "GEM2_4"}, {"gemBefNum", "7"}}, badRequest},
        {composing, {{"gemBef", "GEM2_4"}, {"gemBefNum", "-4"}}, badRequest},
        {composing, {{"gemBef", "GEM2_4"}, {"gemBefNum", "8"}}, std::string(shortageText("GEM2_4"))},
        {composing, {{"gemBef", "GEM1_9"}, {"gemBefNum", "4"}}, badRequest},
        {forging, {{"type", "1"}, {"idu", "worn2"}}, "forge_tips9"},
        {forging, {{"type", "2"}, {"idu", "worn1"}, {"lv", "11"}}, badRequest},
        {"ShopAction.buy", {{"item", R"({"GEM1_2": 65})"}}, badRequest},
        {"ShopAction.buy", {{"item", R"({"GEM_RANDOM": 1})"}}, badRequest},
        {"ItemAction.sellItem", {{"item_id", "EQ2_3"}, {"item_num", "1"}, {"equip_idu", spare}}, "gem_still_set"}};
    for (const auto& [action, params, msg] : cases)
        EXPECT_EQ(lord.call(action, params)["msg"], msg) << Value(params);

    const Value after = lord.call("IndexAction.run")["info"];
    EXPECT_EQ(after["bagView"], before["bagView"]);
    EXPECT_EQ(after["lord"]["equip_bag"], before["lord"]["equip_bag"]);

    TestPlayer young(server, "noGems");
    // With 500 diamonds in hand, the refusal that follows is about his level and not about the
    // price.
    young.call("TestAction.grant", {{"items", R"({"D": 500})"}});
    EXPECT_EQ(young.call("ShopAction.buy", {{"item", R"({"GEM1_2": 1})"}})["msg"], "lord_too_low");
}

TEST(GemServer, forgingGoesOnToTheLevelOrTheLastStone)
{
    TestServer server;
    TestPlayer lord(server, "lordSmith"); // whose SVIP level makes the first four steps sure, and holds the third
    const auto upTo = [&](int level) {
        return lord.call(forging, {{"type", "2"}, {"idu", "worn1"}, {"lv", std::to_string(level)}});
    };
    const auto stones = [&] { return lord.call("IndexAction.run")["info"]["bagView"]["item_list"].value("FS5", 0); };
    lord.call("TestAction.grant", {{"items", R"({"FS5": 8})"}});
    // Read after the grant, as he may have had stones before it; what follows is reckoned from
    // this figure.
    const int held = stones();

    const Value sure = upTo(4)["info"];
    EXPECT_EQ(sure["final_lv"], 4);
    EXPECT_EQ(sure["consume"]["FS5"], 4);
    // The level he already has is no goal to forge towards.
    EXPECT_EQ(upTo(4)["msg"], badRequest);

    const Value risky = upTo(10)["info"];
    // From here on a step may fail and cost a level, but the third is held, so the bound is 3 and
    // not the 4 he starts from.
    EXPECT_GE(risky["final_lv"], 3);
    EXPECT_EQ(stones(), held - 4 - risky["consume"].value("FS5", 0));
    // Chance decides whether he gets to 10. If he does not, only a lack of stones may have stopped
    // him: none is left, and another try is refused.
    if (risky["final_lv"] < 10) {
        EXPECT_EQ(stones(), 0);
        EXPECT_EQ(upTo(10)["msg"], "msg_code_8");
    }
}

TEST(GemPlaying, settingComposingForgingAndBuyingByTaps)
{
    Visit visit("jeweller");
    Game& game = visit.game();
    const Lord& lord = visit.get<UserLordMgr>().lord;
    const auto held = [&](const char* id) { return game.books.count(id); };
    const auto attackInBattle = [&] { return battleLord(game.books, {})["lord_property"]["atk_p"].get<int>(); };
    int rises = 0;
    // Counts over the whole visit. Several gems, a few forging steps and a removal must come to
    // one such event by the end.
    game.events.addTaskListener(game, UserLordMgr::HISTORY_SWORD_UP, [&](const TaskEvent&) { ++rises; });
    const std::int64_t sword = lord.sword;
    const int attack = attackInBattle();

    visit.tap("lord");
    visit.tap("to_gem");
    EXPECT_TRUE(game.redDots.state(RedDot::EQUIP_CAN_INSERT_GEM).get());
    EXPECT_FALSE(visit.part<QEButton>("remove_all").getIsEnabled());
    // The first three gems fill sockets 1, 2 and 3. The part sockets/1 counts from 0, so tapping
    // it empties socket 2 and gives GEM2_4 back, and GEM1_4 then goes into the gap.
    for (const char* gem : {"strip/GEM3_6", "strip/GEM2_4", "strip/GEM4_3", "sockets/1", "strip/GEM1_4"})
        visit.tap(gem);
    EXPECT_EQ(lord.equip_on.get(1).gem, (std::map<int, std::string>{{1, "GEM3_6"}, {2, "GEM1_4"}, {3, "GEM4_3"}}));
    EXPECT_FALSE(checkCanInsertGem(game.books, lord.equip_on.get(1))) << "the fourth socket is locked";
    EXPECT_EQ(held("GEM2_4"), 7);
    EXPECT_EQ(attackInBattle(), attack + 100);
    EXPECT_GT(lord.sword.get(), sword);

    visit.tapTab("forge_tips11");
    visit.tap("upgrade/go");
    // The gems brought 100, and the first forging step adds 5 to that.
    EXPECT_EQ(attackInBattle(), attack + 105);
    EXPECT_EQ(held(forgingTool), 59);
    EXPECT_TRUE(visit.part<QELabel>("chance").text().ends_with(" 90%"));
    visit.tap("rapid");
    // The lowest goal on offer is the next level, so confirming it as it stands ends at 2.
    EXPECT_FALSE(visit.part<QEButton>("lower").getIsEnabled());
    visit.tap("confirm");
    EXPECT_EQ(lord.equip_on.get(1).gem_s, 2);

    visit.tapTab("word_synthesis");
    auto& count = visit.part<QETextInput>("count");
    // Leaves the field in editing, so the figure is not corrected yet; the caller decides whether
    // stopEditing or a tap elsewhere ends it.
    const auto write = [&](const char* figure) {
        count.startEditing();
        count.setText("");
        count.typed(figure);
    };
    // He has 22 of GEM1_1 and four make one, so 5 is the most. What is no number, below one or
    // above 5 turns into 5, while 2 stays.
    for (const auto& [written, taken] : {std::pair{"0", "5"}, {"x", "5"}, {"6", "5"}, {"2", "2"}}) {
        write(written);
        count.stopEditing();
        EXPECT_EQ(count.getText(), taken) << written;
    }
    visit.get<UserItemMgr>().buyItems({RAID_ID, 1});
    visit.wait();
    EXPECT_EQ(count.getText(), "2") << "whatever comes into the bag";
    // 9 is more than he can make. The tap on compose only ends the editing and corrects the
    // figure, and nothing is used up; with 2, which needs no correcting, the same tap takes 2 * 4
    // = 8 gems and leaves 14.
    write("9");
    visit.tap("compose");
    EXPECT_EQ(held("GEM1_1"), 22) << "he has yet to see what took the place of his figure";
    write("2");
    visit.tap("compose");
    EXPECT_EQ(held("GEM1_1"), 14);
    EXPECT_EQ(held("GEM1_2"), 2);
    // No figure is written this time. Seven of GEM2_4 are enough for one GEM2_5, which leaves
    // three.
    for (const char* step : {"grades/0", "grades/3", "grades/5", "compose"})
        visit.tap(step);
    EXPECT_EQ(held("GEM2_4"), 3);
    EXPECT_EQ(held("GEM2_5"), 1);

    visit.tap("grades/11");
    EXPECT_TRUE(visit.findText(tr("GEM_tips6", 9))) << "the list stays where it was scrolled";

    const std::int64_t diamonds = held("D");
    visit.tap("more_4");
    visit.tap("ways/0");
    visit.part<QESliderBar>("gems/1/slider").setBarValue(3);
    visit.part<QESliderBar>("gems/3/slider").setBarValue(1);
    visit.tap("buy");
    EXPECT_EQ(held("GEM2_2"), 3);
    // The price of both choices together, three of one gem and one of the other.
    EXPECT_EQ(held("D"), diamonds - 160);
    EXPECT_EQ(visit.part<QESliderBar>("gems/1/slider").getNum(), 0);
    visit.tap("frame_close");

    visit.tapTab("gem_setting");
    visit.tap("remove_all");
    EXPECT_EQ(held("GEM3_6"), 1);
    // Back to the value from before the first gem although gem_s is 2 by now: forging counts only
    // through gems that are set.
    EXPECT_EQ(lord.sword.get(), sword);
    visit.tap("strip/GEM1_4");
    visit.tap("frame_close");
    EXPECT_EQ(rises, 1);
}

TEST(GemPlaying, fullSocketsRefuseAndEachPageKeepsItsChoice)
{
    int sent = 0;
    Visit visit("fullSockets");
    visit.tap("lord");
    visit.tap("to_gem");
    // Counts the requests and lets them through unharmed. It is put in place once the page is
    // open, so that what was sent on the way there does not count.
    UnsteadyLine::of(visit.device()).mishap = [&](auto&) { return ++sent, UnsteadyLine::Mishap{}; };
    visit.tap("strip/GEM1_1");
    EXPECT_EQ(sent, 0);

    // Another piece, which does have room. The grade is chosen before he goes back to set a gem,
    // and the target name at the end shows that the synthesis page kept it.
    visit.tap("pieces/worn6");
    visit.tapTab("word_synthesis");
    visit.tap("grades/3");
    visit.tapTab("gem_setting");
    visit.tap("strip/GEM1_1");
    EXPECT_GT(sent, 0);
    EXPECT_EQ(visit.get<UserLordMgr>().lord.equip_on.get(6).gem.size(), 1u);
    visit.tapTab("word_synthesis");
    EXPECT_EQ(visit.part<QELabel>("target_name").text(), tr("item_name_GEM3_2"));
}

TEST(GemPlaying, aBuildWithoutGemsShowsNeitherEntryNorSockets)
{
    Visit visit(Visit::Options{});
    for (const bool closed : {false, true}) {
        // The switch is set before he enters, once for either value, and both the entry and the
        // sockets have to follow it.
        visit.configure({{"CLOSE_GEM_Entrance", closed}});
        visit.enter("jeweller");
        visit.tap("lord");
        EXPECT_EQ(visit.find("to_gem") == nullptr, closed);
        visit.tap("slot_2");
        // Seen in both rounds, which proves that the window of the piece did open; without it, a
        // missing GEM_tips8 would prove nothing.
        EXPECT_TRUE(visit.findText("word_takeOff"));
        EXPECT_EQ(visit.findText("GEM_tips8") == nullptr, closed);
    }
}

}
