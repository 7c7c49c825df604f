/*
 * Puts a handful of teams on a small battlefield and calls single rules of BattleField on them:
 * who is struck, how health, buffs and anger change, where teams walk and what lord skills do. The
 * fixture turns short descriptions into start data, builds the field from the frozen tables and
 * moves teams to the cells that a test names. field() has to come before team(), which counts own
 * teams first and then enemies. Time passes when a test calls updateTimers() or mainLoop(), and
 * observers catch what the field tells but doesn't keep.
 */
#include "sim/battle_field.h"
#include "sim/formulas.h"
#include "sim/frozen.h"
#include "sim/skill_script.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

// The rules of a fight, one by one, on a field with a few teams.

namespace vq::sim
{

using testing::ElementsAre;

// A field on which nothing moves by itself: the tests call what they look at.
class BattleFieldTest : public testing::Test
{
protected:
    struct TeamAt {
        const char* hero = "";
        // A point left at Cell{} makes field() leave the team where the constructor of BattleField
        // put it.
        Cell point{};
        int heroPos = 1, soldiers = 0;
        const char* soldier = "S1";
    };

    // Teams of either camp at places of the field, with 1000 points of health each.
    BattleField& field(const std::vector<TeamAt>& own, const std::vector<TeamAt>& enemies)
    {
        Value start{{"seed", 1}};
        for (const auto* camp : {&own, &enemies}) {
            Value& list = start["campList"][camp == &own ? "1" : "2"] = Value::array();
            for (const TeamAt& team : *camp)
                list.push_back(
                    {{"team_pos", list.size() + 1},
                     {"hero_pos", team.heroPos},
                     {"heroid", team.hero},
                     {"property", {{"hp", 1000}}},
                     {"skills", {{"none", 1}}},
                     {"soldier", {{"id", team.soldier}, {"num", team.soldiers}, {"property", {{"hp", 1000}}}}}});
        }
        field_ = std::make_unique<BattleField>(frozenTables(), readStartData(start), BattleSwitches());
        // One index runs on over both camps, as own teams come first in field_->teams: after two
        // own teams the first enemy is number 2.
        std::size_t next = 0;
        for (const auto* camp : {&own, &enemies})
            for (const TeamAt& each : *camp) {
                BattleTeam& team = field_->teams[next++];
                if (each.point == Cell{})
                    continue;
                for (TeamList& row : field_->rows)
                    row.erase(team);
                field_->takeCells(team, each.point);
                // Rows lie seven lines apart: y 8 gives index 0, 15 gives 1 and 22 gives 2. A y
                // below 7 would give -1, which the cast turns into a huge index.
                field_->rows[static_cast<std::size_t>(each.point.y / 7 - 1)].push_back(team);
            }
        field_->sortTeam();
        return *field_;
    }
    // The reference holds until the next call of field(), which replaces the whole field.
    BattleTeam& team(std::size_t i) { return field_->teams[i]; }

    static std::vector<int> slots(const BattleTeam& team)
    {
        std::vector<int> slots;
        for (int human : team.alive)
            slots.push_back(team.slot[static_cast<std::size_t>(human)]);
        return slots;
    }

private:
    std::unique_ptr<BattleField> field_;
};

// Places run in three ranks of five. The hero takes the middle of its rank and the places beside
// it stay empty: heroPos 1 puts it on 8 and leaves 7 and 9 free. For heroPos 0 an own hero stands
// on 3 but an enemy on 13, as their front ranks lie at opposite ends.
TEST_F(BattleFieldTest, soldiersStandAroundTheirHero)
{
    field({{.hero = "H7", .heroPos = 1, .soldiers = 12}, {.hero = "H7", .heroPos = 0, .soldiers = 4}, {.soldiers = 15}},
          {{.hero = "H7", .heroPos = 0, .soldiers = 12}});
    EXPECT_THAT(slots(team(0)), ElementsAre(1, 2, 3, 4, 5, 6, 10, 11, 12, 13, 14, 15, 8));
    EXPECT_THAT(slots(team(1)), ElementsAre(1, 5, 6, 7, 3));
    EXPECT_EQ(slots(team(2)).size(), 15u);
    EXPECT_THAT(slots(team(3)), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 15, 13));
}

