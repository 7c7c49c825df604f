/*
 * Checks the campaign's rules directly, without a screen, and then the shipped tables against
 * those rules. CampaignRules is itself the ledger that the rules read and write: its records live
 * in a map, its clock stands at 0, and a broken rule comes back from refusal() as the message's
 * name. The table tests go through the chapters, stages and items, and fight the first stages in
 * the simulation.
 */
#include "bag/rules/items.h"
#include "campaign/rules/campaign.h"
#include "core/table_files.h"
#include "hero/rules/team.h"
#include "lord/rules/lord.h"
#include "places.h"
#include "sim/battle.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

Tables& shipped()
{
    // Loaded at the first call and then shared by the tests. The packs are declared first and
    // opened within the initializer of the tables, which read from them.
    static Packs packs;
    static Tables tables((packs.open(inSource("content")), packs));
    return tables;
}

const StageRow& stage(std::string_view id)
{
    // Takes the row without a check, so the id must exist in the tables.
    return *findStage(shipped(), id);
}

// A lord of level 10 on the deciding side, with stamina and diamonds.
struct CampaignRules : testing::Test, Ledger {
    CampaignRules()
    {
        // The overrides below already work here: the bases and records are complete before this
        // body runs, and virtual calls reach this class.
        mine<Lord>().lv = 10;
        grant({{"P", 300}, {"D", 100}});
    }

    Tables& tables() override { return shipped(); }
    // Time stands still, so a new day comes only by calling endCampaignDay().
    std::int64_t now() const override { return 0; }
    bool decides() const override { return true; }
    Opened open(std::string_view block, AnyRecord (*blank)()) override
    {
        // Makes a blank record at the first use and returns the same one afterwards. The map keeps
        // just a view of the block's name, so that text must outlive it.
        return Opened(records.contains(block) ? records.at(block) : records.emplace(block, blank()).first->second);
    }

    void win(std::string_view id, int stars) { endBattle(*this, stage(id), {.win = ownCamp, .star = stars}); }
    void winChapter(const std::string& prefix)
    {
        // In this order, because a stage is refused until the one before it is won. Four stages at
        // three stars give the chapter twelve.
        for (const char* section : {"_1", "_2", "_3", "_4"})
            win(prefix + section, 3);
    }
    const Chapter& chapter(std::string_view id) { return table<Chapter>().at(id); }
    static std::string refusal(FunctionRef<void()> step)
    {
        try {
            step();
        } catch (const Refusal& refused) {
            return refused.msg;
        }
        return "none";
    }

    std::map<std::string_view, AnyRecord> records;
};

TEST_F(CampaignRules, AWinKeepsTheBestStarsAndALossCountsNoTry)
{
    endBattle(*this, stage("BR1_1"), {.win = enemyCamp});
    // A defeat costs 2 of the 300 stamina and no try.
    EXPECT_EQ(count("P"), 298);
    EXPECT_EQ(triesOf(*this, stage("BR1_1")).retain(), 100);
    EXPECT_EQ(refusal([&] { win("BR1_2", 3); }), "copy_notOpen");

    win("BR1_1", 2);
    win("BR1_1", 1);
    // The later win with one star must not lower the two already earned. Both wins cost a try and
    // 6 stamina, which leaves 298 - 12 = 286.
    EXPECT_EQ(getStageStar(*this, "BR1_1"), 2);
    EXPECT_EQ(triesOf(*this, stage("BR1_1")).retain(), 98);
    EXPECT_EQ(count("P"), 286);
    EXPECT_EQ(getCurFightStage(*this, chapter("CP1"))->id, "BR1_2");
}

