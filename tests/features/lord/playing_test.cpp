/*
 * Plays the lord's side of the game through a Visit: a test enters with a named account, sends
 * actions through the managers or taps the windows as a player would, and then reads what has
 * become of the books. The fixture holds one visit at a time and fetches its managers and the Lord
 * from it at every call, so enter() has to come first. Some tests edit the client's books alone or
 * let the line distort the server's answers, to see how the client copes. What they have changed
 * on one side only has to be put back, because of the comparison at the end of a visit.
 */
#include "core/days.h"
#include "lord/model/equip_mgr.h"
#include "lord/model/fashion_mgr.h"
#include "lord/model/lord_mgr.h"
#include "lord/model/skill_mgr.h"
#include "lord/model/stamina_mgr.h"
#include "lord/model/title_mgr.h"
#include "lord/model/way_back.h"
#include "lord/rules/power.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"
#include "ui/widgets/text_input.h"
#include "vip/model/vip_mgr.h"

#include <gtest/gtest.h>

// The whole game against a real server. Each visit ends by comparing the books of both.

namespace vq
{

namespace
{

// The request of the server's test action. fields() ties the name "items" to the member, as a
// ServerAction needs for what it sends.
struct Gift {
    Items items;
    static void fields(auto& f) { f("items", &Gift::items); }
};

class Lordship : public testing::Test
{
protected:
    // A second call destroys the running visit before it makes the next one. References to its
    // game, managers or Lord are dead from then on, and events have to be listened to again.
    void enter(const std::string& account) { visit_.emplace(account); }
    Visit& visit() { return *visit_; }
    Game& game() { return visit().game(); }
    UserLordMgr& mgr() { return visit().get<UserLordMgr>(); }
    LordEquipMgr& smith() { return visit().get<LordEquipMgr>(); }
    StaminaMgr& stamina() { return visit().get<StaminaMgr>(); }
    LordTitleMgr& titles() { return visit().get<LordTitleMgr>(); }
    const Lord& lord() { return mgr().lord; }
    std::int64_t count(const std::string& id) { return game().books.count(id); }

