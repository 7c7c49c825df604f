/*
 * Checks suits and single pieces of clothing on three levels: the bare bonus rule, the server's
 * replies to activation requests, and the screens that a player taps through. The screen tests
 * compare the books before and after, so they take their starting figures before the first tap.
 */
#include "hero/rules/growth.h"
#include "hero/rules/team.h"
#include "lord/model/lord_mgr.h"
#include "lord/rules/fashion.h"
#include "lord/rules/power.h"
#include "serverlib/test_server.h"
#include "tour/visit.h"
#include "ui/widgets/button.h"
#include "wardrobe/model/suit_mgr.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Suits, theBonusesOfAllSetSizesReachedAddUp)
{
    const Suit suit{.attribute = {{2, {{.t_attack = 10}, {{meleeHeroes, {.hp = 0.25}}}}},
                                  {4, {{.t_attack = 100}}},
                                  {6, {{.t_attack = 1000}, {{meleeHeroes, {.hp = 0.5}}}}}}};
    // Each row gives the parts owned and the sums expected. Five parts reach the steps 2 and 4, so
    // 10 + 100 = 110 and the health stays at 0.25; six add 1000 and 0.5. These fractions are exact
    // in binary, so they can be compared for equality.
    const std::tuple<int, int, double> cases[] = {{1, 0, 0}, {2, 10, 0.25}, {5, 110, 0.25}, {6, 1110, 0.75}};
    for (const auto& [parts, attack, health] : cases) {
        SetBonus bonus = setBonus(suit, parts);
        EXPECT_EQ(bonus.lord_attribute.t_attack, attack) << parts;
        EXPECT_EQ(bonus.hero_attribute[meleeHeroes].hp, health) << parts;
    }
}

TEST(Suits, theServerRefusesWhatCannotBeActivated)
{
    TestServer server;
    TestPlayer lord(server, "wellDressed"), poor(server, "lord60"), beginner(server);
    // The reply's `msg` tells the cases apart. The same request for part 2001 of suit_2 gets a
    // different answer from each of the three players.
    const auto activate = [](TestPlayer& player, const char* suit, const char* part) {
        return player.call("LordAction.activePokedex", {{"suit", suit}, {"part", part}})["msg"];
    };
    EXPECT_EQ(activate(lord, "suit_2", "2001"), "suit_part_active");
    EXPECT_EQ(activate(lord, "suit_1", "1001"), "msg_code_1");
    EXPECT_EQ(activate(lord, "suit_2", "1001"), "msg_code_1");
    EXPECT_EQ(activate(poor, "suit_2", "2001"), "msg_code_8");
    EXPECT_EQ(activate(beginner, "suit_2", "2001"), "lord_too_low");
}

TEST(Suits, theLastPartStrengthensTheLordAndHisMeleeHeroes)
{
    Visit visit("wellDressed");
    Game& game = visit.game();
    // The lord's own share is taken off, because his attributes grow with the same tap. What is
    // left shows the suit's effect on the hero alone: a tenth more for H4 and nothing for H2.
    const auto health = [&](const char* id) {
        const Value team = heroTeam(game.books, newHero(game.device.tables, id), 1);
        return team["property"]["hp"].get<double>() - lordsShare(game.books, id).hp;
    };
    const LordAttributes before = lordAttributes(game.books);
    const double melee = health("H4"), ranged = health("H2");
    const std::int64_t sword = visit.get<UserLordMgr>().lord.sword;
    EXPECT_TRUE(game.redDots.state(RedDot::LORD_SUIT, "suit_2").get());

    game.routes.goTo("lord_suit");
    visit.wait();
    visit.tap("cards/suit_3");
    EXPECT_FALSE(visit.find("activate"));
    visit.tap("cards/suit_2");
    visit.tap("activate");
    // The tap brings two gains at once, that of the part itself and that of the set it completes.
    const LordAttributes lastPart{.t_def = 156, .t_wisdom = 84}, whole{160, 40, 40, 160};
    EXPECT_EQ(lordAttributes(game.books), before + lastPart + whole);
    EXPECT_NEAR(health("H4"), melee * 1.1, 1);
    EXPECT_NEAR(health("H2"), ranged, 1);
    EXPECT_GT(visit.get<UserLordMgr>().lord.sword.get(), sword);
    EXPECT_FALSE(game.redDots.state(RedDot::LORD_SUIT).get());
}

TEST(Wardrobe, onlyWhatHeOwnsCanBeKept)
{
    Visit visit("dandy");
    Game& game = visit.game();
    const Lord& lord = visit.get<UserLordMgr>().lord;
    const auto enabled = [&](const char* name) { return visit.part<QEButton>(name).getIsEnabled(); };
    const std::int64_t yarn = game.books.count("FS4");
    game.routes.goTo("fashion");
    visit.wait();
    EXPECT_FALSE(enabled("save") || enabled("buy"));

    const Vec2 wing = visit.part("suits/1/wing").worldPos();
    // A drag that ends where it began is a finger held still for 1.2 seconds.
    visit.drag(wing, wing, 1.2);
    EXPECT_TRUE(visit.find("tips")) << "a long press tells about it";
    EXPECT_FALSE(enabled("buy")) << "and chooses nothing";
    visit.tap("room");

    visit.tap("suits/1/wing");
    EXPECT_FALSE(enabled("save"));
    visit.tap("buy");
    visit.tap("accept");
    EXPECT_EQ(game.books.count("FS4"), yarn - 850);
    EXPECT_EQ(lookOf(lord).wing, 1203);
    EXPECT_FALSE(enabled("save") || enabled("buy"));

    // He wears this wing since buying it, so another tap takes it off. That is a change he can
    // save, and the wing becomes 0.
    visit.tap("suits/1/wing");
    visit.tap("save");
    EXPECT_EQ(lookOf(lord).wing, 0);

    // The way back from a stage leads to the piece that he was working on.
    visit.tap("frame_close", 4);
    game.routes.goTo("fashion", {{"tab", 1}, {"id", "1103"}});
    visit.wait();
    EXPECT_TRUE(visit.findText("fashion_not_owned"));
    // The screen opened on piece 1103, which he does not own. The upgrade has to go to the wing
    // chosen since, 1203.
    visit.tap("suits/1/wing");
    visit.tap("upgrade/go");
    EXPECT_EQ(findFashion(lord, 1203)->strength, 1);
}

}