// Place 7 is the second of its rank, so 12, the second of the enemy's front rank, is struck first,
// then 13, 11, 14 and 15. The same pattern then runs through 6 to 10 and at last through 1 to 5.
TEST_F(BattleFieldTest, aBlowGoesForThePlaceOppositeAndThenForItsNeighbours)
{
    BattleField& f = field({{.soldiers = 15}}, {{.soldiers = 15}});
    BattleTeam &attacker = team(0), &target = team(1);
    // The seventh soldier stands on place 7. Whoever it would strike next falls.
    std::vector<int> struck;
    while (!target.alive.empty()) {
        const std::size_t before = f.actions.size();
        f.strike(attacker, 6, target, 12);
        ASSERT_GT(f.actions.size(), before);
        struct LastVictim : BattleObserver {
            void attack(const BattleTeam&, int, const BattleTeam& of, int victim, double) override
            {
                slot = of.slot[victim];
            }
            int slot = 0;
        } last;
        f.observer = &last;
        f.strike(attacker, 6, target, 12);
        // The observer is gone at the end of this turn of the loop, so the field must not keep its
        // address.
        f.observer = nullptr;
        struck.push_back(last.slot);
        // With humanDead() soldiers from behind would close the gap and change the places from
        // which the order is read.
        target.removeHuman(target.humanAt[last.slot]);
    }
    EXPECT_THAT(struck, ElementsAre(12, 13, 11, 14, 15, 7, 8, 6, 9, 10, 2, 3, 1, 4, 5));
}

// The fall on place 1 sets off a chain: the soldier from 7 goes to 1 and the one from 13 goes to
// 7. Both stay in covering while they walk, but slot names their new places at once.
TEST_F(BattleFieldTest, aGapIsClosedFromBehind)
{
    BattleField& f = field({{.hero = "H7", .heroPos = 0, .soldiers = 12}}, {{.hero = "H7"}});
    BattleTeam& own = team(0);
    f.humanDead(own, own.humanAt[1]);
    EXPECT_EQ(own.covering.count(), 2);
    EXPECT_EQ(own.slot[own.humanAt[1]], 1) << "from place 7, half a second away";
    EXPECT_EQ(own.slot[own.humanAt[7]], 7) << "from place 13";
    // humanAt isn't cleared for a place that was left. Whether somebody really holds place p shows
    // only when the slot of humanAt[p] is p again.
    EXPECT_EQ(own.humanAt[13], own.humanAt[7]) << "a place names the one who left it";
    for (int step = 0; step < 40; ++step)
        f.updateTimers();
    EXPECT_TRUE(own.covering.empty());

    // Deaths go on until four soldiers are left. Those already walking are remembered, so that the
    // next death is judged only by who sets out newly.
    while (own.alive.soldiers().count() >= 5)
        f.humanDead(own, own.alive.first());
    const HumanSet still = own.covering;
    f.humanDead(own, own.alive.first());
    EXPECT_EQ(own.covering.without(still).count(), 0) << "four soldiers stay where they are";
}

// A small value is a share of maxHp and a larger one counts points: from 100 with a maximum of
// 800, 0.5 adds 400, 12 adds 12 and -0.1 takes 80. 10 is still a share, so its 8000 are cut off at
// 800.
TEST_F(BattleFieldTest, healthChangesByPointsOrShares)
{
    BattleField& f = field({{.hero = "H7"}}, {{.hero = "H7"}});
    BattleTeam& own = team(0);
    double& hp = own.hp[HumanSet::hero];
    own.hero.maxHp = 800;
    for (const auto& [value, expected] : {std::pair(0.5, 500.0), {12, 112}, {10, 800}, {-0.1, 20}}) {
        hp = 100;
        f.updateHp(own, value, false);
        EXPECT_EQ(hp, expected) << value;
    }
    hp = 1200; // more than the maximum, as bonuses give
    f.updateHp(own, 0.5, false);
    EXPECT_EQ(hp, 1200) << "healing never lowers";
    f.updateHp(own, -2, false);
    EXPECT_TRUE(own.removeTag);
}

