/*
 * Tests the hero rules without a client or server, on the content tables and on heroes and bags
 * made by hand. It goes from attributes and ranks through composing and skills to the Roster. The
 * Roster lays what a mode reports over the heroes the lord owns.
 */
#include "core/tables.h"
#include "hero/rules/ranks.h"
#include "hero/rules/roster.h"
#include "hero/rules/skills.h"
#include "hero/rules/team.h"
#include "places.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

class HeroRules : public testing::Test
{
protected:
    // Tables is already built on the still empty packs when this body runs, so it has to read its
    // files later, when asked.
    HeroRules() { packs.open(inSource("content")); }

    Packs packs;
    Tables tables{packs};
    Bag bag;
};

TEST_F(HeroRules, attributesFollowFromPointsAndRank)
{
    Hero hero = newHero(tables, "H1");
    const Attributes own = ownAttributes(tables, hero);
    EXPECT_EQ(std::tuple(own.intel, own.def_p, own.atk_m, own.def_m, own.hp), std::tuple(2, 64, 147, 102, 1326));
    hero.military_lv = 4;
    EXPECT_EQ(ownAttributes(tables, hero).atk_m, 147 + 442);
    EXPECT_EQ(roomForExp(hero, tables.get<HeroLevel>(), 10), 1879);
    EXPECT_TRUE(standsBefore(newHero(tables, "H2"), newHero(tables, "H10")));
}

TEST_F(HeroRules, noRiseInRankCostsWhatTheItemsGave)
{
    for (const auto& [id, kind] : tables.get<HeroKind>())
        for (int rank = 1; kind.sort == 1 && rank < highestRank(tables); ++rank) {
            // He wears all slots of his rank, while the hero one rank up wears nothing, because a
            // rise uses the items up. The sort check stands in the loop condition, so kinds of
            // another sort are skipped whole.
            Hero dressed{.id = id, .military_lv = rank, .military = emptySlots()};
            for (auto& [key, slot] : dressed.military)
                slot.state = MitState::HAS_USER;
            const Attributes before = allAttributes(tables, dressed);
            const Attributes after = ownAttributes(tables, {.id = id, .military_lv = rank + 1});
            for (const Attribute& each : attributeList)
                ASSERT_GE(after.*each.of, before.*each.of) << id << " at rank " << rank << ": " << each.id;
        }
}

TEST_F(HeroRules, aPlanUsesWhatIsHeldOnceAndComposesTheRest)
{
    // Two staves take two wands, two tomes and ten crystals; a wand takes three crystals of the tier below.
    bag.item_list.updateTo({{"MR2_15", 1}, {"MR2_16", 2}, {"MRIT2_1", 2}, {"MRIT3_1", 10}});
    // One wand of two must be composed from three MRIT2_1 where two are held, so one is missing.
    // Gold is 4000 for each staff and 2000 for that wand, 10000 together.
    const ComposePlan plan = planCompose(tables, bag, "MR3_1", 2);
    EXPECT_EQ(plan.uses, (Items{{"MR2_15", 1}, {"MR2_16", 2}, {"MRIT2_1", 2}, {"MRIT3_1", 10}}));
    EXPECT_EQ(plan.missing, (Items{{"MRIT2_1", 1}}));
    EXPECT_EQ(plan.gold, 2 * 4000 + 2000);
}

TEST_F(HeroRules, teamSkillsAreThoseOfHisQualityAsFarAsHisStarsGo)
{
    // Joined in order, so one comparison checks the number, order and choice of skills.
    std::string qualities;
    for (const HeroSkill& skill : teamSkills(tables, {.id = "H1", .star = 2, .quality = 3}))
        qualities += std::to_string(skill.need_quality);
    EXPECT_EQ(qualities, "33222");
    EXPECT_FALSE(locksSkills(tables, 1800));
    EXPECT_TRUE(locksSkills(tables, 1801));
}

TEST_F(HeroRules, aModeKeepsOnlyWhatDiffersThere)
{
    Heroes heroes;
    heroes.had.updateTo({{"H1", newHero(tables, "H1")}, {"H2", newHero(tables, "H2")}});
    Roster roster(heroes);
    EXPECT_TRUE(roster.in(HeroMode::defence).empty());
    roster.update(HeroMode::arena, {{"idu", "H1"}, {"soldier", {{"soldier_id", "S4"}}}});
    // Changed after the arena's entry was made: the arena hero must show the new level 9 and keep
    // his soldiers, while the owned hero gets none.
    heroes.had.find("H1")->lv = 9;
    const Hero inArena = *roster.find(HeroMode::arena, "H1");
    EXPECT_EQ(std::tuple(inArena.lv, inArena.soldier_id, inArena.soldier_num), std::tuple(9, "S4", 14));
    EXPECT_FALSE(heroes.had.get("H1").leadsSoldiers());

    roster.takeExpedition(HeroMode::expedition, {{"H2", {{"rate_hp", 0.5}}}}, {{"8", {{"order", {{"H1", 1}}}}}});
    const auto away = roster.in(HeroMode::expedition);
    EXPECT_EQ(std::tuple(away.at("H1").battle_on, away.at("H1").rate_hp, away.at("H2").rate_hp),
              std::tuple(1, 1.0, 0.5));

    roster.takeList(HeroMode::guildWar, Value::parse(R"([{"hero_id": "H2", "soldier_num": "7", "anger": ""}])"));
    EXPECT_EQ(roster.find(HeroMode::guildWar, "H2")->soldier_num, 7) << "a server may write a number as text";
}

}
}