    // How often an event comes from now on.
    const int& heard(const std::string& event)
    {
        // A new event starts at zero. The listener writes through this reference while the test
        // reads the same one, so a test can take it once and look at it after each step.
        int& times = heard_[event];
        game().events.addTaskListener(game(), event, [&times](const TaskEvent&) { ++times; });
        return times;
    }
    // The pause lets the answer arrive and enter the books, so that the next line of a test can
    // already check them.
    template <class Action, class Asked>
    void send(const Action& action, const Asked& asked)
    {
        action(asked);
        visit().wait(0.2);
    }
    // The bag is keyed by the single piece, not by its kind, and actions ask for that key. Of
    // several pieces of one kind the first is taken; at least one has to be in the bag.
    std::string keyOf(const std::string& id)
    {
        return std::ranges::find_if(lord().equip_bag, [&](const auto& piece) { return piece.second.id == id; })->first;
    }
    // Takes the key of a piece, such as worn3, and not the id of its kind.
    void strengthen(const std::string& idu) { send(smith().doForging, smith().orderFor(idu, ForgeWork::strengthen)); }

private:
    // Listeners hold references to these counts, so the map stands before visit_: members are
    // destroyed in reverse order, and the visit goes first. A std::map also leaves its entries
    // where they are when more events join.
    std::map<std::string, int> heard_;
    std::optional<Visit> visit_;
};

}

// The popup has to hold back while the bag is open, appear when it closes, refuse a tap that comes
// too soon, and go with the back key.
TEST_F(Lordship, severalLevelsAreOneEventAndOnePopupWhenTheWindowCloses)
{
    enter({});
    const int &rises = heard(UserLordMgr::LORD_LVUP), &bests = heard(UserLordMgr::SWORD_UPGRADE);
    const std::int64_t before = lord().sword;
    visit().tap("btn_bag");
    // Five books make 50 experience. Level 2 begins at 10 and level 3 at 26, so one answer carries
    // him over several levels, and the event may still come only once.
    send(mgr().lvUp, ItemAmount{"EXPL1", 5});
    EXPECT_EQ(lord().lv, 4);
    EXPECT_EQ(rises, 1);
    EXPECT_EQ(lord().sword, swordOf(game().books));
    // The books have the new power at once, while the manager still remembers the one from before
    // the rise.
    EXPECT_EQ(mgr().getOldLordSword(), before);
    EXPECT_FALSE(visit().find("go_on"));

    visit().tap("frame_close", 0.4);
    visit().tap("glass", 0.1);
    EXPECT_TRUE(visit().find("glass")) << "too early to close";
    visit().wait(1.2);
    visit().back(); // the key is as good as a tap
    visit().wait(2.2);
    EXPECT_EQ(visit().views().top(), nullptr) << "what has opened flies to its place";
    EXPECT_EQ(bests, 1);
}

// Holding is played as a drag that ends where it began. One press has to use up all five books, 10
// experience each, and the message gives their sum.
TEST_F(Lordship, aHeldBookIsReadAgainAndAgainUntilNoneIsLeft)
{
    enter({});
    game().routes.goTo("lord_exp");
    visit().wait();
    const Vec2 book = visit().part("EXPL1").worldPos();
    visit().drag(book, book, 3);
    EXPECT_EQ(count("EXPL1"), 0);
    EXPECT_TRUE(visit().findText("×5"));
    EXPECT_EQ(lord().exp, 50);
}

// The worn piece returns to the bag under its own key, worn2, with its strengthening. Though he is
// weaker without it, its arrival in the bag must not be taken for a find and offered to him.
TEST_F(Lordship, aReplacedPieceGoesBackWithAllItHas)
{
    enter("lordSmith");
    const LordEquip worn = lord().equip_on.get(2);
    const std::int64_t before = lord().sword;
    send(smith().setLordEquip, WearEquip{keyOf("EQ1_2")});
    EXPECT_EQ(lord().equip_on.get(2).id, "EQ1_2");
    EXPECT_EQ(lord().equip_bag.get("worn2").streng, worn.streng);
    EXPECT_LT(lord().sword, before);
    EXPECT_FALSE(visit().find("btn_float_msg_ok")) << "what he takes off is no news";
    EXPECT_TRUE(game().redDots.state(RedDot::LORD_EQUIP_WEAR).get());
    send(smith().setLordEquip, WearEquip{keyOf("EQ7_1")});
    EXPECT_FALSE(game().redDots.state(RedDot::LORD_EQUIP_WEAR).get());
}

// A cell of the bag is named after the key of its piece. One frame_close has to leave no window at
// all, which shows that the bag closed itself on the way.
TEST_F(Lordship, equipmentUsedFromTheBagLeadsToWhereItIsPutOn)
{
    enter("lordSmith");
    visit().tap("btn_bag");
    visit().tap("goods/" + keyOf("EQ1_2"));
    visit().tap("use");
    EXPECT_TRUE(visit().find("btn_lord_equip"));
    visit().tap("frame_close");
    EXPECT_EQ(visit().views().top(), nullptr) << "the bag has gone";
}

TEST_F(Lordship, aBetterPieceIsOfferedAndTheFirstLeadsToTheControlsOfTheGuide)
{
    enter("lord19");
    game().device.config.SKIP_GUIDE = false;
    // Edits the client's books without asking the server, then waits long enough for an offer to
    // appear. The invented pieces are taken out again before the end, since the server knows
    // nothing of them.
    const auto change = [&](const std::function<void(BindableArray<LordEquip>&)>& bag) {
        game().books.change([&](Ledger& me) { bag(me.mine<Lord>().equip_bag); });
        visit().wait(1.2);
    };
    change([](auto& bag) { bag.set("new", {"EQ2_3"}); });
    EXPECT_FALSE(visit().find("btn_float_msg_ok")) << "above his level";
    change([](auto& bag) { bag.remove("new"), bag.set("newer", {"EQ1_3"}); });
    EXPECT_TRUE(visit().find("btn_float_msg_ok"));
    change([](auto& bag) { bag.remove("newer"); });
    EXPECT_FALSE(visit().find("btn_float_msg_ok")) << "what he no longer has is old news";
    // From here on the server has to know the piece, or he couldn't put it on, so this one is
    // granted by a real action.
    const ServerAction<Gift> grant(mgr(), "TestAction.grant");
    send(grant, Gift{{{"EQ1_3", 1}}});
    visit().wait(1.2);
    // He wears nothing yet, so the offer only leads to the equipment window, where he puts the
    // piece on by hand. The tabs are then changed back and forth to see that each brings its
    // controls.
    visit().tap("btn_float_msg_ok", 1.5);
    visit().tap("btn_lord_equip");
    visit().tapText("word_wear");
    EXPECT_EQ(lord().equip_on.size(), 1u);
    visit().tap("btn_lord_skl_tab");
    EXPECT_TRUE(visit().find("btn_lord_skl_icon"));
    visit().tap("btn_lord_equip_tab");
    EXPECT_TRUE(visit().find("btn_lord_equip"));
}

// The counterpart of the test above: with one piece already worn, a tap on the offer puts the new
// one on directly. It is worn only when the flight has ended, so the check at 0.4 finds slot 3
// still empty.
TEST_F(Lordship, aLaterPieceFliesToHimAndIsWornFromItsCard)
{
    enter("lord19");
    send(smith().setLordEquip, WearEquip{keyOf("EQ1_2")});
    const ServerAction<Gift> grant(mgr(), "TestAction.grant");
    send(grant, Gift{{{"EQ1_3", 1}}});
    visit().wait(1.2);
    visit().tap("btn_float_msg_ok", 0.4);
    EXPECT_FALSE(lord().equip_on.contains(3)) << "it is still flying";
    visit().wait(1);
    EXPECT_EQ(lord().equip_on.get(3).id, "EQ1_3");
    EXPECT_EQ(visit().views().top(), nullptr);
}

// The event carries which forge page he left and for which piece. LordWayBack has to keep both,
// for the tap on the button afterwards names no piece, and yet it must be the one in slot 2 that
// advances.
TEST_F(Lordship, backFromAStageTheForgeOpensWhereHeLeftIt)
{
    enter("lordSmith");
    game().events.dispatchEvent(
        {"leavingForStage", {{"way", static_cast<int>(LordAccessWay::forgingHouseLvUp)}, {"idu", "worn2"}}});
    visit().get<LordWayBack>().openAllRelevantView();
    visit().wait();
    visit().tap("upgrade/go");
    EXPECT_EQ(lord().equip_on.get(2).id, "EQ4_2");
}

TEST_F(Lordship, aWholeSuitAddsItsBonusAndShowsTheNextOne)
{
    enter("lordSmith");
    auto& wardrobe = visit().get<LordFashionMgr>();
    Tables& tables = game().device.tables;
    const auto shown = [&] { return getHasAndUnlockSuit(tables, lord(), game().books.now()); };
    const int& whole = heard(LordFashionMgr::COLLEGE_SUIT_FASHION);
    // An id is the figure times 1000, plus 100 for a sword or 200 for wings, plus the number of
    // the suit. For figure 1 the sword of suit 3 is 1103.
    const int figure = lookOf(lord()).figure() * 1000, clothes = figure + 3, sword = figure + 103, wings = figure + 203;
    const std::int64_t silk = count("FS4"), power = lord().sword;
    EXPECT_EQ(shown(), (std::vector{1, 2}));

    for (const int id : {clothes, sword, wings})
        send(wardrobe.buyLordFashion, OfFashion{id});
    // Three pieces are bought, but only the last makes the suit whole, so the event comes once.
    // That also brings suit 3 into the list of those shown.
    EXPECT_EQ(whole, 1);
    EXPECT_EQ(shown(), (std::vector{1, 2, 3}));
    EXPECT_EQ(count("FS4"), silk - 3 * 850);
    EXPECT_EQ(lookOf(lord()).wing, wings);
    const LordAttributes plain = getAllAttrByFashion(game().books);
    // Each of the three pieces gives 170 and the whole suit 140 more, 650 together.
    EXPECT_EQ(plain.total(), 3 * 170 + 140);
    EXPECT_GT(lord().sword, power);
    EXPECT_EQ(lord().sword, swordOf(game().books));

    EXPECT_TRUE(game().redDots.state(RedDot::LORD_FASHION, "strength").get());
    // Two levels are bought one after the other. The attack may grow by the 15 of the second level
    // alone, not by the sum of both.
    for (int level = 1; level <= 2; ++level)
        send(wardrobe.intensifyFashion, OfFashion{sword});
    EXPECT_EQ(getAllAttrByFashion(game().books).t_attack, plain.t_attack + 15) << "a level replaces the one below";

    // The request names the whole outfit, not a change to it. With only the sword in it the wings
    // come off, and the clothes fall back to those of suit 1.
    send(wardrobe.setLordFashion, WearFashion{{sword}});
    visit().checkBooks();
    visit().comeBack();
    EXPECT_EQ(lookOf(lord()).sword, sword);
    EXPECT_EQ(lookOf(lord()).clothes, figure + 1);
    EXPECT_EQ(lookOf(lord()).wing, 0);
    // The manager is fetched again, because wardrobe was taken before the restart.
    send(visit().get<LordFashionMgr>().setLordFashion, WearFashion{});
    EXPECT_TRUE(lord().dressOn.empty());
}

TEST_F(Lordship, piecesOfASuitThatIsNotInTheGameAreDropped)
{
    enter("lordSmith");
    // Of these swords only 1102 belongs to a listed suit; 1112 and 1199 would be of suits 12 and
    // 99. Since he wears 1112, dropping it has to undress him too, or dressOn would name a piece
    // he doesn't have.
    game().books.change([](Ledger& me) {
        Lord& his = me.mine<Lord>();
        his.dress.set(swordSite, {{1102, {}}, {1112, {}}, {1199, {}}});
        his.dressOn.set(swordSite, 1112);
        dropUnlistedFashion(me);
    });
    EXPECT_EQ(lord().dress.get(swordSite).size(), 1u);
    EXPECT_TRUE(findFashion(lord(), 1102));
    EXPECT_TRUE(lord().dressOn.empty());
    game().books.change([](Ledger& me) { me.mine<Lord>().dress.updateTo({}); }); // as the server has it
}

TEST_F(Lordship, theForgeRestsAcrossARestartAndIsPaidForOnce)
{
    enter("lordSmith");
    const auto dot = [&] { return game().redDots.state(RedDot::LORD_EQ_STR, "lord_eq_3").get(); };
    EXPECT_TRUE(dot());
    // Each strengthening adds to the rest until the forge is blocked. The limit of ten tries keeps
    // the loop finite if that never happens, and the ASSERT then ends the test.
    for (int i = 0; i < 10 && !smith().forgeRest->blocked; ++i)
        strengthen("worn3");
    ASSERT_TRUE(smith().forgeRest->blocked);
    EXPECT_FALSE(dot());
    const int level = lord().equip_on.get(3).streng;
    strengthen("worn3");
    EXPECT_EQ(lord().equip_on.get(3).streng, level);

    visit().comeBack(600);
    ASSERT_TRUE(smith().forgeRest->blocked);
    // Worked out before the action is sent, as the price depends on the time that is left: 61
    // seconds cost 2 diamonds, 60 cost 1.
    const std::int64_t after = count("D") - forgeRestPrice(smith().forgeRest->until - game().serverTime.now());
    send(smith().delForgingCd, NoParams());
    EXPECT_EQ(count("D"), after);
    EXPECT_TRUE(dot());

    for (int i = 0; i < 10 && !smith().forgeRest->blocked; ++i)
        strengthen("worn3");
    game().routes.goTo("forging", {{"idu", "worn3"}});
    visit().wait();
    // With the forge blocked, this tap asks whether he will pay to end the rest. The question is
    // left open while the rest runs out by itself; it has to vanish, and no diamond may be taken.
    visit().tap("upgrade/go");
    visit().pass(2400);
    EXPECT_FALSE(smith().forgeRest->blocked);
    EXPECT_FALSE(visit().find("btn_msgbox_confirm")) << "the question ends with the rest";
    EXPECT_EQ(count("D"), after);
}

TEST_F(Lordship, aVipsForgeNeedsNoRestWhateverItsServerCounts)
{
    enter("lordSmith");
    for (int i = 0; i < 10 && !smith().forgeRest->blocked; ++i)
        strengthen("worn3");
    ASSERT_TRUE(smith().forgeRest->blocked);
    VipMgr& vips = visit().get<VipMgr>();
    // Adds points until VIP level 4 is reached, with at most 20 tries. The level alone isn't
    // enough for what follows: VIP also has to be activated, and that frees the forge at once.
    for (int i = 0; i < 20 && game().user.actorInfo.user_info.vip_lv < 4; ++i)
        send(vips.addVipPoint, UseVipItem{"VIPC3", 1});
    send(vips.activateVip, UseVipItem{"VIPA3", 1});
    EXPECT_FALSE(smith().forgeRest->blocked);

    // Called for each request. An empty Mishap leaves the answer as it is; only that of
    // forgingView is rewritten, so that it reports a rest of 1800 seconds to a VIP who needs none.
    UnsteadyLine::of(visit().device()).mishap = [](const HttpRequest& request) {
        UnsteadyLine::Mishap mishap;
        if (request.url.find("forgingView") != std::string::npos)
            mishap.retold = [](const std::string& answer) {
                Value told = Value::parse(answer);
                told["info"] = {{"cd", 1800}, {"clean", 1}};
                return told.dump();
            };
        return mishap;
    };
    game().routes.goTo("forging", {{"idu", "worn3"}});
    visit().wait();
    EXPECT_FALSE(smith().forgeRest->blocked);
    // Ending the VIP time in the books is enough to block the forge, without another request. The
    // rest that the server reported was kept all along and merely didn't count.
    game().books.change([](Ledger& me) { me.mine<Vip>().until = 0; });
    EXPECT_TRUE(smith().forgeRest->blocked) << "he is a VIP no more";
}

TEST_F(Lordship, diamondsBuyOnlyTheMaterialsThatAreMissing)
{
    enter("lordSmith");
    const EquipAdvance& step = game().device.tables.get<EquipAdvance>().at("EQ3_1");
    const Items missing = missingOf(game().books, step.need_item);
    // The sum below holds only if a single material is short. Of EQIT4_1 he has enough, so it is
    // paid from his stock, and diamonds replace just the missing EQG4_1 at 16 apiece.
    ASSERT_EQ(missing.size(), 1u);
    const std::int64_t diamonds = count("D"), spare = count("EQIT4_1") - step.need_item.at("EQIT4_1");
    game().routes.goTo("forging", {{"type", 2}, {"idu", "worn1"}});
    visit().wait();
    visit().tap("buy");
    visit().tap("buy");
    visit().tap("btn_msgbox_confirm");
    EXPECT_EQ(lord().equip_on.get(1).id, "EQ4_1");
    EXPECT_EQ(lord().equip_on.get(1).streng, 60);
    EXPECT_EQ(count("D"), diamonds - 16 * missing.at("EQG4_1"));
    EXPECT_EQ(count("EQG4_1"), 0);
    EXPECT_EQ(count("EQIT4_1"), spare);
}

TEST_F(Lordship, eachOfTwoQuickTapsRaisesHisSkill)
{
    enter("lordSmith");
    const int level = lord().have_skill.get("SK5");
    visit().tap("lord");
    // The position is taken once, before the first tap, so both taps strike the same spot even if
    // the window is redrawn between them.
    const Vec2 raise = visit().part("tiers/1/raise").worldPos();
    visit().tapAt(raise, 0.15);
    visit().tapAt(raise);
    EXPECT_EQ(lord().have_skill.get("SK5"), level + 2);
}

TEST_F(Lordship, aResetTakesTheBookAndGivesHalfTheRunesBack)
{
    enter("lordSmith");
    const std::int64_t runes = count("MT1"), books = count("SR1"), diamonds = count("D");
    ASSERT_EQ(lord().have_skill.get("SK1"), 9);
    ASSERT_EQ(lord().have_skill.get("SK5"), 6);
    send(visit().get<LordSkillMgr>().resetLordSkill, NoParams());
    EXPECT_TRUE(lord().have_skill.empty());
    // The runes spent on his skills come to 3000, so 1500 return. He owns a reset book, and his
    // diamonds therefore stay untouched.
    EXPECT_EQ(count("MT1"), runes + (1500 + 2 * 750) / 2);
    EXPECT_EQ(count("SR1"), books - 1);
    EXPECT_EQ(count("D"), diamonds);
    EXPECT_EQ(lord().sword, swordOf(game().books));
}

TEST_F(Lordship, staminaComesBackAndPotionsCountUntilTheServersMidnight)
{
    enter("lordTired");
    // One point of stamina returns every 300 seconds. The 20 seconds more keep the check clear of
    // the very moment when the third one falls due.
    visit().pass(3 * 300 + 20);
    EXPECT_EQ(lord().power, 3);
    for (int i = 0; i < 5; ++i)
        send(stamina().addLordStamina, GainStamina{.item_id = staminaPotion, .type = 1});
    send(stamina().addLordStamina, GainStamina{"PW1", 3});
    // The 3 points that came back by themselves count in power but not in day_power, which sums up
    // only what the items gave.
    EXPECT_EQ(lord().power, 333);
    EXPECT_EQ(lord().day_power, 330);
    EXPECT_EQ(stamina().potionsLeft(), 1);
    EXPECT_EQ(count("D"), 1100 - 5 * 40);

    const double now = game().serverTime.now();
    // Stops a minute before the server's midnight: with four hours left, 14400 - 60 = 14340
    // seconds pass. The next 120 seconds then cross it, and the day's six potions are there again,
    // while his stamina stays as it was.
    visit().pass(static_cast<double>(nextDayStart(now)) - now - 60);
    visit().checkBooks();
    EXPECT_EQ(stamina().potionsLeft(), 1);
    visit().pass(120);
    EXPECT_EQ(stamina().potionsLeft(), 6);
    EXPECT_EQ(lord().power, 333);
}

TEST_F(Lordship, aTimedTitleEndsAndOnlyTheWornOneIsCountedDown)
{
    enter("lordSmith");
    const int& worn = heard(LordTitleMgr::SWEAR_TITLE);
    titles().loadTitles(titles(), [] {});
    send(titles().requestSwearTitle, WearTitle{"TT70"});
    send(titles().requestSwearTitle, WearTitle{"TT30"});
    EXPECT_EQ(worn, 2);
    EXPECT_TRUE(titles().hasTitle("TT70"));
    // TT70 lasts a day and is no longer worn. It has to be gone from his titles a minute later,
    // without touching TT30, which he wears.
    visit().pass(secondsADay + 60);
    EXPECT_EQ(lord().title.get(), "TT30");
    EXPECT_FALSE(titles().hasTitle("TT70"));

    enter("lordSmith");
    send(titles().requestSwearTitle, WearTitle{"TT70"});
    // The same title, now worn and with a restart in between. He returns 300 seconds before its
    // end; 400 seconds more carry him past it, and the worn title has to be cleared.
    visit().comeBack(secondsADay - 300);
    EXPECT_EQ(lord().title.get(), "TT70");
    visit().pass(400);
    EXPECT_EQ(lord().title.get(), "");
}

TEST_F(Lordship, aNewTitleIsToldOnceNoWindowIsOpen)
{
    enter("lordSmith");
    // Waits equally long in both cases, so that the first answer is no because of the open window
    // and not because it was asked too early.
    const auto isTold = [this] {
        visit().wait(2);
        return visit().findText(tr("title_gained")) != nullptr;
    };
    visit().tap("btn_bag");
    titles().titleGained.raise("TT1");
    EXPECT_FALSE(isTold());
    visit().views().closeAll();
    EXPECT_TRUE(isTold());
}

TEST_F(Lordship, aTitleEarnedWhileTheLineWasBrokenIsThereWhenHeLooksAgain)
{
    enter("lordSmith");
    const auto look = [this] {
        titles().loadTitles(titles(), [] {});
        visit().wait(0.2);
        return titles().hasTitle("TT1");
    };
    EXPECT_FALSE(look());
    // While the broadcast line is closed, the deed is reported by an ordinary request, so the news
    // of the title can't reach him. Only loading the titles again can show it.
    game().broadcast.close();
    visit().ask("TestAction.note", {{"deed", "arena_score"}, {"what", ""}, {"times", 300}});
    game().broadcast.connect();
    visit().waitFor("the line", [&] { return game().broadcast.getState() == SocketBase::State::alreadyConnected; });
    EXPECT_TRUE(look());
}

TEST_F(Lordship, aNameIsCutBeforeItIsSentAndCostsOneCard)
{
    enter("lord60");
    const std::int64_t cards = count(renameCard);
    game().routes.goTo("rename");
    visit().wait();
    // Seven characters of three bytes make 21, one more than the 20 allowed, so six remain. The
    // first tap only trims and cuts the text in the box, for him to see; the second one sends it
    // and takes the card.
    visit().part<QETextInput>("input").setText(" 一二三四五六七 ");
    visit().tap("card");
    EXPECT_EQ(visit().part<QETextInput>("input").getText(), "一二三四五六");
    EXPECT_EQ(count(renameCard), cards);
    visit().tap("card");
    EXPECT_EQ(lord().name.get(), "一二三四五六");
    EXPECT_EQ(count(renameCard), cards - 1);
    // Reads the lord from the server again, to show that the name was stored there too.
    send(mgr().updateLordInfo, NoParams());
    EXPECT_EQ(lord().name.get(), "一二三四五六");
}

TEST_F(Lordship, aLookAtTheLordAloneKeepsWhatTheSignInToldBesideHim)
{
    enter("lord60");
    // Gives him a mount and a sword on the client only. Empty fields would look the same whether
    // they were kept or wiped.
    game().books.change([](Ledger& me) {
        me.mine<Lord>().mount = "MT1_2";
        me.mine<Lord>().dress.set(swordSite, {{1102, {}}});
    });
    const auto figures = [&] {
        return std::tuple(lord().power.get(), lord().day_power.get(), lord().sword.get(), lord().mount.get(),
                          findFashion(lord(), 1102) != nullptr);
    };
    const auto before = figures();
    ASSERT_GT(lord().sword.get(), 0);
    // Cuts these fields out of each answer, as if the server had left them unsaid. A field that is
    // absent has to keep its value and not fall back to zero or empty.
    UnsteadyLine::of(visit().device()).mishap = [](const HttpRequest&) {
        return UnsteadyLine::Mishap{.retold = [](const std::string& body) {
            Value reply = Value::parse(body);
            for (const char* field : {"power", "day_power", "use_power_potion", "sword", "mount", "dress"})
                reply["info"].erase(field);
            return reply.dump();
        }};
    };
    mgr().updateLordInfo();
    visit().wait();
    EXPECT_EQ(figures(), before);
    // The line has to be honest again before the visit ends, or the final comparison would read
    // shortened answers too.
    UnsteadyLine::of(visit().device()).mishap = {};
    game().books.change([](Ledger& me) { // as the server has it
        me.mine<Lord>().mount = "";
        me.mine<Lord>().dress.updateTo({});
    });
}

TEST_F(Lordship, whatOpensIsAnnouncedWithItsUse)
{
    enter("lord19");
    std::vector<std::string> announced = game().unlocks.getUnlockItem(200, 0);
    // Features without a route can't be opened from an announcement, so they need no text about
    // their use.
    std::erase_if(announced, [this](const std::string& feature) { return !game().routes.leadsAnywhere(feature); });
    announced.push_back(game().unlocks.getUnlockItemByTaskId("MQ_180"));
    // Makes sure that the loop below has something to check, as it would pass with an empty list.
    EXPECT_GT(announced.size(), 5u);
    for (const std::string& feature : announced)
        EXPECT_TRUE(visit().device().language.hasKey("feature_use_" + feature)) << feature;
}

}
