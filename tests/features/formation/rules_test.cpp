/*
 * Checks the rules behind formations and battle results by calling them directly, without screens
 * or a played battle. The game's tables and the clock come from a Visit that no account enters;
 * heroes, stocks and answers are made up in each test. The first half follows a formation from the
 * sharing out of soldiers through the moves of a Lineup to the parameters that are sent. The
 * second half takes the server's answer apart into losses and damage, and books them on an army.
 */
#include "battle/model/battle_mgr.h"
#include "city/rules/city.h"
#include "formation/rules/lineup.h"
#include "hero/rules/team.h"
#include "result/rules/analysis.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// The tables are a reference into the Visit, so visit has to stay declared before them.
struct FormationRules : testing::Test {
    Visit visit{Visit::Options()};
    Tables& tables = visit.device().tables;

    // Makes H1 up to the given count, all with the same soldiers, so that they compete for one
    // stock. The numbers of soldiers are left to the rule under test.
    HeroesById leadersOf(const std::string& soldiers, int count)
    {
        HeroesById heroes;
        for (int number = 1; number <= count; ++number) {
            Hero hero = newHero(tables, fmt::format("H{}", number));
            hero.soldier_id = soldiers;
            heroes[hero.id] = hero;
        }
        return heroes;
    }
};

TEST_F(FormationRules, SoldiersGoToTheLowerSlotsFirst)
{
    const struct {
        SoldierRule rule;
        int pool;
        // Counted in the order of the slots, not of the ids: H3 at 2, H1 at 5, H2 at 9. A team
        // here takes 12, so 20 ready soldiers give 12, 8 and none.
        std::array<int, 3> led;
        int left;
    } cases[] = {{SoldierRule::ready, 0, {12, 8, 0}, 0},
                 {SoldierRule::full, 0, {12, 12, 12}, 20},
                 {SoldierRule::pool, 30, {12, 12, 6}, 20},
                 {SoldierRule::fixed, 30, {0, 0, 0}, 20}};
    for (const auto& each : cases) {
        HeroesById heroes = leadersOf("S1", 3);
        // Under full and pool the stock stays at 20: full gives 12 to each out of nothing, and
        // pool shares out its own 30 as 12, 12 and 6. Under fixed nobody is given any, whatever
        // the pool holds.
        const Stocks left = assignSoldiers(tables, heroes, {{2, "H3"}, {5, "H1"}, {9, "H2"}}, each.rule,
                                           {{"S1", {1, 20}}, {"S2", {9, 99}}}, each.pool);
        EXPECT_EQ((std::array{heroes["H3"].soldier_num, heroes["H1"].soldier_num, heroes["H2"].soldier_num}), each.led);
        EXPECT_EQ(left.at("S1").curnum, each.left);
    }
}

TEST_F(FormationRules, AHeroWithoutSoldiersGetsTheStrongestOfHisKindThatAreFit)
{
    const HeroKind& kind = tables.get<HeroKind>().at("H1");
    const std::string low = kind.soldiers(1), high = kind.soldiers(2);
    // Level and grade both weigh: the lower grade wins at level 9 against 1, but loses at 5
    // against 3. How many are fit does not matter as long as there is one, and with none the
    // answer is empty.
    EXPECT_EQ(recommendedSoldiers(tables, "H1", {{low, {9, 1}}, {high, {1, 9}}}), low);
    EXPECT_EQ(recommendedSoldiers(tables, "H1", {{low, {5, 1}}, {high, {3, 9}}}), high);
    EXPECT_EQ(recommendedSoldiers(tables, "H1", {{low, {5, 0}}}), "");
}