// The shield of 300 swallows the first 200 whole and has 100 left, so the second blow costs 100.
TEST_F(BattleFieldTest, immunityAndShieldTakeABlowWhenItIsStruck)
{
    BattleField& f = field({{.hero = "H7"}}, {{.hero = "H7"}});
    BattleTeam& own = team(0);
    const double& hp = own.hp[HumanSet::hero];
    own.absorbHurt = 300;
    f.teamHurt(own, 200, TargetUnits::team, HitKind::plain);
    EXPECT_EQ(hp, 1000);
    f.teamHurt(own, 200, TargetUnits::team, HitKind::plain);
    EXPECT_EQ(hp, 900);
    own.nonMh = 1;
    f.teamHurt(own, 200, TargetUnits::team, HitKind::plain);
    EXPECT_EQ(hp, 900);
    // nonMh is still 1 here and yet the blow lands, so the end of the wait doesn't ask for it.
    // Half a second ends in the sixteenth step.
    f.humanHurt(own, HumanSet::hero, 200, 0.5, nullptr, HitKind::plain, true);
    EXPECT_EQ(hp, 900) << "a blow lands later";
    for (int step = 0; step < 16; ++step)
        f.updateTimers();
    EXPECT_EQ(hp, 700);
}

TEST_F(BattleFieldTest, buffsHoldStackAndEnd)
{
    BattleField& f = field({{.hero = "H7", .soldiers = 5}}, {{.hero = "H7"}});
    BattleTeam& own = team(0);
    auto pass = [&](double seconds) {
        for (int step = 0; step < seconds / stepTime; ++step)
            f.updateTimers();
    };
    BuffRow weak{
        .buffId = "weak", .dTime = 6, .positive = false, .stackLimit = 3, .move = true, .attack = true, .skill = true};
    weak.effect.defP = -0.1;
    // The first is for the hero alone, the next two are for the whole team, and that makes three
    // of three. So the hero bears -0.1 three times and the soldiers bear it twice.
    for (int i = 0; i < 4; ++i)
        f.addBuff(own, weak, i == 0);
    EXPECT_DOUBLE_EQ(own.hero.bonuses.defP, -0.3) << "the fourth is refused";
    EXPECT_DOUBLE_EQ(own.soldier.bonuses.defP, -0.2) << "one was for the hero alone";

    // move is left out and so false, which is what forbids walking. The two holds end at 4 and 6
    // seconds: after 5 the second is still there, after 7 both are gone, and weak with them.
    const BuffRow hold{.buffId = "hold", .dTime = 4, .positive = false, .stackLimit = 2, .attack = true, .skill = true};
    f.addBuff(own, hold, false);
    pass(2);
    f.addBuff(own, hold, false);
    pass(3);
    EXPECT_FALSE(own.checkMove()) << "the second still holds";
    pass(2);
    EXPECT_TRUE(own.checkMove());
    EXPECT_NEAR(own.hero.bonuses.defP, 0, 1e-12);

    BuffRow heal{
        .buffId = "heal", .dTime = 6, .interval = 2, .stackLimit = 1, .move = true, .attack = true, .skill = true};
    // A share of 1000 points: 50 when the buff is added and 50 more at 2 and at 4 seconds. The end
    // at 6 gives nothing.
    heal.effect.hp = 0.05;
    own.hp[0] = 100;
    f.addBuff(own, heal, false);
    EXPECT_DOUBLE_EQ(own.hp[0], 150);
    pass(20);
    EXPECT_DOUBLE_EQ(own.hp[0], 250) << "at 0, 2 and 4 seconds";

    // A larger ppLv means a weaker state here: 10 is refused and 5 takes hold. noAction goes up
    // with the state and down when the shield ends it.
    BuffRow state{.buffId = "ice",
                  .type = BuffType::state,
                  .state = BuffState::ice,
                  .dTime = 6,
                  .positive = false,
                  .stackLimit = 1,
                  .ppLv = 10};
    f.addBuff(own, state, false);
    EXPECT_EQ(own.noAction, 0) << "too weak a state";
    state.ppLv = 5;
    f.addBuff(own, state, false);
    EXPECT_EQ(own.noAction, 1);
    const BuffRow shield{
        .buffId = "shield", .dTime = 6, .stackLimit = 1, .move = true, .attack = true, .skill = true, .inbuff = true};
    f.addBuff(own, shield, false);
    EXPECT_EQ(own.noAction, 0) << "a shield ends what harms";
    f.addBuff(own, state, false);
    EXPECT_EQ(own.noAction, 0) << "and keeps it away";
}