TEST_F(CampaignRules, ChaptersOpenByLevelAndByTheStagesOfTwoModes)
{
    winChapter("BR1");
    // The stages are won, but at level 3 the next chapter stays shut, so the last stage of the
    // first remains the current one. Level 4 is enough to open it.
    mine<Lord>().lv = 3;
    EXPECT_EQ(getCurFightChapter(*this, DungeonType::NOR).id, "CP1");
    EXPECT_EQ(getCurFightStage(*this, chapter("CP1"))->id, "BR1_4");
    EXPECT_EQ(refusal([&] { win("BR2_1", 3); }), "copy_notOpen");
    mine<Lord>().lv = 4;
    EXPECT_EQ(getCurFightChapter(*this, DungeonType::NOR).id, "CP2");

    // The lock names the mode whose stages are still lacking: elite ones for this chapter, normal
    // ones for CPE2.
    EXPECT_EQ(lockOf(*this, chapter("CPH1")).min_d_type, DungeonType::ELITE);
    winChapter("BRE1");
    EXPECT_TRUE(lockOf(*this, chapter("CPH1")).reached());
    EXPECT_EQ(lockOf(*this, chapter("CPE2")).min_d_type, DungeonType::NOR);
    win("BR2_1", 3);
    // One perfect stage gives no grade, because the rest of the chapter isn't won yet.
    EXPECT_EQ(gradeOf(*this, chapter("CP2")), 0);
    EXPECT_EQ(gradeOf(*this, chapter("CP1")), 3);
}

TEST_F(CampaignRules, BoxesOpenOnceAndOnlyWhenEarned)
{
    // Nine stars: enough for the boxes at 6 and 9, but not for the one at 12.
    for (const char* id : {"BR1_1", "BR1_2", "BR1_3"})
        win(id, 3);
    openStarBox(*this, {DungeonType::NOR, "CP1", 6});
    EXPECT_EQ(count("D"), 104);
    EXPECT_EQ(starBox(*this, chapter("CP1"), 6).state(), ClaimState::taken);
    EXPECT_EQ(starBox(*this, chapter("CP1"), 9).state(), ClaimState::ready);
    const auto opening = [&](OpenStarBox box) { return refusal([&] { openStarBox(*this, box); }); };
    EXPECT_EQ(opening({DungeonType::NOR, "CP1", 6}), "claim_taken");
    EXPECT_EQ(opening({DungeonType::NOR, "CP1", 12}), "claim_locked");
    // There is no box at 7 stars, and the chapter doesn't belong to the elite mode. Such requests
    // are bad, not merely early.
    EXPECT_EQ(opening({DungeonType::NOR, "CP1", 7}), badRequest);
    EXPECT_EQ(opening({DungeonType::ELITE, "CP1", 9}), badRequest);

    // A stage without a boss has no such box at all, while the one at BR1_4 is just locked until a
    // win, for which one star will do.
    EXPECT_EQ(refusal([&] { openBossBox(*this, {"BR1_3"}); }), badRequest);
    EXPECT_EQ(refusal([&] { openBossBox(*this, {"BR1_4"}); }), "claim_locked");
    win("BR1_4", 1);
    EXPECT_FALSE(openBossBox(*this, {"BR1_4"}).empty());
    EXPECT_EQ(refusal([&] { openBossBox(*this, {"BR1_4"}); }), "claim_taken");
}

TEST_F(CampaignRules, SweepsNeedThreeStarsAndTriesWhichResetsBuyBackDearerEachTime)
{
    winChapter("BR1");
    grant({{RAID_ID, 20}});
    const RushDungeon three{"BRE1_1", DungeonType::ELITE, 3};
    const OfStage elite{DungeonType::ELITE, "BRE1_1"};
    win("BRE1_1", 2);
    EXPECT_EQ(refusal([&] { sweepStage(*this, three, {}); }), "copy_tips9");
    win("BRE1_1", 3);
    // The two wins have used up tries, so three more are not to be had before a reset.
    EXPECT_EQ(refusal([&] { requireTries(*this, stage("BRE1_1"), 3); }), "copy_noTries");

    resetStage(*this, elite);
    // Right after a reset no try has been used, and a second one is refused instead of being
    // charged for.
    EXPECT_EQ(refusal([&] { resetStage(*this, elite); }), "copy_nothingToReset");
    // One reward for each of the three sweeps, of which the second is empty: 1 + 0 + 2 pieces
    // arrive, and three of the twenty horns go.
    sweepStage(*this, three, {Items{{"HS1", 1}, {"lord_exp", 10}}, Items(), Items{{"HS1", 2}}});
    EXPECT_EQ(count("HS1"), 3);
    EXPECT_EQ(count(RAID_ID), 17);
    resetStage(*this, elite);
    // The first reset costs 20 and the second 40. The end of the day brings the price back to 20.
    EXPECT_EQ(count("D"), 100 - 20 - 40);
    endCampaignDay(*this);
    EXPECT_EQ(resetPrice(*this, stage("BRE1_1")), 20);
}