TEST_F(FormationRules, ASavedFormationTellsWhenAFullTeamOfStrongerSoldiersIsReady)
{
    const HeroKind& kind = tables.get<HeroKind>().at("H1");
    Lineup lineup(tables, SoldierRule::fixed, 1);
    lineup.load(leadersOf(kind.soldiers(1), 1), {{1, "H1"}});
    // One short of a full team is not enough: 12 fit soldiers of the higher grade raise the hint,
    // 11 do not.
    for (const auto& [level, fit, better] : {std::tuple{1, 12, true}, {1, 11, false}}) {
        lineup.restock({{kind.soldiers(1), {3, 50}}, {kind.soldiers(2), {level, fit}}}, 0);
        EXPECT_EQ(lineup.couldLeadBetter("H1"), better) << fit;
    }
    lineup.restock({{kind.soldiers(1), {10, 50}}, {kind.soldiers(2), {1, 50}}}, 0);
    EXPECT_FALSE(lineup.couldLeadBetter("H1")) << "they are better trained";

    // A preset takes nobody out of the barracks, but the battle for which it is saved does.
    const auto mate = std::ranges::find_if(tables.get<HeroKind>(), [&](const auto& other) {
        return other.id != "H1" && other.row.soldier_type == kind.soldier_type;
    });
    HeroesById heroes = leadersOf(kind.soldiers(1), 1);
    heroes[mate->id] = newHero(tables, mate->id);
    heroes[mate->id].soldier_id = kind.soldiers(1);
    Lineup two(tables, SoldierRule::full, 2);
    two.load(heroes, {{1, "H1"}, {2, mate->id}});
    two.restock({{kind.soldiers(1), {1, 50}}, {kind.soldiers(2), {1, 23}}}, 0);
    // Of the 23 better soldiers H1 comes first and needs 12, which leaves 11, too few for his
    // mate. That holds before H1 has chosen them as well as after, when he has nothing better to
    // hope for himself.
    for (const bool first : {true, false}) {
        EXPECT_EQ(two.couldLeadBetter("H1"), first);
        EXPECT_FALSE(two.couldLeadBetter(mate->id));
        two.chooseSoldiers("H1", kind.soldiers(2));
    }
    // One more makes 24, and the 12 that are left fill the second team.
    two.restock({{kind.soldiers(1), {1, 50}}, {kind.soldiers(2), {1, 24}}}, 0);
    EXPECT_TRUE(two.couldLeadBetter(mate->id));
    // H1 leads the second grade by now and can move up to the third. Until he does, his 12 are not
    // free and the 12 of the third count as his; afterwards his mate can take over those he let
    // go.
    two.restock({{kind.soldiers(1), {1, 50}}, {kind.soldiers(2), {1, 12}}, {kind.soldiers(3), {1, 12}}}, 0);
    for (const bool first : {true, false}) {
        EXPECT_EQ(two.couldLeadBetter("H1"), first);
        EXPECT_EQ(two.couldLeadBetter(mate->id), !first) << "H1 has to let them go before";
        two.chooseSoldiers("H1", kind.soldiers(3));
    }
}

TEST_F(FormationRules, TheLimitGrowsWithLevelOrVip)
{
    // Level and VIP are two ways to the same limit: level 1 with VIP 4 gets 6, as does level 45
    // without any.
    for (const auto [level, vip, limit] : {std::array{19, 1, 4}, {20, 0, 5}, {1, 4, 6}, {45, 0, 6}})
        EXPECT_EQ(getCurFmtCount(tables, level, vip), limit);
}

TEST_F(FormationRules, AtTheLimitAHeroCanOnlyTakeAnothersPlace)
{
    Lineup lineup(tables, SoldierRule::full, 2);
    lineup.load(leadersOf(Hero::noSoldiers, 3), {{1, "H1"}, {2, "H2"}});
    // With two of two placed, a third hero cannot go to an empty slot. Moving onto a taken slot is
    // no addition: two placed heroes swap, and one from outside replaces whoever stands there.
    EXPECT_FALSE(lineup.place("H3", 5));
    lineup.place("H1", 2);
    EXPECT_EQ(lineup.placed(), (Placement{{1, "H2"}, {2, "H1"}}));
    lineup.place("H1", 1);
    // The second swap undoes the first. Changed means different from what was loaded, not that
    // something was moved.
    EXPECT_FALSE(lineup.isChanged());
    EXPECT_TRUE(lineup.place("H3", 2));
    EXPECT_EQ(writeRecord(lineup.arrangement()),
              R"({"1": {"heroidu": "H1", "hero_pos": 0}, "2": {"heroidu": "H3", "hero_pos": 0}})"_json);
}

