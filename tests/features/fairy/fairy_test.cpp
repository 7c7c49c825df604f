/*
 * Covers the fairies from the rules up to the windows. The first cases call the rules on the real
 * tables; the next ones send orders to a test server and compare its answers; one answers the
 * client by hand, to fix how gaps in a reply are read; the last ones drag and tap in the windows.
 * Several cases change the server or the line beforehand, to make an answer fail or a rule harsher
 * than usual. Fairies are told apart by idu, the key of one individual, while id names her kind
 * and quality and may occur more than once.
 */
#include "fairy/model/sprite_mgr.h"
#include "game/game_fixture.h"
#include "hero/model/hero_mgr.h"
#include "hero/rules/attributes.h"
#include "places.h"
#include "serverlib/test_server.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

class FairyRules : public ::testing::Test
{
protected:
    // Members are made before this body runs, so the tables are built on packs that aren't open
    // yet. They can read their content only later, when a test asks for it.
    FairyRules() { packs.open(inSource("content")); }

    // Must be declared before the tables, which are built from it and destroyed before it.
    Packs packs;
    Tables tables{packs};
};

// If several fairies share the id, the first in the object's order is taken. An empty text means
// that there is none.
std::string keyOf(const Value& fairies, const std::string& id)
{
    for (const auto& [idu, fairy] : fairies.items())
        if (fairy["id"] == id)
            return idu;
    return {};
}

Value houseOf(TestPlayer& lord)
{
    return lord.call("FairyAction.fairyView")["info"];
}

}

TEST_F(FairyRules, experienceMakesLevelsAndWhatIsTooMuchIsLost)
{
    // The teacher's id is in no table, so she gives just the experience she carries and the
    // pupil's gain is known exactly.
    const auto learn = [&](Fairy pupil, std::int64_t exp) {
        const Fairy after = taught(tables, std::move(pupil), {{.id = "nobody", .exp = exp}});
        return std::pair(after.lv, after.exp);
    };
    EXPECT_EQ(learn({.id = "FAIRY1_2"}, 59), std::pair(1, std::int64_t(59)));
    // Experience is a running total that levels don't use up: 250 makes level 3 and stays 250. In
    // the next line a million more stops at 30'720, the total for level 10 at this quality.
    EXPECT_EQ(learn({.id = "FAIRY1_2"}, 250), std::pair(3, std::int64_t(250)));
    EXPECT_EQ(learn({.id = "FAIRY1_2", .lv = 9, .exp = 20'000}, 1'000'000), std::pair(10, std::int64_t(30'720)));
    // A letter is worth 100 experience to a pupil but can't learn anything itself.
    EXPECT_EQ(taught(tables, {.id = "FAIRY1_5"}, {{.id = fairyLetter}}).exp, 100);
    EXPECT_FALSE(canLearn(tables, {.id = fairyLetter}));
    EXPECT_FALSE(canLearn(tables, {.id = "FAIRY1_2", .lv = 10}));
}

TEST_F(FairyRules, cellsCostMoreAndMore)
{
    EXPECT_EQ(priceOfCells(tables, 8, 9), 4);
    // Four cells cost 28, not four times the 4 of the first one.
    EXPECT_EQ(priceOfCells(tables, 8, 12), 28);
}