// The caster faces smaller x. Two enemies stand in its row, 5 and 12 cells ahead, and H12 stands 7
// lines aside, so near means H7 and far means H1. Strong and weak2 go by health.
TEST_F(BattleFieldTest, skillsChooseTheirTeams)
{
    BattleField& f =
        field({{.hero = "H7", .point = {60, 8}}},
              {{.hero = "H7", .point = {55, 8}}, {.hero = "H1", .point = {48, 8}}, {.hero = "H12", .point = {60, 15}}});
    BattleTeam& caster = team(0);
    team(1).hp[HumanSet::hero] = 500;
    team(2).hp[HumanSet::hero] = 200;
    team(3).hp[HumanSet::hero] = 900;
    // The order of the cases matters: choosing by health sorts the army that is passed in and
    // leaves it so. That is why the same choice of all gives H7, H1, H12 first and H1, H7, H12 at
    // the end.
    const std::pair<TargetTeams, std::vector<const char*>> cases[] = {
        {TargetTeams::all, {"H7", "H1", "H12"}},
        {TargetTeams::near, {"H7"}},
        {TargetTeams::far, {"H1"}},
        {TargetTeams::front, {"H7", "H1"}},
        {TargetTeams::string, {"H7", "H1"}},
        {TargetTeams::strong, {"H12"}},
        {TargetTeams::weak2, {"H1", "H7"}},
        {TargetTeams::all, {"H1", "H7", "H12"}},
    };
    for (const auto& [choice, ids] : cases) {
        std::vector<const char*> chosen;
        const SkillTargets targets = selectTeams(caster, choice, f.enemyArmy, f.random);
        for (const BattleTeam* each : targets.teams)
            chosen.push_back(each->heroId.c_str());
        EXPECT_THAT(chosen, testing::ElementsAreArray(std::vector<std::string>(ids.begin(), ids.end())));
    }
    const SkillTargets random = selectTeams(caster, TargetTeams::random3, f.selfArmy, f.random);
    EXPECT_EQ(random.teams.size(), 1u);
}

// The wind-up takes 16 steps and the flight 4. The step that ends the first already counts for the
// second, which makes 19 and not 20.
TEST_F(BattleFieldTest, aSkillFliesFromTheStepInWhichItIsLetGo)
{
    BattleField& f = field({{.hero = "H7", .point = {40, 8}}}, {{.hero = "H7", .point = {38, 8}}});
    f.teamUseSkill(team(0));
    int steps = 0;
    for (; team(1).getHp() == 1000 && steps < 100; ++steps)
        f.updateTimers();
    EXPECT_EQ(steps, 16 + 4 - 1) << "half a second of wind-up, then an eighth";
}

// Both heroes begin with 500 points of anger. The own one gets 700 and stops at the limit of 1000.
// The enemy reaches 1000 by 499 and 1, and its skill goes off inside addAnger().
TEST_F(BattleFieldTest, theUltimateSkillSpendsItsAngerTwice)
{
    BattleField& f = field({{.hero = "H1"}}, {{.hero = "H1"}});
    BattleTeam &own = team(0), &enemy = team(1);
    f.addAnger(own, 700, true);
    EXPECT_EQ(own.anger, 1000) << "the player's hero waits for his hand";
    f.addAnger(enemy, 499, true);
    EXPECT_EQ(enemy.anger, 999);
    f.addAnger(enemy, 1, true);
    EXPECT_EQ(enemy.anger, 0) << "the other one doesn't wait";
    f.addAnger(enemy, 100, true);
    f.updateTimers();
    EXPECT_EQ(enemy.anger, 0) << "a skill without a pose ends now and once more at the next step";
    f.addAnger(enemy, 100, true);
    f.updateTimers();
    EXPECT_EQ(enemy.anger, 100);
}

// Own teams walk towards smaller x, so an enemy at 20 is ahead of 40 and one at 60 is behind. Each
// case gets a new field and one decision, without a step of time.
TEST_F(BattleFieldTest, teamsFindTheirEnemies)
{
    const struct {
        const char* what;
        std::vector<TeamAt> own, enemies;
        Cell after; // where the first own team stands after one decision
        TeamState state;
    } cases[] = {
        {"walks ahead to the enemy in its row",
         {{.hero = "H7", .point = {40, 8}}},
         {{.hero = "H7", .point = {20, 8}}},
         {39, 8},
         TeamState::run},
        {"turns round to one behind it",
         {{.hero = "H7", .point = {40, 8}}},
         {{.hero = "H7", .point = {60, 8}}},
         {41, 8},
         TeamState::run},
        {"strikes one in reach",
         {{.hero = "H7", .point = {40, 8}}},
         {{.hero = "H7", .point = {38, 8}}},
         {40, 8},
         TeamState::attack},
        {"sets out for the next row",
         {{.hero = "H7", .point = {26, 8}}},
         {{.hero = "H7", .point = {20, 15}}},
         {26, 8},
         TeamState::stand},
        {"heads for a place beside one two rows away",
         {{.hero = "H7", .point = {40, 8}}},
         {{.hero = "H7", .point = {20, 22}}},
         {40, 8},
         TeamState::stand},
    };
    for (const auto& [what, own, enemies, after, state] : cases) {
        BattleField& f = field(own, enemies);
        team(0).moveLeftTime = 0;
        const int row = own[0].point.y / 7 - 1;
        const TeamList& members = f.rows[static_cast<std::size_t>(row)];
        const auto place = std::find(members.begin(), members.end(), &team(0)) - members.begin();
        f.decide(team(0), row, static_cast<std::size_t>(place));
        EXPECT_EQ(team(0).point, after) << what;
        EXPECT_EQ(team(0).state, state) << what;
    }
}