TEST_F(FormationRules, WhoHasFallenOnAnExpeditionIsTakenOutOfItsFormation)
{
    HeroesById heroes = leadersOf("S1", 2);
    heroes["H1"].rate_hp = 0, heroes["H2"].rate_hp = 0.4;
    const Placement both{{1, "H1"}, {2, "H2"}};
    Lineup expedition(tables, SoldierRule::pool, 5), war(tables, SoldierRule::full, 5);
    expedition.load(heroes, both), war.load(heroes, both);
    // H1 is dropped while loading, as his rate_hp is 0, and H2 stays with 0.4. The rule decides:
    // under full the same heroes are both kept.
    EXPECT_EQ(expedition.placed(), (Placement{{2, "H2"}}));
    EXPECT_TRUE(expedition.isChanged()) << "the server hears of it";
    EXPECT_EQ(war.placed(), both);
    EXPECT_FALSE(war.hasFallen("H1")) << "he can be lifted there";
}

TEST_F(FormationRules, OrdersAndEnemiesAreReadInAllTheirForms)
{
    // A place may be a text or an object with team_pos. H3 is left out, since there is no slot 44.
    EXPECT_EQ(placementOf(readWire<FormationEntry>(R"({"order": {"H1": "2", "H2": {"team_pos": 7}, "H3": 44}})"_json)),
              (Placement{{2, "H1"}, {7, "H2"}}));
    const EnemyFormation enemy = readEnemyFormation(
        R"({"hsword": 900, "hformation": {"order": [{"team_pos": "4", "hero": {"id": "H9", "soldier": {"soldier_id": "S3"}}}]}})"_json);
    EXPECT_EQ(enemy.teams.at(4).soldier_id, "S3");
    EXPECT_EQ(enemy.sword, 900);
    // A text that is no number leaves the strength unset and does not make the reading fail.
    EXPECT_FALSE(readEnemyFormation({{"hsword", "???"}}).sword);
}

TEST_F(FormationRules, EachKindOfBattleSendsItsOwnParameters)
{
    const struct {
        BattleType type;
        const char *start, *end;
    } cases[] = {
        {BattleType::pvpArena, R"({"rank": "17", "pk_type": 3})", R"({"rank": "17", "pk_type": 3})"},
        {BattleType::pveDungeon, R"({"index": "17", "type": 2, "form": 3, "pk_type": 4})",
         R"({"times": 1, "index": "17", "type": 2, "pk_type": 4})"},
        {BattleType::pveExpedition, R"({"pk_type": 9})", R"({"pk_type": 9})"},
        {BattleType::pveRes, R"({"b_id": "17", "battle_type": 1, "dungeon_type": 2, "form": 3, "pk_type": 1})",
         R"({"b_id": "17", "pk_type": 1})"},
    };
    // The same order goes out under different names: its b_id of 17 is a rank, an index or a b_id,
    // and an expedition does not send it. For the dungeon, form is told at the start but not at
    // the end, which adds times instead.
    for (const auto& each : cases) {
        const BattleOrder order{.battle_type = each.type, .b_id = "17", .dungeon_type = 2, .form = 3};
        EXPECT_EQ(startParams(battleKind(tables, each.type), order), Value::parse(each.start));
        EXPECT_EQ(endParams(battleKind(tables, each.type), order), Value::parse(each.end));
    }
}

