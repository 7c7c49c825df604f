/*
 * Checks the city's rules without asking a server or opening a window. A test writes buildings,
 * soldiers, research, buffs, the purse and the time into the fixture, and town() joins them with
 * the game's tables into a Town, which works out limits, prices, plans and harvests. The tables
 * come from one Visit that the whole suite shares, so a test must not change them, while the
 * records are new for each test.
 */
#include "city/rules/army.h"
#include "city/rules/town.h"
#include "city/rules/works.h"
#include "game/game.h"
#include "hero/rules/hero.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

// The rules by themselves, on the game's own tables and on records that a test writes.
class TownRules : public testing::Test
{
protected:
    static void SetUpTestSuite() { visit = new Visit(Visit::Options()); }
    static void TearDownTestSuite() { delete visit; }

    TownRules() { city.building_list.set(castleSlot, {"B1", 5}); }

    // Called anew for each question, so that a change to a record or to now counts in the next
    // answer.
    Town town() { return {cityTables(visit->device().tables), city, soldiers, research, buffs, purse, 60, {}, now}; }

    static inline Visit* visit = nullptr;
    City city;
    SoldierList soldiers;
    Technologies research;
    CityBuffs buffs;
    BindableArray<std::int64_t> purse;
    std::int64_t now = 10'000;
};

TEST_F(TownRules, ALevelAboveTheTableIsWorthItsHighest)
{
    city.building_list.set(2, {"B20", 30});
    const std::int64_t room = town().getStoreLimit("W");
    EXPECT_GT(room, 0);
    city.building_list.set(2, {"B20", 77});
    EXPECT_EQ(town().getStoreLimit("W"), room);
    EXPECT_FALSE(town().planUpgrade(2));
    soldiers.set("S1", {.soldier_id = "S1", .lv = 99, .sum = 5, .curnum = 5});
    EXPECT_EQ(town().getAllSoldier().front().fit, 5);
}

TEST_F(TownRules, DiamondsPriceTheWholeLackAtItsTier)
{
    // The rate belongs to the whole time and not to its parts, so a step into the next tier can
    // make a longer job cheaper: 1800 seconds cost 28, 1801 cost 23. Even no time costs 1.
    const std::pair<int, int> times[] = {{0, 1},     {60, 1},    {300, 4},     {1800, 28},  {1801, 23},
                                         {3600, 47}, {7201, 90}, {43200, 502}, {86400, 960}};
    for (const auto& [seconds, diamonds] : times)
        EXPECT_EQ(town().getNeedDiamond({}, seconds), diamonds) << seconds;
    purse.set("S", 400);
    // The hour alone costs 47. The 600 S he lacks are too few to add a diamond, and the D among
    // the needs is not priced; with 700 S lacking it becomes 48.
    EXPECT_EQ(town().getNeedDiamond({{"S", 1000}, {"D", 5000}}, 3600), 47);
    EXPECT_EQ(town().getNeedDiamond({{"S", 1100}}, 3600), 48);
}

TEST_F(TownRules, ResearchAndGuildShortenAJobOnceAndAStudyCountsFromItsEnd)
{
    city.building_list.set(27,
                           {.build_id = "B19", .build_lv = 5, .tech_id = "TC27", .tech_lv = 6, .end_time = now + 1});
    // The record holds level 6 while the study still has a second to run. Until its end it must
    // not speed up other research: TC1 takes 255 seconds now and 252 a second later.
    research.tech.set("TC27", 6);
    buffs.guild.set(int(TechType::researchTime), 0.1);
    EXPECT_EQ(town().planResearch("TC1")->need_time, 255);
    EXPECT_EQ(town().planResearch("TC1")->requirements.back().kind, Requirement::Kind::busy);
    ++now;
    EXPECT_EQ(town().planResearch("TC1")->need_time, 252);
    EXPECT_FALSE(town().workAt(27));
}