TEST(CampaignTables, EveryStageCanBeReachedFoughtAndPaid)
{
    for (const DungeonType mode : allModes) {
        // Declared outside the loop over the chapters, so the power must rise from stage to stage
        // across a whole mode, also from one chapter to the next.
        std::int64_t power = 0;
        for (const Chapter* chapter : chaptersOf(shipped(), mode)) {
            const auto stages = stagesOf(shipped(), *chapter);
            EXPECT_EQ(chapter->max_star, perfectClear * std::ssize(stages)) << chapter->id;
            EXPECT_TRUE(stages.back()->hasBoss());
            for (const StageRow* it : stages) {
                SCOPED_TRACE(it->id);
                EXPECT_GT(it->power, std::exchange(power, it->power));
                // A stage or chapter may leave a condition empty, but one that is named must
                // exist, or it could never be met.
                for (const std::string& need : {it->need_barrier1, it->need_barrier2, chapter->BR1, chapter->BR2})
                    EXPECT_TRUE(need.empty() || findStage(shipped(), need)) << need;
                EXPECT_EQ(enemyFormationOf(shipped(), it->host, 0).teams.size(), it->host.formation.size());
                // A reward for the boss exists exactly where there is a boss.
                EXPECT_EQ(rewardOf(shipped(), *it).boss_reward.empty(), !it->hasBoss());
                for (const auto& drop : rewardOf(shipped(), *it).reward)
                    EXPECT_TRUE(shipped().get<ItemKind>().find(drop.item)) << drop.item;
            }
        }
    }
}

TEST(CampaignTables, EveryItemDropsWhereItsWaysSay)
{
    constexpr int anyMode = 1, heroic = 8, elite = 9;
    for (const auto& [id, kind] : shipped().get<ItemKind>())
        for (const int way : kind.get_way) {
            // The other ways don't lead to campaign stages, so there is no drop to look for.
            if (way != anyMode && way != heroic && way != elite)
                continue;
            const auto fits = [&](const StageRow* it) {
                return way == anyMode || it->mode() == (way == elite ? DungeonType::ELITE : DungeonType::HERO);
            };
            EXPECT_TRUE(std::ranges::any_of(stagesDropping(shipped(), id), fits)) << id << " by way " << way;
        }
}

// With no skill used by hand: with the troops that a new lord has, soon; and if he leaves them at home, still.
TEST(CampaignTables, TheTutorialsHeroesWinItsStages)
{
    struct Recruit {
        const char *hero, *soldiers;
        int slot;
    };
    // The order matters: a stage fought with two heroes takes the first two of these.
    constexpr Recruit recruits[] = {{"H21", "S1", 2}, {"H1", "S4", 5}, {"H16", "S2", 8}};
    const sim::BattleTables fights(tablesIn(inSource("content/tables")));
    for (const auto& [id, heroes] : std::map<std::string, std::size_t>{
             {"BR1_1", 2}, {"BR1_2", 2}, {"BR1_3", 3}, {"BR1_4", 3}, {"BR2_1", 3}, {"BR2_2", 3}})
        for (const bool led : {true, false}) {
            SCOPED_TRACE(id + (led ? "" : " without soldiers"));
            Value own = Value::array();
            for (const Recruit& recruit : std::span(recruits).first(heroes)) {
                Hero hero = newHero(shipped(), recruit.hero);
                if (led)
                    hero.soldier_id = recruit.soldiers, hero.soldier_lv = 1, hero.soldier_num = 12;
                own.push_back(heroTeam(shipped(), hero, recruit.slot));
            }
            const Value start{{"campList", {{"1", own}, {"2", enemyTeams(shipped(), stage(id).host)}}},
                              {"seed", 1},
                              {"pk_type", BattleType::pveDungeon}};
            sim::Battle battle(fights, sim::readStartData(start));
            while (!battle.state().over)
                battle.mainLoop();
            EXPECT_EQ(battle.state().statistics.winner, ownCamp);
            // Steps times their length give seconds of battle: under 70 with soldiers and under
            // 100 without.
            EXPECT_LT(battle.state().frameIndex * sim::stepTime, led ? 70 : 100);
        }
}

}

}