// So that a display which follows it neither stops between two cells nor falls behind.
TEST_F(BattleFieldTest, theWalkToACellLastsUntilTheNextOneBegins)
{
    for (const char* soldier : {"S3", "S4"}) { // the fastest and the slowest
        BattleField& f = field({{.soldiers = 5, .soldier = soldier}}, {{.soldiers = 5}});
        struct Walks : BattleObserver {
            void setPosition(const BattleTeam& team, double time) override
            {
                if (!team.enemy)
                    seconds.push_back(time);
            }
            std::vector<double> seconds;
        } walks;
        f.observer = &walks;
        while (walks.seconds.empty())
            f.mainLoop();
        const int begun = f.frameIndex;
        while (walks.seconds.size() == 1)
            f.mainLoop();
        EXPECT_NEAR(walks.seconds[0], (f.frameIndex - begun) * stepTime, 1e-9) << soldier;
        f.observer = nullptr;
    }
}

// findEnemy() returns the column to go to. The enemy at 50 is behind the own team, which goes to
// 36 with company, 14 cells short, and to 44 alone, 6 short. A team of the other camp goes to 28
// even with company, 6 cells from its target at 22.
TEST_F(BattleFieldTest, aTeamWithCompanyPicksItsPlaceByTheSideItFaces)
{
    BattleField& f = field({{.hero = "H7", .point = {10, 8}}, {.hero = "H7", .point = {30, 15}}},
                           {{.hero = "H7", .point = {50, 15}}});
    EXPECT_EQ(f.findEnemy(team(0), f.rows[1], true), 36) << "behind it, and out of reach first";
    EXPECT_EQ(f.findEnemy(team(0), f.rows[1], false), 44) << "alone it goes where it can strike";

    // This frees the field behind f, which must not be used from here on.
    BattleField& g = field({{.hero = "H7", .point = {22, 15}}},
                           {{.hero = "H7", .point = {62, 8}}, {.hero = "H7", .point = {42, 15}}});
    EXPECT_EQ(g.findEnemy(team(1), g.rows[1], true), 28) << "facing the other way, it strikes first";
}

// This checkMove() asks the field for room one column down or up, while the one of BattleTeam asks
// the buffs. Fifteen soldiers need room around their point, so an enemy six columns away already
// stops the third team.
TEST_F(BattleFieldTest, teamsStayOnTheFieldAndApart)
{
    BattleField& f = field(
        {{.point = {69, 8}, .soldiers = 15}, {.point = {3, 15}, .soldiers = 15}, {.point = {40, 22}, .soldiers = 15}},
        {{.point = {34, 22}, .soldiers = 15}});
    EXPECT_FALSE(f.checkMove(team(0), 1));
    EXPECT_TRUE(f.checkMove(team(0), -1));
    EXPECT_FALSE(f.checkMove(team(1), -1));
    EXPECT_TRUE(f.checkMove(team(1), 1));
    EXPECT_FALSE(f.checkMove(team(2), -1));
    EXPECT_TRUE(f.checkMove(team(2), 1));
}

// The first call leaves the team standing, as its opponent has the greater totalFighting. Once
// that one has begun, the same call succeeds. The three calls leave two pairs.
TEST_F(BattleFieldTest, theWeakerSideWaitsForTheFirstBlow)
{
    BattleField& f = field({{.hero = "H7", .point = {40, 8}}}, {{.hero = "H7", .point = {37, 8}}});
    team(1).totalFighting = 100;
    f.startAttack(team(0), team(1));
    EXPECT_EQ(team(0).state, TeamState::stand);
    f.startAttack(team(1), team(0));
    EXPECT_EQ(team(1).state, TeamState::attack);
    f.startAttack(team(0), team(1));
    EXPECT_EQ(team(0).state, TeamState::attack);
    EXPECT_EQ(f.attackPairs.size(), 2u);
}

