/*
 * Checks the titles a lord earns by prestige at three depths: the rules on the bare content
 * tables, the server's actions through a TestPlayer, and the screens through a Visit. Feats are
 * noted with TestAction.note, turn into prestige on the server, and prestige decides the title and
 * what the store sells.
 */
#include "bag/rules/items.h"
#include "peerage/model/peerage_mgr.h"
#include "serverlib/test_server.h"
#include "tour/visit.h"
#include "ui/widgets/check_box.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(PeerageRules, theHighestThresholdReachedGivesTheTitle)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    // A threshold belongs to the title it opens: 99 still gives 1, 100 gives 2. Below zero the
    // first title stays, and beyond the last threshold the last one.
    for (const auto& [prestige, title] :
         {std::pair{-5, 1}, {99, 1}, {100, 2}, {300, 3}, {900, 4}, {539'799, 13}, {539'800, 14}, {9'000'000, 14}})
        EXPECT_EQ(peerageAt(tables, prestige), title) << prestige;
}

TEST(PeerageRules, noOfferPaysForItself)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    // What the whole offer gives back in its god_type may equal the price but not exceed it, or
    // buying would be a source of income.
    for (const auto& [id, offer] : tables.get<PeerageOffer>())
        EXPECT_LE(tables.get<ItemKind>().at(offer.item).gives(offer.god_type) * offer.num, offer.price) << id;
}

TEST(PeerageServer, aFeatIsHonouredOnceAndTheStoreAsksForTitleAndMoney)
{
    TestServer server;
    TestPlayer lord(server);
    const auto prestige = [&] { return lord.call("LordAction.nobilityView")["info"]["nobility"]["exp"]; };
    const auto win = [&](const char* times) {
        lord.call("TestAction.note", {{"deed", "stage"}, {"what", "BR1_1"}, {"times", times}});
    };
    const auto buy = [&](const char* id) { return lord.call("LordAction.nobilityShopping", {{"id", id}}); };
    // Each full 200 wins bring 30 prestige: 199 bring nothing, the next one 30, and 600 more make
    // 800 wins and 120 prestige.
    win("199");
    EXPECT_EQ(prestige(), 0);
    win("1");
    EXPECT_EQ(prestige(), 30);
    EXPECT_EQ(buy("11")["msg"], "peerage_too_low");
    EXPECT_EQ(buy("24")["msg"], badRequest);
    win("600");
    EXPECT_EQ(prestige(), 120);
    // At 120 prestige the title suffices for offer 11, so money is all that is still needed.
    lord.call("TestAction.grant", {{"items", R"({"D": 80})"}});
    EXPECT_EQ(buy("11")["info"]["item_list"], (Value{{"MT4", 200}}));

    TestPlayer smith(server, "lordSmith");
    EXPECT_GE(smith.call("LordAction.nobilityView")["info"]["nobility"]["exp"], 150 + 300) << "for his equipment";
}

TEST(PeeragePlaying, aGainOverSeveralTitlesTheBadgeAndTheStore)
{
    Visit visit(Visit::Options{});
    visit.configure({{"PEERAGE", true}});
    visit.enter("peer");
    Game& game = visit.game();
    const auto& nobility = visit.get<PeerageMgr>().nobility;
    visit.tap("lord");
    visit.tap("to_peerage");
    EXPECT_TRUE(visit.findText("750/800"));

    // 8000 wins are 40 times 30, or 1200 prestige. From 750 that leads to 1950, past title 4
    // straight to 5, and the news must name 3 as the former one.
    visit.ask("TestAction.note", {{"deed", "stage"}, {"what", "BR1_1"}, {"times", 200 * 40}});
    visit.waitFor("the news", [&] { return visit.find("flag") != nullptr; });
    visit.wait();
    EXPECT_EQ(nobility->lv, 5);
    EXPECT_EQ(visit.part<QELabel>("former").text(), tr("prestige_name_3"));
    EXPECT_EQ(visit.part<QELabel>("reached").text(), tr("prestige_name_5"));
    visit.tap("close");

    // A tap on the words unticks the box. The 0 under "show" at the end proves that the choice
    // outlasts coming back.
    visit.tapText("prestige_tips6");
    EXPECT_FALSE(visit.part<QECheckBoxGroup>("show").isCheckedAt(0));

    const std::int64_t diamonds = game.books.count("D"), packs = game.books.count("RES9");
    visit.tap("shop");
    // This offer needs a higher title, so no diamonds may go.
    visit.tap("offers/17/buy");
    EXPECT_EQ(game.books.count("D"), diamonds) << "the same goods, for the next title";
    visit.tap("offers/13/buy");
    EXPECT_EQ(game.books.count("D"), diamonds - 87);
    EXPECT_EQ(game.books.count("RES9"), packs + 3) << "one more than the table says: tour/generous_pack.h";

    visit.comeBack();
    visit.wait();
    EXPECT_EQ(writeRecord(visit.get<PeerageMgr>().nobility.get()), (Value{{"lv", 5}, {"exp", 1950}, {"show", 0}}));
}

}
