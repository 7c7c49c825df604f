/*
 * Checks the giant's table from the players' side: that the places in the rules can be reached on
 * foot, that codes of refusal become words, and that two players see each other and the same
 * fight. The first test needs only the content and a PathFinder. The others open a Visit, let a
 * giant come with awaitGiant and then enter the table. In the longest one a Companion acts, and
 * the first player's map and listeners show what has reached him; harmIn replays the fight to
 * compare its harm with what the server told.
 */
#include "battle/model/battle_set_mgr.h"
#include "core/files.h"
#include "guild/model/guild_mgr.h"
#include "hub/rules/town_plan.h"
#include "places.h"
#include "server/engine/server.h"
#include "sim/battle.h"
#include "tour/boss_steps.h"
#include "tour/companion.h"
#include "walking/rules/path_finder.h"
#include "world_boss/view/boss_hud.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

TEST(GiantsTable, whereverSomebodyStandsHeCanGetAway)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const WalkGrid grid = layOut(TownPlan::read(readFile(inSource("content/towns/20002.json")))).grid;
    PathFinder finder(grid);
    const BossRules& rules = worldBossRules(tables);
    // The rules give places in pixels, while the path finder and the grid want cells.
    const auto cellOf = [&](const BossRules::Place& place) {
        return grid.netPixel2Grid({float(place.at("x")), float(place.at("y"))});
    };
    EXPECT_TRUE(grid.isWalkEnable(cellOf(rules.gate)));
    for (const auto& [number, place] : rules.pos_list) {
        const Cell centre = cellOf(place);
        EXPECT_FALSE(finder.findPath(cellOf(rules.gate), centre).empty()) << number;
        // Where the server lets the others stand.
        const int across = number == giantPlace ? 10 : 7;
        // With 7 across, x runs from -7 to 7 and y from -2 to 4, as -7 / 2 is cut to -3. With the
        // giant's 10 it is -10 to 10 and -4 to 6. A blocked cell in there would leave somebody
        // standing where he can't walk.
        for (int x = -across; x <= across; ++x)
            for (int y = -across / 2 + 1; y <= across / 2 + 1; ++y)
                EXPECT_TRUE(grid.isWalkEnable({centre.x + x, centre.y + y})) << number << ": " << x << ", " << y;
    }
}

TEST(GiantsTable, aRefusalOfAnotherServerHasWordsToo)
{
    Visit visit("lord60");
    awaitGiant(visit);
    enterTable(visit);
    // Adds actions to the running server that push a strike with nothing but a langid, so the
    // client has just the number to find words for. The lambda copies word, since it runs long
    // after the loop has ended.
    visit.server().extend([](server::Actions& actions) {
        for (const std::uint16_t word : {std::uint16_t(BossWord::rests), std::uint16_t(10), std::uint16_t(433)})
            actions.on(fmt::format("Test.refuse{}", word), [word](server::Call& call) {
                call.push(call.uid(), giants::strike, BossFight{.langid = word});
            });
    });
    // 9102 has a text of the world boss's own; 10 and 433 are looked up among the general codes.
    for (const auto& [word, text] : {std::pair{9102, "world_boss_9102"}, {10, "msg_code_10"}, {433, "msg_code_433"}}) {
        visit.ask(fmt::format("Test.refuse{}", word));
        visit.waitFor(text, [&] { return visit.findText(text) != nullptr; });
    }
}

// Fights it again as the screen does.
int harmIn(Visit& visit, const BossFight& fight)
{
    // The fight travels as JSON text with its start data; the type of battle is set here before
    // the simulation reads it.
    Value start = Value::parse(fight.attackinfo);
    start["pk_type"] = BattleType::pvpWorldBoss;
    sim::Battle battle(*visit.get<BattleSetMgr>().tables(), sim::readStartData(start));
    while (!battle.state().over)
        battle.mainLoop();
    // Camp 2 of the start data is camps[1] in the statistics, which count from 0. What is left is
    // rounded up, so 1000 before and 400.3 after give 599. Without a value for it nothing is left,
    // and the harm is all he had.
    const double before = start["campList"]["2"][0]["property"]["hp"];
    return int(before - std::ceil(battle.state().statistics.camps[1][5].residualHp.value_or(0)));
}

