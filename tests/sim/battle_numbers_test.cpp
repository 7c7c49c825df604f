/*
 * Checks the functions that a fight reckons with, without any field: rolls from a fixed list,
 * cells turned into points and back, waits counted in steps, the time until a skill lands and the
 * damage of one blow. The expected values are worked out from small inputs. Where chance plays a
 * part, the step picks the roll, so they can be exact.
 */
#include "sim/battle_field.h"
#include "sim/formulas.h"
#include "sim/skill_script.h"

#include <gmock/gmock.h>

// What a fight reckons with: chance, places, times and blows.

namespace vq::sim
{

TEST(BattleNumbers, chanceComesFromOneFixedList)
{
    // Steps wrap at 100 and count back from the end below 0: 100 reads the same entry as 0, and -1
    // the same as 99.
    const std::pair<int, double> rolls[] = {{0, 0.77},  {1, 0.99},   {2, 0.29}, {47, 0.77},
                                            {99, 0.38}, {100, 0.77}, {-1, 0.38}};
    for (const auto& [step, roll] : rolls)
        EXPECT_EQ(getFixedRandom(step), roll) << step;
    EXPECT_EQ(getFixedRand9_11(2), 0.958);
    BattleRandom a, b;
    a.seed(5);
    b.seed(5);
    std::set<int> drawn;
    for (int i = 0; i < 100; ++i) {
        const int number = a.draw(3);
        EXPECT_EQ(number, b.draw(3));
        drawn.insert(number);
    }
    EXPECT_THAT(drawn, testing::ElementsAre(1, 2, 3));
}

TEST(BattleNumbers, cellsAndPlacesLieOnTheLayer)
{
    EXPECT_EQ(getPositionByPoint({0, 0}), (Point{1600, 1190}));
    EXPECT_EQ(getPositionByPoint({1, 0}), (Point{1572, 1176}));
    EXPECT_EQ(getPositionByPoint({0, 1}), (Point{1628, 1176}));
    for (Cell cell : {Cell{1, 1}, {72, 24}, {33, 7}, {-2, 30}}) {
        const Point point = getPositionByPoint(cell);
        EXPECT_EQ(getGridPointByPosition(point, {}), cell);
        // The shift of the layer is taken off first: 47 less 20 leaves 27 below the cell's own
        // point, and a cell reaches 28 down, twice the 14 of a single step in x or y.
        EXPECT_EQ(getGridPointByPosition({point.x - 20, point.y - 47}, {-20, -20}), cell)
            << "just below, on a moved layer";
    }
    EXPECT_EQ(getPositionByIndex(1), (Point{-28, 42}));
    EXPECT_EQ(getPositionByIndex(5), (Point{84, -14}));
    EXPECT_EQ(getPositionByIndex(15), (Point{-28, -70}));
    EXPECT_NEAR(getDistanceInTeam(1, 6), 62.61, 0.01);
    EXPECT_THROW(getPositionByIndex(16), Error);
}

TEST(BattleNumbers, waitsShrinkStepByStep)
{
    // A wait ends with the first whole step that reaches it, so the counts don't double with the
    // time: 16 for half a second, but 31 for one.
    for (const auto& [seconds, steps] : {std::pair(0.5, 16), {1, 31}, {2, 61}, {3.3, 101}}) {
        WaitList<int> waits(1);
        int fired = 0, step = 0;
        waits.add(seconds, 1);
        while (!fired) {
            ++step;
            waits.update([&](int) { fired = step; });
        }
        EXPECT_EQ(fired, steps) << seconds;
    }
}

TEST(BattleNumbers, aScriptTellsWhenItsSkillLands)
{
    constexpr Point from{256, 182}, to{928, 518};
    // 24 frames make a second, and the 12 of the first step are the half second before phase 2.
    // The first case then counts 15 frames, a flight over 751.32 at 2000 a second and 1 frame to
    // the hit. What follows a hit_trigger doesn't count.
    const std::pair<const char*, double> cases[] = {
        {R"([{"next": 12}, {"id": "a", "next": 15}, {"id": "b", "action": "move", "speed": 2000}, {"hit_trigger": 1}])",
         15 / 24.0 + 751.32 / 2000 + 1 / 24.0},
        {R"([{"next": 12}, {"id": "a", "action": "move", "speed": 3000, "startPos": {"x": -280, "y": 1000}}, {"hit_trigger": 1}])",
         0.4752},
        {R"([{"next": 12}, {"id": "a", "next": 3, "repeatTimes": 2}, {"delay": 0.5}, {"id": "b"}])", 6 / 24.0 + 0.5},
        {R"([{"next": 12}, {"hit_trigger": 2, "next": 9}, {"next": 50}])", 2 / 24.0},
        {R"([{"next": 12}])", 0},
    };
    for (const auto& [steps, seconds] : cases) {
        const auto script = readRecord<SkillScript>(Value{{"steps", Value::parse(steps)}});
        EXPECT_EQ(getDuration1To2(script), 0.5);
        EXPECT_NEAR(getPlayingTime(script, 2, from, to), seconds, 1e-4) << steps;
    }
}

TEST(BattleNumbers, aBlowFollowsItsFormula)
{
    Unit hero, soldier;
    hero.isHero = true;
    hero.stats.lv = 20;
    hero.stats.atkP = soldier.stats.atkP = 500;
    hero.stats.defP = soldier.stats.defP = 300;
    soldier.stats.dmgrateHero = 0.1;
    soldier.stats.dmgelse = 7;
    soldier.type = 3;
    soldier.dmgAdd[3] = 0.3;
    soldier.dmgRdu[3] = 0.1;
    Unit guarded = soldier, shy = soldier, hard = hero, proof = soldier;
    guarded.bonuses.defP = 0.2;
    proof.bonuses.ph = -3;
    shy.stats.hitR = 1e9;
    hard.stats.crit = 1e9;

    constexpr int step = 0; // rolls 0.77
    const double spread = getFixedRand9_11(step + 4);
    // A soldier striking its like gets 1 + 0.3 - 0.1 from dmgAdd and dmgRdu, which makes 600, and
    // 7 from dmgelse. Against a hero dmgrateHero leaves a tenth of 500. The spread multiplies the
    // whole sum.
    const struct {
        const Unit &attacker, &target;
        double damage;
        HitKind kind;
    } cases[] = {
        {hero, soldier, 500 + 60, HitKind::plain}, // the soldier's own defence counts for nothing
        {hero, guarded, 500 - 60 + 60, HitKind::plain},
        {hero, hero, 500 + 200, HitKind::plain},
        {soldier, hero, 50, HitKind::plain},
        {soldier, soldier, 500 * 1.2 + 7, HitKind::plain},
        {hero, shy, 0, HitKind::dodge},
        {hard, soldier, 560 * 1.5, HitKind::crit},
        {soldier, proof, 0, HitKind::plain}, // and never less
    };
    for (const auto& [attacker, target, damage, kind] : cases) {
        const Blow blow = normalAttack(attacker, 4, target, step);
        EXPECT_NEAR(blow.damage, damage * spread, 1e-9);
        EXPECT_EQ(blow.kind, kind);
    }

    LordEffect effect;
    effect.dmgBase = 50;
    effect.dmgR = 0.2;
    effect.h = 0.5;
    // 300 less 100 leaves 200, of which dmgR takes a fifth. The spread and h act on this part and
    // not on dmgBase.
    const double plain = lordAttack(effect, {.atkM = 300}, {}, 100, false, step);
    EXPECT_NEAR(plain, 50 + 200 * 0.2 * getFixedRand9_11(step), 1e-9);
    EXPECT_NEAR(lordAttack(effect, {.atkM = 300}, {}, 100, true, step), 50 + (plain - 50) * 1.5, 1e-9);
}

}