TEST_F(FairyRules, theWeakestTeachFirstAndOnlyWhileThereIsSomethingToLearn)
{
    // One fairy for each condition: "a" has reached the top level, "b" is at level 9, "d" is
    // locked, "f" and "g" are letters. So "b" is the pupil, and two teachers are enough for what
    // she can still learn; the others are spared.
    const BindableArray<Fairy> store({{"a", {.id = "FAIRY1_5", .idu = "a", .lv = 10, .exp = 245'760}},
                                      {"b", {.id = "FAIRY2_4", .idu = "b", .lv = 9, .exp = 122'700}},
                                      {"c", {.id = "FAIRY3_4", .idu = "c"}},
                                      {"d", {.id = "FAIRY3_2", .idu = "d", .locked = true}},
                                      {"e", {.id = "FAIRY4_2", .idu = "e"}},
                                      {"f", {.id = fairyLetter, .idu = "f"}},
                                      {"g", {.id = fairyLetter, .idu = "g"}}});
    const auto lesson = lessonForAll(tables, store);
    ASSERT_TRUE(lesson);
    EXPECT_EQ(lesson->pupil.idu, "b") << "the best who can still learn";
    ASSERT_EQ(lesson->teachers.size(), 2u);
    EXPECT_EQ(lesson->teachers.back().id, fairyLetter);
    // Letters alone make no lesson, for there is no pupil among them.
    EXPECT_FALSE(lessonForAll(tables, BindableArray<Fairy>({{"f", {.id = fairyLetter, .idu = "f"}}})));
}

TEST_F(FairyRules, everyFairyHasAllThatTheTablesAskOfHer)
{
    for (int kind = 1; kind <= 9; ++kind)
        for (int quality = 2; quality <= 5; ++quality) {
            const std::string id = fmt::format("FAIRY{}_{}", kind, quality);
            EXPECT_EQ(topFairyLevel(tables, quality), 10);
            // The same fairy at level 10 must make the hero stronger than at level 1. A kind whose
            // values were missing from the tables would leave both powers equal and fail here.
            EXPECT_GT(heroPower(tables, {.id = "H1", .fairy_ = {{"1", {id, 10}}}}),
                      heroPower(tables, {.id = "H1", .fairy_ = {{"1", {id, 1}}}}))
                << id;
        }
    // Odds are given in millionths, and a list is complete when they add up to exactly 1'000'000.
    const auto covers = [](const FairyDraws& draws) {
        int sum = 0;
        for (const FairyDraw& draw : draws)
            sum += draw.odds;
        return sum == 1'000'000;
    };
    for (int caller = 1; caller <= fairyCallers; ++caller)
        EXPECT_TRUE(covers(callerDraws(tables, caller))) << caller;
    EXPECT_TRUE(covers(kingsDraws(tables)));
}

TEST(FairyServer, refusesWhatCannotBeAndKeepsEverything)
{
    TestServer server;
    TestPlayer lord(server, "fairyFriend");
    // Serves twice: the individuals for the orders are picked from it, and after all the refusals
    // the house must still equal it.
    const Value before = houseOf(lord);
    const auto stored = [&](const char* id) { return keyOf(before["FairyStore"], id); };
    const std::string thorn = stored("FAIRY1_5"), little = stored("FAIRY1_2"), letter = stored(fairyLetter);
    // The orders come with the answer expected for them. Among them are a fairy who is to be fed
    // to herself, a count of -1, a letter to be worn by a hero, a seat 5, and the removal of a
    // fairy whom nobody wears.
    const std::tuple<const char*, TestPlayer::Params, std::string> cases[] = {
        {"FairyAction.fairyCall", {{"type", "2"}, {"summon_index", "2"}}, "fairy_caller_sleeps"},
        {"FairyAction.fairyCall", {{"type", "2"}, {"summon_index", "6"}}, badRequest},
        {"FairyAction.fairyCall", {{"type", "3"}, {"summon_index", "4"}}, badRequest},
        {"FairyAction.collectFairyOne", {{"idu", thorn}}, badRequest},
        {"FairyAction.unlockStoreSpace", {{"num", "41"}}, badRequest},
        {"FairyAction.unlockStoreSpace", {{"num", "8"}}, badRequest},
        {"FairyAction.Combine", {{"type", "1"}, {"eat", thorn}, {"food", thorn}}, badRequest},
        {"FairyAction.Combine", {{"type", "1"}, {"eat", letter}, {"food", thorn}}, "Spirit_tips14"},
        {"FairyAction.exchangeFairy", {{"fairy_id", "FAIRY1_5"}, {"num", "2"}}, std::string(shortageText(fairyDust))},
        {"FairyAction.exchangeFairy", {{"fairy_id", "FAIRY1_5"}, {"num", "-1"}}, badRequest},
        {"FairyAction.setHeroFairy", {{"hero_idu", "H2"}, {"pos", "1"}, {"fairy_idu", letter}}, "elf_tips_2"},
        {"FairyAction.setHeroFairy", {{"hero_idu", "H2"}, {"pos", "5"}, {"fairy_idu", thorn}}, badRequest},
        {"FairyAction.unsetHeroFairy", {{"hero_idu", "H2"}, {"pos", "1"}, {"fairy_idu", thorn}}, badRequest}};
    for (const auto& [action, params, msg] : cases)
        EXPECT_EQ(lord.call(action, params)["msg"], msg) << action << Value(params);
    EXPECT_EQ(houseOf(lord), before);

    // An accepted order shows that the hero and the seat were not what the refusals above were
    // about. A second fairy for the same seat is then refused with a message of its own.
    ASSERT_EQ(lord.call("FairyAction.setHeroFairy", {{"hero_idu", "H2"}, {"pos", "1"}, {"fairy_idu", thorn}})["msg"],
              "success");
    EXPECT_EQ(lord.call("FairyAction.setHeroFairy", {{"hero_idu", "H2"}, {"pos", "1"}, {"fairy_idu", little}})["msg"],
              "elf_tips_1");
}

TEST(FairyServer, aWornFairyKeepsWhatSheHasLearned)
{
    TestServer server;
    TestPlayer lord(server, "fairyFriend");
    const Value store = houseOf(lord)["FairyStore"];
    const std::string pupil = keyOf(store, "FAIRY2_4"), letter = keyOf(store, fairyLetter);
    ASSERT_EQ(lord.call("FairyAction.Combine", {{"type", "1"}, {"eat", pupil}, {"food", letter}})["msg"], "success");
    // One set of values serves for putting on and taking off, because the removal also names hero,
    // seat and fairy.
    const TestPlayer::Params place{{"hero_idu", "H2"}, {"pos", "2"}, {"fairy_idu", pupil}};
    ASSERT_EQ(lord.call("FairyAction.setHeroFairy", place)["msg"], "success");
    const Value back = lord.call("FairyAction.unsetHeroFairy", place)["info"]["FairyStore"];
    // She had learned nothing before, so the 100 are the letter's, and they have come back with
    // her from the seat.
    EXPECT_EQ(back[pupil]["exp"], 100);
}

TEST(FairyServer, collectedFairiesMoveInAndSleepyOnesPay)
{
    TestServer server;
    TestPlayer lord(server, "fairyFriend");
    lord.call("FairyAction.exchangeFairy", {{"fairy_id", fairyLetter}, {"num", "1"}});
    const std::string first = keyOf(houseOf(lord)["FairyView"], "FAIRY3_2");
    EXPECT_EQ(lord.call("FairyAction.collectFairyOne", {{"idu", first}})["msg"], "success");
    // Asked anew from the server at each call, so the two counts are independent of the answers
    // under test.
    const auto blossoms = [&] { return lord.call("IndexAction.run")["info"]["bagView"]["item_list"]["FA"].get<int>(); };
    const int before = blossoms();
    const Value news = lord.call("FairyAction.collectFairy")["info"];
    // One fairy is still waiting and eight live in the store. The 5000 are the price of one sleepy
    // fairy, the same as in the next test. Asking again is refused instead of giving an empty
    // success.
    EXPECT_EQ(news["FairyView"].size(), 1u);
    EXPECT_EQ(news["FairyStore"].size(), 8u);
    EXPECT_EQ(blossoms(), before + 5000);
    EXPECT_EQ(lord.call("FairyAction.collectFairy")["msg"], "Spirit_tips10");
}

TEST(FairyServer, automaticCallsFillTheListAndSendTheSleepyOnesHome)
{
    TestServer server;
    TestPlayer lord(server, "fairyFriend");
    // So many blossoms that the calls end at the limit of the waiting list and not for want of
    // means. With the list full, a single call is refused.
    lord.call("TestAction.grant", {{"items", R"({"FA": 5000000})"}});
    const Value news = lord.call("FairyAction.fairyCall", {{"type", "1"}})["info"];
    EXPECT_EQ(news["FairyView"].size(), std::size_t(mostWaitingFairies));
    EXPECT_EQ(news["sold_gold"], news["demon"].get<int>() * 5000);
    EXPECT_EQ(lord.call("FairyAction.fairyCall", {{"type", "2"}, {"summon_index", "1"}})["msg"], "Spirit_tips9");
}

class LooseFairyServer : public GameTest
{
protected:
    // Manager and packs have to be set before start(), while the token can be given only
    // afterwards, as the game doesn't exist earlier.
    LooseFairyServer()
    {
        features.manager<SpriteMgr>();
        options.packs = {inSource("content")};
        start();
        game->network.setToken("token");
    }
};

TEST_F(LooseFairyServer, aListThatIsLeftOutOfAnAnswerIsEmpty)
{
    SpriteMgr& house = game->get<SpriteMgr>();
    // Filled beforehand, since otherwise an empty list afterwards would prove nothing. The test
    // answers the request by hand, so the order must be sent before each answer.
    house.fairies.FairyView.updateTo({{"a", {.id = "FAIRY1_2", .idu = "a"}}});
    house.collectFairy();
    http->answer(R"({"msg": "success", "info": {"FairyStore": {"a": {"id": "FAIRY1_2", "idu": "a", "lv": "1"}}}})");
    EXPECT_TRUE(house.fairies.FairyView.empty());
    EXPECT_EQ(house.fairies.FairyStore.size(), 1u);

    house.fairies.FairyKing = 1;
    house.fairyCall({CallFairy::king, kingsCaller});
    // Neither the store nor the king is mentioned here, so both fall back to empty and 0, though
    // each held something before.
    http->answer(R"({"msg": "success", "info": {"FairyView": {"b": {"id": "FAIRY1_3", "idu": "b"}}}})");
    EXPECT_EQ(house.fairies.FairyKing, 0) << "he has called, and gone";
    EXPECT_TRUE(house.fairies.FairyStore.empty());
}

TEST(FairyWindows, aFairyMakesAHeroStrongerAndLocksHold)
{
    Visit visit("fairyFriend");
    visit.game().routes.goTo("fairy_warehouse", {{"hero_id", "H2"}});
    visit.wait(1.5);
    auto& heroes = visit.get<HeroMgr>().heroes.had;
    const auto power = heroes.get("H2").sword;
    // Both places are looked up at each drag, because the pieces may have moved since the last
    // one. The wait lets the order be answered.
    const auto drag = [&](std::string_view from, std::string_view to) {
        visit.drag(visit.part(from).worldPos(), visit.part(to).worldPos());
        visit.wait(1);
    };
    drag("cells/1/seat", "seat_1");
    EXPECT_GT(heroes.get("H2").sword, power);
    drag("seat_1", "seat_2");
    EXPECT_TRUE(heroes.get("H2").fairy_.contains("2"));
    drag("seat_2", "cells/7/seat");
    // Taking her off must give back exactly the old power; the move between two seats may leave
    // nothing behind.
    EXPECT_EQ(heroes.get("H2").sword, power);

    // The first tap turns on locking, the second locks the fairy in that cell. The same drag that
    // worked above must now change nothing.
    visit.tap("lock");
    visit.tap("cells/1/seat");
    drag("cells/1/seat", "seat_1");
    EXPECT_TRUE(heroes.get("H2").fairy_.empty()) << "a locked one stays";
}

// A server that is left to choose may use up all who aren't locked.
TEST(FairyWindows, nobodyTeachesOfWhomThePlayerWasntTold)
{
    // The visit starts without a player, because the server has to know the new account and the
    // changed action before anyone enters.
    Visit visit{Visit::Options{}};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("wiseHouse", [](server::Call& call) {
            call.begin("fairyFriend");
            // "a" is the pupil. "b" has much experience of her own and is the one who must
            // survive; "c" and "d" are the plain teachers.
            call.mine<Fairies>().FairyStore.updateTo({{"a", {.id = "FAIRY1_5", .idu = "a", .lv = 9, .exp = 245'700}},
                                                      {"b", {.id = "FAIRY2_5", .idu = "b", .lv = 8, .exp = 100'000}},
                                                      {"c", {.id = "FAIRY3_2", .idu = "c"}},
                                                      {"d", {.id = "FAIRY3_2", .idu = "d"}}});
        });
        actions.on(action::combineFairies, [](server::Call& call, const CombineFairies& order) {
            auto& store = call.mine<Fairies>().FairyStore;
            // An order for all takes "b" too, an order that names a teacher takes just her. So "b"
            // stays only if the client names each teacher itself.
            for (const char* teacher : {"b", "c", "d"})
                if (order.type == CombineFairies::all || order.food == teacher)
                    store.remove(teacher);
            // The whole store is sent back, since a list left out of an answer would be read as
            // empty.
            return FairyNews{.FairyStore = std::map<std::string, Fairy>(store.begin(), store.end())};
        });
    });
    visit.enter("wiseHouse");
    visit.game().routes.goTo("fairy_warehouse");
    visit.wait(1.5);
    const auto& store = visit.get<SpriteMgr>().fairies.FairyStore;
    int asked = 0;
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
        // Other requests pass and aren't counted, for the counter moves only when the first
        // condition holds. The first order to combine is refused, later ones go through.
        const bool combines = request.url.ends_with(action::combineFairies.name);
        return UnsteadyLine::Mishap{.refused = combines && asked++ == 0};
    };
    visit.tap("combine");
    visit.tap("btn_msgbox_confirm");
    EXPECT_EQ(store.size(), 4u);
    EXPECT_EQ(asked, 1) << "after a refusal nobody else is used up";
    visit.tap("combine");
    visit.tap("btn_msgbox_confirm");
    EXPECT_TRUE(store.contains("b"));
    // "a" and "b" are left. This server drops one teacher for each named order, so "c" and "d"
    // must have been named one after the other.
    EXPECT_EQ(store.size(), 2u);
}

TEST(FairyWindows, eachOfTwoQuickCallsIsHeard)
{
    Visit visit("fairyFriend");
    visit.game().routes.goTo("city_fairies");
    visit.wait(1.5);
    const std::int64_t blossoms = visit.game().books.count(lotusBlossom);
    // Looked up once, so that both taps hit the same spot, 0.15 seconds apart. Twice the price
    // must be gone, so the second tap wasn't swallowed.
    const Vec2 caller = visit.part("caller_1").worldPos();
    visit.tapAt(caller, 0.15);
    visit.tapAt(caller);
    const std::int64_t price = priceOfCall(visit.device().tables, 1).at(lotusBlossom);
    EXPECT_EQ(visit.game().books.count(lotusBlossom), blossoms - 2 * price);
}

TEST(FairyWindows, whoCantPayForTheKingsCallIsToldBeforeHeInvitesHim)
{
    Visit visit{Visit::Options{}};
    visit.server().extend([](server::Actions& actions) {
        actions.prepared("dryPond", [](server::Call& call) {
            call.begin("fairyFriend");
            // Pays away everything but 1000 blossoms, whatever the account began with.
            call.pay({{lotusBlossom, call.count(lotusBlossom) - 1000}});
        });
    });
    visit.enter("dryPond");
    visit.game().promptKeys.confirmed("sprite_summon_6_need_diamond", true); // he has waived the question
    visit.game().routes.goTo("city_fairies");
    visit.wait(1.5);
    // The question is waived, so nothing else would stand between this tap and the order. The
    // player must still be told that 40000 are needed and that he has 1000.
    visit.tap("king");
    const std::string has = fmt::format("<color=red>{}</color>", convertNumber(1000));
    EXPECT_TRUE(visit.findText(tr("Spirit_tips17", convertNumber(40000), Markup{has})));
}

}