// A wall loses exactly the soldier's atkP, without defence, spread or chance, and loses it inside
// strike() with no wait.
TEST_F(BattleFieldTest, aWallTakesTheBareAttack)
{
    BattleField& f = field({{.hero = "H7", .point = {60, 22}}}, {{.point = {30, 8}, .soldiers = 5}});
    LordTarget place{.cell = Cell{36, 8}};
    ASSERT_TRUE(f.releaseLord(f.findLordSkill("SK8", 1), place));
    BattleTeam& wall = f.teams.back();
    const double before = wall.wallHp, attack = team(1).soldier.stats.atkP;
    f.strike(team(1), 0, wall, 1);
    EXPECT_EQ(wall.wallHp, before - attack);
    EXPECT_EQ(f.statistics.camps[1][1].output, attack);
    EXPECT_FALSE(f.statistics.camps[1][1].soldier) << "which counts blows on figures";
    while (!wall.removeTag)
        f.strike(team(1), 0, wall, 1);
    EXPECT_LE(wall.wallHp, 0);
}

TEST_F(BattleFieldTest, lordSkillsLandWhereTheyAreAimed)
{
    BattleField& f = field({{.hero = "H7", .point = {60, 22}}}, {{.hero = "H7", .point = {30, 8}}});
    // releaseLord() writes the line on which it settles back into the target. Rows lie on 8 and
    // 15, so 11 goes to 8 and 12 to 15, the nearer one.
    for (const auto& [y, line] : {std::pair(11, 8), {12, 15}}) {
        LordTarget wall{.cell = Cell{50, y}};
        ASSERT_TRUE(f.releaseLord(f.findLordSkill("SK8", 1), wall));
        EXPECT_EQ(wall.cell->y, line);
        EXPECT_FALSE(f.releaseLord(f.findLordSkill("SK8", 1), wall)) << "the place is taken";
    }
    EXPECT_EQ(f.rows[0].size(), 2u);
    EXPECT_EQ(f.selfArmy.size(), 1u) << "a wall is in no army";

    LordSkill lasting = f.findLordSkill("SK11", 1);
    lasting.row->effectEnemy->time = 2.5;
    struct Count : BattleObserver {
        void dropBlood(const BattleTeam&, int, double, HitKind) override { ++blows; }
        int blows = 0;
    } count;
    f.observer = &count;
    LordTarget area{.cell = Cell{30, 8}};
    ASSERT_TRUE(f.releaseLord(lasting, area));
    EXPECT_EQ(count.blows, 1);
    for (int step = 0; step < 200; ++step)
        f.updateTimers();
    EXPECT_EQ(count.blows, 3);
    f.observer = nullptr;

    LordTarget monster{.cell = Cell{50, 20}};
    ASSERT_TRUE(f.releaseLord(f.findLordSkill("SK14", 1), monster));
    EXPECT_EQ(f.selfArmy.size(), 2u);
    for (int step = 0; step < 15.1 / stepTime; ++step)
        f.updateTimers();
    EXPECT_TRUE(f.teams.back().removeTag) << "a monster stays for 15 seconds";
}

// Turns, deaths and soldiers on their way move many figures at once.
TEST(BattleField, nobodyGetsLostInAWholeBattle)
{
    for (const char* name : {"arena", "soldiers", "raid"}) {
        BattleField field(frozenTables(),
                          readStartData(Value::parse(readFile(frozenData / "battles" / fmt::format("{}.json", name)))),
                          {});
        while (!field.over) {
            field.mainLoop();
            // The grid is reckoned afresh from the teams and compared with the one that the field
            // keeps up by single changes. A cell that was not freed, or freed too early, shows in
            // the very step in which it happens.
            CellGrid cells;
            for (const BattleTeam& team : field.teams) {
                if (team.invalid)
                    continue;
                for (int human : team.alive)
                    ASSERT_EQ(team.humanAt[team.slot[human]], human) << "no blow would find him";
                cells.mark(team.placed.point, team.placed.shape, 1);
                cells.mark(team.reserved.point, team.reserved.shape, 1);
            }
            for (int x = 1; x <= columns; ++x)
                for (int y = 1; y <= lines; ++y)
                    ASSERT_EQ(field.cells.taken(x, y), cells.taken(x, y)) << x << ", " << y;
        }
    }
}

}
