/*
 * Checks against the content tables how experience turns into levels, for lords through gainExp()
 * and for heroes through roomForExp() and levelAt().
 */
#include "core/exp_levels.h"
#include "core/tables.h"
#include "hero/rules/hero.h"
#include "lord/rules/lord.h"
#include "places.h"

#include <gtest/gtest.h>

namespace vq
{

TEST(Levels, riseWithExperienceUpToTheirLimits)
{
    Packs packs;
    packs.open(inSource("content"));
    Tables tables(packs);
    const std::tuple<int, int, int, int> gains[] = {
        {0, 9, 1, 9}, {0, 10, 2, 10}, {0, 76, 5, 76}, {498915, 100000, 120, 521315}, {521315, 5, 120, 521315}};
    // At the limit a gain is cut: 498915 + 100000 stops at 521315, so gainExp() must return the
    // 22400 really taken.
    for (const auto& [had, gain, level, exp] : gains) {
        Lord lord;
        lord.exp = had;
        EXPECT_EQ(gainExp(lord, tables.get<LordLevel>(), gain), exp - had);
        EXPECT_EQ(lord.lv, level) << had << " + " << gain;
        EXPECT_EQ(lord.exp, exp);
    }
    const auto& levels = tables.get<HeroLevel>();
    Hero hero;
    EXPECT_EQ(roomForExp(hero, levels, 1), 59);
    hero.exp = 59;
    EXPECT_EQ(roomForExp(hero, levels, 1), 0);
    EXPECT_EQ(levelAt(levels, 59 + roomForExp(hero, levels, 120)), 120);
}

}