TEST_F(TownRules, NoDiamondsEmptyABuildingForItsOwnWork)
{
    city.building_list.set(castleSlot, {"B1", 20});
    const std::map<int, const char*> houses{{27, "B19"}, {41, "B7"}, {45, "B23"}, {46, "B17"}};
    for (const auto& [slot, kind] : houses)
        city.building_list.set(slot, {kind, 8});
    const std::tuple<int, const char*, std::function<std::optional<Plan>()>> works[] = {
        {27, "a study", [&] { return town().planResearch("TC1"); }},
        {41, "training", [&] { return town().planTraining(41, "S1", 5); }},
        {41, "the next level", [&] { return town().planUpgrade(41); }},
        {45, "a soldiers' upgrade", [&] { return town().planSoldierUpgrade("S1"); }},
        {46, "a cure", [&] {
             return town().planCure({{"S1", 5}});
         }}};
    // Each plan is made twice, as its function calls town() after the queue has changed. Builders
    // in the building itself stop its work even with diamonds; builders at the castle don't, not
    // even for the next level of slot 41.
    for (const auto& [slot, what, plan] : works) {
        city.queue.set(1, {slot, now, now + 100});
        EXPECT_TRUE(plan()->firstUnmet(true)) << what;
        city.queue.set(1, {castleSlot, now, now + 100});
        EXPECT_FALSE(plan()->firstUnmet(true)) << what << ", while the builders are elsewhere";
    }
}

TEST_F(TownRules, TheSecondCrewLeavesWithItsTimeButFinishesItsWork)
{
    city.building_list.set(41, {"B7", 3});
    city.queue.set(1, {castleSlot, now, now + 500});
    // The work ends at +200, but the hire already at +100. At +150 there is one queue left, while
    // B7 is still being raised and counts as level 2; at +200 it counts as 3.
    city.queue.set(2, {41, now, now + 200, now + 100});
    EXPECT_EQ(town().getUnusedQueue(), 0);
    EXPECT_EQ(town().castleLv(), 4);
    now += 150;
    EXPECT_EQ(town().getMaxQueueNum(), 1);
    EXPECT_EQ(town().levelOf("B7"), 2);
    now += 50;
    EXPECT_EQ(town().levelOf("B7"), 3);
    // The second crew is gone and the first works at the castle until +500, so no queue is free.
    EXPECT_EQ(town().getUnusedQueue(), 0);
}

TEST_F(TownRules, WhatABuffHasMadeStaysWhenItEnds)
{
    city.building_list.set(69, {.build_id = "B3", .build_lv = 1, .start_time = now}); // 900 an hour
    buffs.gain_list.set("RESG2", {now - 100, now + 3600});
    // Now is the very end of the buff, so its speed is 0, but the hour it covered stays doubled:
    // 900 + 900. The next hour adds a plain 900 and makes 2700.
    now += 3600;
    EXPECT_EQ(town().productionAt(69)->amount, 1800);
    EXPECT_EQ(town().productionAt(69)->buff_speed, 0);
    now += 3600;
    EXPECT_EQ(town().productionAt(69)->amount, 2700);
    // Counted from the given moment instead of start_time: half an hour at 900.
    EXPECT_EQ(town().productionAt(69, now - 1800)->amount, 450);
}

TEST_F(TownRules, WhatThePoolMadeFasterStaysWhenVipTimeEnds)
{
    city.building_list.set(40, {.build_id = BuildId::expPool, .build_lv = 1, .s_t_p = now, .left = 0});
    const auto madeIn = [&](std::int64_t seconds) {
        // The changes go into this Town alone, so both calls start from the same now and the same
        // filling.
        Town then = town();
        then.vip = {.add_exp_speed = 1, .until = now + 600};
        then.now += seconds;
        return double(then.expPool().produce);
    };
    EXPECT_GT(madeIn(600), 0);
    // With the speed doubled for the first 600 seconds, that time makes two shares and the next
    // 600 seconds one: 3 / 2 = 1.5.
    EXPECT_NEAR(madeIn(1200), 1.5 * madeIn(600), 1);
}