// The one who strikes isn't the one who looks.
TEST(GiantsTable, twoLordsFightTheSameGiant)
{
    Visit visit("lord60");
    awaitGiant(visit);
    Companion other(visit, "lord60");
    WorldBossScene& mine = enterTable(visit);
    WorldBossMgr& his = other.game.get<WorldBossMgr>();
    his.directGoToScene();
    const std::string him = other.game.user.uid();
    // Each step of the other game has to travel through the server first, so the test waits for
    // what the first map shows.
    visit.waitFor("him on the map", [&] { return mine.map().crowd.find(him) != nullptr; });
    EXPECT_GT(mine.map().crowd.shownCount(), 5); // those whom nobody plays are there, too

    // In whatever order they are told, the first stands on top.
    visit.part<WorldBossHud>("hud").showRanks({.personalRank = {{3, "Cid", "7"}, {1, "Ada", "9"}, {2, "Bea", "8"}},
                                               .guildRank = {},
                                               .myRank = {},
                                               .myGuildRank = {}});
    visit.wait();
    const auto heightOf = [&](const char* name) { return visit.findText(name)->worldBounds().y; };
    // A greater y is higher up on the screen.
    EXPECT_GT(heightOf("Ada"), heightOf("Bea"));
    EXPECT_GT(heightOf("Bea"), heightOf("Cid"));

    // When his line is cut he comes back to where he stood.
    const Cell there = mine.map().fromWire({60, 76});
    his.actorMove({{60, 76}});
    // His destination is compared and not his cell, since he may still be on his way.
    visit.waitFor("his walk", [&] { return mine.map().crowd.find(him)->destination() == there; });
    his.leave();
    visit.waitFor("his absence", [&] { return mine.map().crowd.find(him) == nullptr; });
    his.login();
    visit.waitFor("his return", [&] { return mine.map().crowd.find(him) != nullptr; });
    // He may have left in the middle of his walk, and yet stands at its end when he returns.
    EXPECT_EQ(mine.map().crowd.find(him)->getGridPos(), there);

    Owner listening;
    std::vector<BossHit> hits;
    std::map<std::string, int> health;
    WorldBossMgr& giants = visit.get<WorldBossMgr>();
    giants.on(listening, giants::hit, [&](auto& hit) {
        // Blows of the others on the map are told here as well and would spoil the count.
        if (hit.u == him)
            hits.push_back(hit);
    });
    giants.on(listening, giants::health, [&](auto& told) { health[told.BossId] = told.BossHp.value(); });
    BossFight fight;
    his.on(listening, giants::strike, [&](auto& told) { fight = told; });
    // Nobody reaches the giant while a beast lives.
    his.attackBoss(giants.present()->id);
    // That something doesn't happen can't be waited for, so the test gives an answer time to
    // arrive.
    visit.wait(2);
    EXPECT_TRUE(hits.empty());
    his.attackBoss("CH1");
    his.attackBoss("CH1");
    visit.waitFor("his blow", [&] { return !hits.empty(); });
    // Time for the second order to show a hit as well, if it were to count.
    visit.wait(2);
    ASSERT_EQ(hits.size(), 1u); // his heroes rest now
    EXPECT_GT(hits[0].harm, 0);
    EXPECT_TRUE(health.contains("CH1"));
    // Both sides must reckon alike from the same start data: a difference here means that the
    // player watches another fight than the one the server has booked.
    EXPECT_EQ(harmIn(visit, fight), hits[0].harm); // what he watches is what has counted

    // He watches, and comes back to where he stood, in grey.
    const auto sceneOf = [](Game& game) { return game.scenes.getScene()->getSceneId(); };
    visit.waitFor("his fight", [&] { return sceneOf(other.game) == "BattleScene"; });
    // The battle is played to its end before he returns, hence the longer limit.
    visit.waitFor(
        "his way back", [&] { return sceneOf(other.game) == WorldBossMgr::scene; }, 300);
    visit.waitFor("his entry", [&] { return mine.map().crowd.find(him) != nullptr; });

    // The giant falls without them, and both hear of it.
    visit.pass(2400);
    visit.wait(3);
    EXPECT_EQ(health[giants.present() ? giants.present()->id : ""], 0);
    EXPECT_TRUE(visit.findText("msg_code_239"));
}

}
}
