/*
 * Checks the lord's rules as plain functions, without a game or a server: each test hands them a
 * Lord, a piece or a few numbers and compares the result. The tables are read from the real
 * content, so the expected figures change when the content does. The last test turns this round
 * and checks the content itself, row by row, for references and limits that don't agree.
 */
#include "core/exp_levels.h"
#include "gem/rules/gems.h"
#include "hero/rules/ranks.h"
#include "lord/rules/equipment.h"
#include "lord/rules/fashion.h"
#include "lord/rules/growth.h"
#include "lord/rules/power.h"
#include "lord/rules/skills.h"
#include "lord/rules/titles.h"
#include "mount/rules/mounts.h"
#include "places.h"
#include "vip/rules/vip.h"

#include <gtest/gtest.h>

namespace vq
{

namespace
{

class LordRules : public testing::Test
{
protected:
    LordRules() { packs.open(inSource("content")); }

    // Has to stand before tables, which is built on it. The content is opened only in the
    // constructor's body, after both exist.
    Packs packs;
    Tables tables{packs};
};

}

TEST_F(LordRules, experienceClimbsAndStopsAtTheTop)
{
    // Experience is a running total and isn't reset by a new level. 9 leaves him at level 1 and 10
    // makes level 2; one gain of 76 climbs four levels. At level 120 the total is capped: 498915 +
    // 100000 becomes 521315.
    const struct {
        int lv;
        std::int64_t exp, gain;
        int lvAfter;
        std::int64_t expAfter;
    } cases[] = {{1, 0, 9, 1, 9},
                 {1, 0, 10, 2, 10},
                 {1, 0, 76, 5, 76},
                 {15, 686, 174, 16, 860},
                 {49, 20205, 800, 50, 21005},
                 {119, 498915, 100000, 120, 521315},
                 {120, 521315, 5, 120, 521315}};
    for (const auto& each : cases) {
        Lord lord{.exp = each.exp, .lv = each.lv};
        gainExp(lord, tables.get<LordLevel>(), each.gain);
        EXPECT_EQ(lord.lv, each.lvAfter) << each.gain;
        EXPECT_EQ(lord.exp, each.expAfter) << each.gain;
    }
    // Level 2 begins at 10, so a total of 20 means 10 learned of the 16 up to level 3. At the top
    // there is no next level and the span is 0, which rules out dividing by it.
    const LevelProgress second = getCurrentLevelExp(tables.get<LordLevel>(), 2, 20);
    EXPECT_EQ(std::pair(second.learned, second.span), (std::pair<std::int64_t, std::int64_t>(10, 16)));
    EXPECT_EQ(getCurrentLevelExp(tables.get<LordLevel>(), 120, 521315).span, 0);
}

TEST_F(LordRules, eachPieceOfTheDayCostsItsTiersPrice)
{
    // The columns are the item, how many were bought today, how many more he wants, and the price.
    // A purchase may cross tiers: after five PW2 the next two cost 40 + 60. MT1 costs 2 apiece at
    // first, but 45 of them cost 126 after 2000.
    const std::tuple<const char*, int, int, int> cases[] = {
        {"PW2", 0, 1, 40},    {"PW2", 6, 1, 60},    {"PW2", 5, 2, 100},    {"PW2", 0, 7, 300},
        {"PW2", 77, 1, 200},  {"SF", 0, 1, 1},      {"SF", 0, 5, 2},       {"SF", 999, 2, 1},
        {"SF", 0, 1001, 400}, {"MT1", 0, 401, 802}, {"MT1", 2000, 45, 126}};
    for (const auto& [id, bought, more, price] : cases)
        EXPECT_EQ(getAllPrice(tables.get<DailyOffer>(), id, bought, more), price) << id << " " << bought << " " << more;
}

TEST_F(LordRules, theGapToTheWorldGivesExperienceFromLevel30)
{
    // The world has to be more than 10 levels ahead: at level 50 a world of 60 gives nothing, and
    // one of 61 gives a quarter more. A gap of 10000 gives nothing either.
    const std::tuple<int, int, double> cases[] = {{29, 80, 0},    {50, 50, 0},   {50, 60, 0},
                                                  {50, 61, 0.25}, {90, 60, 0.5}, {30, 10030, 0}};
    for (const auto& [lord, world, bonus] : cases)
        EXPECT_EQ(expBonusOf(tables, lord, world), bonus) << lord << " " << world;
}

TEST(LordSums, restsCostByTheMinuteBegunAndNamesAreCutBetweenCharacters)
{
    // 61 seconds have begun a second minute and cost 2. Even a rest with nothing left costs 1.
    EXPECT_EQ(forgeRestPrice(61), 2);
    EXPECT_EQ(forgeRestPrice(60), 1);
    EXPECT_EQ(forgeRestPrice(0), 1);
    EXPECT_EQ(cutName("一二三四五六七"), "一二三四五六");
    EXPECT_EQ(cutName(std::string(21, 'a')), std::string(20, 'a'));
}

TEST_F(LordRules, strengthAndGemsAddOnlyWhereTheyBelong)
{
    // A blade has attack and wisdom. The second ruby doesn't count; forging adds 8% of the first, rounded down.
    const LordEquip blade{.id = "EQ1_2", .streng = 3, .gem_s = 2, .gem = {{1, "GEM1_2"}, {2, "GEM1_9"}, {3, "GEM3_1"}}};
    // Attack is 8 of its own, 30 from strengthening, 30 from the first ruby and 2 from forging, as
    // 8% of 30 is 2.4. Wisdom has no gem, so forging adds nothing to it.
    EXPECT_EQ(wornAttributes(tables, blade),
              (LordAttributes{.t_attack = 8 + 30 + 30 + 2, .t_def = 10, .t_wisdom = 8 + 30}));
    EXPECT_EQ(strengthBonus(tables, "EQ7_1", 8), (LordAttributes{.t_attack = 40, .t_wisdom = 40}));
    // The price is for the step from the given level to the next, here from 7 to 8. At the limit
    // of its kind, 20 for EQ1_1, a piece has no next step and the result is empty.
    EXPECT_EQ(nextStrengthening(tables, {"EQ7_1", 7})->price, (Items{{"BM1", 46}, {"SP1", 45}, {"G", 620}}));
    EXPECT_EQ(nextStrengthening(tables, {"EQ1_1", 15})->price, (Items{{"FS1", 85}, {"G", 3100}}));
    EXPECT_FALSE(nextStrengthening(tables, {"EQ1_1", 20}));
}

TEST_F(LordRules, whatStandsAboveOurTablesHasTheirHighestRow)
{
    constexpr int above = 99;
    EXPECT_EQ(fashionAttributes(tables, 1101, above), fashionAttributes(tables, 1101, 10));
    // Shows that the top row differs from the one below it. Otherwise the line before would pass
    // with the wrong row.
    EXPECT_NE(fashionAttributes(tables, 1101, above), fashionAttributes(tables, 1101, 9));
    EXPECT_EQ(forgingShare(tables, above), forgingShare(tables, topForgingLevel));
    EXPECT_GT(forgedBonus(tables, 1000, above), forgedBonus(tables, 1000, topForgingLevel - 1));
    EXPECT_GT(strengthBonus(tables, "EQ1_1", above).total(), 0);
    EXPECT_EQ(starAttributes(tables, "MT2_501", above), starAttributes(tables, "MT2_501", mostMountStars));
    // Compares addresses, so it has to be the very same row and not just an equal one.
    EXPECT_EQ(&getConfigBySvipLv(tables, above), &getConfigBySvipLv(tables, 17));
    EXPECT_EQ(&rankOf(tables, {.id = "H1", .military_lv = above}),
              &rankOf(tables, {.id = "H1", .military_lv = highestRank(tables)}));
}

TEST_F(LordRules, heroesAndSoldiersTakeTheirShares)
{
    const LordAttributes lord{.t_attack = 100, .t_def = 50, .t_hp = 200, .t_wisdom = 50};
    const UnitBonus hero = heroBonus(lord, {{"a_atk_p", 0.435}, {"a_def_m", 0.5}, {"a_hp", 1.5}});
    // Each share takes its own attribute: 100 * 0.435 is cut to 43, 50 * 0.5 is 25 and 200 * 1.5
    // is 300. No share is named for atk_m, so it stays 0.
    EXPECT_EQ(std::tuple(hero.atk_p, hero.atk_m, hero.def_m, hero.hp), std::tuple(43.0, 0.0, 25.0, 300.0));
    // Soldiers draw on the sum of all four attributes, 100 + 50 + 200 + 50 = 400. For type 4 it
    // goes into atk_m and none into atk_p.
    EXPECT_DOUBLE_EQ(soldierBonus(tables, lord, 4).atk_m, 400 * 0.23 * 0.55);
    EXPECT_EQ(soldierBonus(tables, lord, 4).atk_p, 0);
    EXPECT_EQ(baseAttributes(tables, 10).t_hp, 14);
}

TEST_F(LordRules, onlyAStrictlyBetterPieceIsWorthWearing)
{
    Lord lord{.lv = 20};
    EXPECT_TRUE(isWorthWearing(tables, lord, "EQ1_2"));
    EXPECT_FALSE(isWorthWearing(tables, lord, "EQ3_2")) << "above his level";
    // The same kind is no gain. The 20 levels on the worn piece don't keep a plain EQ2_2 from
    // being worth wearing, however.
    lord.equip_on.set(2, {.id = "EQ1_2", .streng = 20});
    EXPECT_FALSE(isWorthWearing(tables, lord, "EQ1_2"));
    EXPECT_TRUE(isWorthWearing(tables, lord, "EQ2_2"));
}

TEST_F(LordRules, theTablesFitTogether)
{
    const auto& items = tables.get<ItemKind>();
    // Each item named in a price or reward has to exist and be asked for in a positive number. The
    // row is passed along only for the failure message.
    const auto expectItems = [&](const Items& named, const std::string& row) {
        for (const auto& [id, count] : named)
            EXPECT_TRUE(items.find(id) && count > 0) << row << " names " << id;
    };
    // Goes through every item; where the limit is 0, the inner loop doesn't run. Each level below
    // the limit needs a priced next step, or a piece would get stuck before its top.
    for (const auto& [id, item] : items)
        for (int level = 0; level < equipKind(tables, id).intensify_limit; ++level) {
            const auto step = nextStrengthening(tables, {id, level});
            ASSERT_TRUE(step) << id << " " << level;
            expectItems(step->price, id);
        }
    // Advancing must leave the piece in its slot. The new kind may not need a higher level than
    // the step itself, and its materials need a price in diamonds so that missing ones can be
    // bought.
    for (const auto& [id, step] : tables.get<EquipAdvance>()) {
        expectItems(step.need_item, id);
        EXPECT_EQ(equipKind(tables, id).slot, equipKind(tables, step.advance_eq_id).slot);
        EXPECT_LE(equipKind(tables, step.advance_eq_id).need_lordlv, step.lord_lv) << "he can wear what he advances";
        EXPECT_GT(diamondsFor(tables, step.need_item), 0);
    }
    for (const auto& [id, level] : tables.get<VipLevel>()) {
        expectItems(level.item, id);
        // The number of potions is written in two tables, the VIP's effects and the daily offer,
        // and both have to say the same for each VIP level.
        EXPECT_EQ(level.effect.power_time, dailyLimit(tables.get<DailyOffer>(), staminaPotion, std::stoi(id)));
    }
    for (const auto& [id, level] : tables.get<SvipLevel>())
        expectItems(level.reward, id);
    const Value effects = tables.rows("skill_lord_effect");
    // Effects are keyed by skill and level, as in SK1_1. Only the first level of each skill is
    // looked up here.
    for (const SkillTier& tier : skillTiers(tables))
        for (const std::string& skill : tier.skills)
            EXPECT_TRUE(effects.contains(skill + "_1")) << skill;
    EXPECT_EQ(lordSkillLevel(tables, "SK2", 9)->lord_lv, 32);
    EXPECT_EQ(lordSkillLevel(tables, "SK1", 3)->need_item, (Items{{"MT1", 125}}));
    // The first skill comes at level 20, so 19 and 20 stand on either side of that border.
    EXPECT_EQ(getHadSkillNumByLordLv(tables, 19), 0);
    EXPECT_EQ(getHadSkillNumByLordLv(tables, 20), 1);
    EXPECT_EQ(vipLevel(tables, 2).item, (Items{{"MT2", 1000}, {"SF", 1000}, {"SPD2", 5}}));
    EXPECT_EQ(getNextExpeditionTimeLv(tables, 0), getNextExpeditionTimeLv(tables, 1));
    EXPECT_EQ(getConfigBySvipLv(tables, 0).D_payment, 0);
}

}