TEST_F(TownRules, TheTroopLimitHoldsForEachTypeWithItsWounded)
{
    buffs.guild.set(int(TechType::troopLimit), 0.1);
    soldiers.set("S1", {"S1", 1, 500, 400, 100});
    soldiers.set("S6", {"S6", 1, 600, 600});
    EXPECT_EQ(town().getPeopleLimitNum(), 1144);
    // S1 counts with all 500, the 100 wounded among them, and S6 with 600, so 1144 - 1100 = 44 are
    // left. S5 shares no room with them and has the full 1144.
    EXPECT_EQ(town().getLeftTrainNumById("S11"), 44);
    EXPECT_EQ(town().getLeftTrainNumById("S5"), 1144);
}

TEST_F(TownRules, ThePurseHealsTheMostValuableFirstAndLeavesOutWhomItCannotPayFor)
{
    soldiers.set("S1", {"S1", 1, 100, 0, 100});
    soldiers.set("S2", {"S2", 1, 100, 0, 100});
    soldiers.set("S6", {"S6", 1, 10, 0, 10});
    for (const char* letter : {"W", "I"})
        purse.set(letter, 100'000);
    purse.set("R", 200);
    const Items chosen = affordableCure(town());
    EXPECT_EQ(chosen, (Items{{"S6", 10}, {"S1", 18}}));
    EXPECT_FALSE(town().planCure(chosen).firstUnmet());
}

TEST_F(TownRules, APourFillsALevelOrAboveThirtyHalfOfOne)
{
    const Table<HeroLevel>& levels = visit->device().tables.get<HeroLevel>();
    EXPECT_EQ(pourAmount(levels, 2, 100, 25), 25);
    EXPECT_EQ(pourAmount(levels, 30, 422'640, 1'000'000), 515'290 - 422'640);
    // The pool holds more than the level needs, so the pour stops at its end, 92,650 further on.
    // Above thirty a pour is half a level, and the same 53,925 from the middle reaches the end
    // exactly.
    EXPECT_EQ(pourAmount(levels, 31, 515'290, 1'000'000), 53'925);
    EXPECT_EQ(pourAmount(levels, 31, 515'290 + 53'925, 1'000'000), 53'925);
}

// A city that does whatever it may, with resources without end, comes to the top of every table.
TEST_F(TownRules, NoLevelAsksForWhatCannotBeReachedBeforeIt)
{
    const CityTables tables = town().tables;
    LevelsById reached{{"B1", 1}};
    const auto has = [&](const auto& need) { return reached[need.first] >= need.second; };
    // Goes through both tables again as long as a pass has raised something, because a row may
    // depend on one that comes later. Each step needs a row for the next level, so the loop ends
    // with the tables.
    for (bool risen = true; std::exchange(risen, false);) {
        for (const auto& [id, row] : tables.buildings)
            if (reached[row.build_id] == row.lv - 1 && std::ranges::all_of(row.need_build, has) &&
                tables.getUnlockLv(row.build_id) <= reached["B1"])
                ++reached[row.build_id], risen = true;
        for (const auto& [id, row] : tables.technologies)
            if (reached[row.id] == row.lv - 1 && std::ranges::all_of(row.need_tech, has) &&
                row.up_need_buildlv <= reached["B19"])
                ++reached[row.id], risen = true;
    }
    for (const auto& [id, row] : tables.buildings)
        EXPECT_GE(reached[row.build_id], row.lv) << id;
    for (const auto& [id, row] : tables.technologies)
        EXPECT_GE(reached[row.id], row.lv) << id;
    for (const auto& [id, row] : tables.recruits)
        EXPECT_GE(reached[row.up_need_build], row.up_need_buildlv) << id;
    EXPECT_EQ(town().getAllSoldier().size(), 20u);
}

}

}