TEST_F(FormationRules, AnAnalysisFallsBackOnWhatWasSeen)
{
    const Value start = R"({"seed": 1, "lord": {"2": {"npc_id": "n", "rank": 120}}, "campList": {
        "1": [{"team_pos": 2, "heroid": "H1", "hero_pos": 0}],
        "2": [{"team_pos": 5, "soldier": {"id": "S2_4", "num": 9, "property": {"lv": 4}}}]}})"_json;
    sim::BattleStatistics seen;
    seen.camps[0][2] = {.output = 1000, .soldier = 400};
    seen.camps[1][5] = {.soldierDead = 8, .output = 2000};
    const DamageAnalysis analysis = analyse(
        tables, start,
        readResult(R"({"win": 1, "pk_type": 3, "soldier_dead_array": {"2": {"5": {"dead": "3"}}}})"_json), seen);
    // The outputs seen are 1000 and 2000, and this figure is not their sum.
    EXPECT_EQ(analysis.h_total_damage, 2000);
    EXPECT_TRUE(analysis.camps[0].won);
    EXPECT_EQ(analysis.camps[0].teams.at(0).s_damage, 400);
    EXPECT_EQ(analysis.camps[1].nameKey, "Arena_NPC_2");
    EXPECT_EQ(analysis.camps[1].teams.at(0).lv, 4);
    // The answer's 3, sent as a text, goes before the 8 that were seen to fall.
    EXPECT_EQ(analysis.camps[1].teams.at(0).losses.dead, 3);
    EXPECT_EQ(analyse(tables, start, {}, seen).camps[1].teams.at(0).losses.dead, 8)
        << "a beaten enemy, of whom nothing is told";
    // A number far beyond any 64-bit integer must not turn into a negative or empty total.
    const BattleServerResult boundless = readResult(R"({"output": {"1": {"2": 1e300}}})"_json);
    EXPECT_GT(analyse(tables, start, boundless, seen).h_total_damage, 0);
    // Seen from the enemy's camp the sides change places, so his S2 comes first. Its id is taken
    // from S2_4 without the level.
    EXPECT_EQ(analyse(tables, start, {}, seen, enemyCamp).camps[0].teams.at(0).soldier_id, "S2");

    // The losses count as the battle has shown them if the answer tells of none at all, and after a duel, which costs
    // nobody anything. Else his own soldiers have fallen only where the answer says so.
    seen.camps[0][2].soldierDead = 4;
    // In the last row the answer names slot 3, but the own team stands in slot 2, so it has lost
    // nobody. The enemy's 8 count in all four rows.
    const std::pair<const char*, int> told[] = {{R"({})", 4},
                                                {R"({"pk_type": 3, "soldier_dead_array": {"1": {}, "2": {}}})", 4},
                                                {R"({"pk_type": 4, "soldier_dead_array": {"1": {}, "2": {}}})", 0},
                                                {R"({"soldier_dead_array": {"1": {"3": {"hurt": 2}}}})", 0}};
    for (const auto& [result, own] : told) {
        const DamageAnalysis losses = analyse(tables, start, readResult(Value::parse(result)), seen);
        EXPECT_EQ(losses.camps[0].teams.at(0).losses.dead, own) << result;
        EXPECT_EQ(losses.camps[1].teams.at(0).losses.dead, 8) << result;
    }
}

// The islands name whose losses they are, and tell them as a list.
TEST_F(FormationRules, NamedSoldiersFallWhereverTheyStandInTheList)
{
    // The list opens with S9, which nobody leads. Were it matched by place, S2 in the first team
    // would lose one; matched by name, S2 loses none and S7 in the second team loses 3.
    const Value start = R"({"seed": 1, "campList": {
        "1": [{"team_pos": 1, "soldier": {"id": "S2_4", "num": 9}}, {"team_pos": 5, "soldier": {"id": "S7_1", "num": 9}}], "2": []}})"_json;
    const BattleServerResult result = readResult(
        R"({"win": 1, "soldier_dead_array": {"1": [{"soldier_id": "S9", "dead": 1}, {"soldier_id": "S7", "dead": 3, "hurt": 2}]}})"_json);
    const DamageAnalysis analysis = analyse(tables, start, result, {});
    EXPECT_EQ(analysis.camps[0].teams.at(0).losses.dead, 0);
    EXPECT_EQ(analysis.camps[0].teams.at(1).losses.dead, 3);

    const ServerTime clock(visit.device().clock);
    Books books(tables, clock);
    Owner owner;
    SoldierList army;
    for (const char* id : {"S2", "S7"})
        army.set(id, {.soldier_id = id, .sum = 20, .curnum = 20});
    books.keep(owner, army, Books::Source::later);
    // Dead and hurt both leave those who can fight: 20 - 3 - 2 = 15. Only the dead leave the sum,
    // 20 - 3 = 17, and the 2 hurt are counted in wnum.
    books.change([&](Ledger& me) { sufferLosses(me, start, result); });
    EXPECT_EQ(army.get("S2").curnum, 20);
    EXPECT_EQ(army.get("S7").curnum, 15);
    EXPECT_EQ(army.get("S7").sum, 17);
    EXPECT_EQ(army.get("S7").wnum, 2);
}

TEST(BattleResults, TheButtonsWaitForHeroesAndSpoils)
{
    // The times are fractions added up in floating point, hence the tolerance. With nothing to
    // show, the buttons come at 1.2 already.
    EXPECT_NEAR(victoryTimes(0, false, 0).buttons, 1.2, 1e-9);
    EXPECT_NEAR(victoryTimes(3, true, 2).buttons, 4.058, 1e-9);
    EXPECT_NEAR(victoryTimes(6, false, 6).drops, 2.175, 1e-9);
}

}

}
