/*
 * Plays whole battles on the real battle screen and compares what it reports with what the
 * simulation computes unseen. A test builds start data with mock(), passes it to enter(), drives
 * the scene with taps, drags and waits, and reads the live simulation through battle(). enter()
 * has to come before anything that uses view, because that is where the pointer is found. finish()
 * then lets time pass until the battle has filled outcome, and returns its statistics in a form
 * that can be compared.
 */
#include "battle/model/battle_set_mgr.h"
#include "battle/rules/mock_battle.h"
#include "battle/view/battle_map.h"
#include "battle/view/buff_icons.h"
#include "battle/view/main_view.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"
#include "sim/skill_script.h"
#include "tour/visit.h"
#include "ui/notices/toast.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <malloc.h>

#include <numeric>
#include <random>

namespace vq
{

class BattleOnScreen : public testing::Test
{
protected:
    // Tests address these heroes both by id and by place, such as H14 as entry 3 of camp 1, so a
    // change of order here breaks them.
    Value mock(int seed = 10)
    {
        return mockBattle(visit.device().tables, {{"H7", "H5", "H1", "H14"}, 30, {"SK1", "SK2", "SK8"}},
                          {{"H12", "H28", "H3", "H23"}, 28}, seed);
    }

    void enter(BattleArgs args)
    {
        // Without this, finish() would take the result of the previous battle in the same test for
        // that of the new one.
        outcome.reset();
        // Replaces whatever callback the test has put into args, so a test learns of the end
        // through outcome alone.
        args.ended = [this](const BattleOutcome& its) { outcome = its; };
        visit.game().scenes.enterNextScene(battleScene, std::move(args));
        visit.waitFor("the battle", [&] { return scene() == battleScene; });
        view = &visit.part<BattleMainView>(BattleMainView::id);
    }

    std::string scene() { return visit.game().scenes.getScene()->getSceneId(); }
    // Searches depth first. Called without a node, it fails the cast on null and begins with the
    // children of the stage's root.
    bool isTold(const Node* within = nullptr)
    {
        return dynamic_cast<const Toast*>(within) ||
               std::ranges::any_of((within ? within : &visit.game().stage.root())->children(),
                                   [this](const auto& child) { return isTold(child.get()); });
    }
    // Goes through view on each call, and so follows the battle that was entered last.
    sim::Battle& battle() { return view->run().battle(); }
    int step() { return battle().state().frameIndex; }
    // The result holds for the moment only: the camera moves the field, so the same team has
    // another place on the screen later.
    Vec2 onScreen(const sim::BattleTeam* team) { return view->field().worldOf(view->field().viewOf(*team)->middle()); }
    Vec2 buttonAt(const char* lordSkill) { return visit.part(lordSkill).worldPos(); }

    // What a server compares: all but the wall clock and the frame rate.
    Value finish()
    {
        // Gives up after 300 seconds. A battle that hasn't ended by then makes outcome.value()
        // throw, which fails the test instead of hanging it.
        for (int seconds = 0; !outcome && seconds < 300; ++seconds)
            visit.wait(1);
        // This is a copy, so outcome keeps the time and the frame rate as they were reported.
        sim::BattleStatistics statistics = outcome.value().statistics;
        statistics.time = 0;
        statistics.fps.reset();
        return sim::writeStatistics(statistics);
    }

    void TearDown() override
    {
        // The workers come to their end first, so that the lists of what was missing are read when
        // no work is still under way.
        visit.device().workers.finish();
        EXPECT_THAT(visit.device().pictures->missing(), testing::IsEmpty());
        EXPECT_THAT(visit.device().music.missing(), testing::IsEmpty());
    }

    Visit visit{"lord60"};
    // Not owned. It is null until enter() points it at the view of the scene, and is set anew for
    // each battle entered.
    BattleMainView* view = nullptr;
    // Empty from enter() until the battle reports its end. It stays empty when the player quits.
    std::optional<BattleOutcome> outcome;
};

// A restless player: he taps heroes, aims, pauses, and changes speed and the automatic fight at any moment.
TEST_F(BattleOnScreen, whatWasShownItsReplayAndTheUnseenFightAgree)
{
    for (int seed = 1; seed <= 3; ++seed) {
        // The same seed feeds the battle and the player's hand, so a failure can be repeated from
        // the seed that is printed with it.
        std::mt19937 random(static_cast<unsigned>(seed));
        const auto anyOf = [&](const auto& all) { return all[random() % all.size()]; };
        Value start = mock(seed);
        enter({.start = start});
        // An army can be empty before the battle counts as over, and anyOf would then compute a
        // remainder by zero.
        while (!battle().state().over && !battle().army(1).empty() && !battle().army(2).empty()) {
            const double moment = static_cast<double>(1 + random() % 20) / 30;
            // Of twelve equally likely values, 0 to 6 tap a hero, 7 and 8 aim a lord's skill, 9
            // pauses and continues, 10 changes the speed and 11 the automatic fight.
            if (const auto what = random() % 12; what < 7) {
                visit.tap("battle_hero_skill_btn_" + anyOf(battle().army(1))->heroId, moment);
            } else if (what < 9) {
                visit.drag(buttonAt(anyOf(std::array{"SK1", "SK2", "SK8"})), onScreen(anyOf(battle().army(2))), moment);
            } else if (what == 9) {
                visit.tap("pause", moment);
                visit.tap("continue", 0.1);
            } else {
                visit.tap(what == 10 ? "speed" : "btn_auto_battle", moment);
            }
        }
        const Value shown = finish();
        const auto& uses = outcome->statistics.replay;
        // Makes sure that the random play has used enough skills of both kinds. With an almost
        // empty replay the comparisons below would prove little.
        EXPECT_GE(std::ranges::count(uses, "", &sim::BattleReplayEvent::lordId), 4) << "heroes' skills";
        EXPECT_GE(std::ranges::count(uses, "", &sim::BattleReplayEvent::teamId), 2) << "the lord's";

        // Hands the player's recorded actions to the two other runs: the unseen one, which gets
        // nothing but the tables and this value, and the replay on the screen.
        start["replay"] = shown["replay"];
        EXPECT_EQ(sim::verification(*visit.get<BattleSetMgr>().tables(), start), sim::writeExact(shown)) << seed;
        enter({.start = start, .isReplay = true});
        visit.wait(10);
        // In a replay these taps must have no effect. If one of them reached the fight, the result
        // below would differ from the one shown first.
        visit.tap("btn_auto_battle");
        visit.tap("battle_hero_skill_btn_H7");
        EXPECT_EQ(sim::writeExact(finish()), sim::writeExact(shown)) << seed;
    }
}

TEST_F(BattleOnScreen, aSkippedBattleAndAMirroredOneAreTheSameBattle)
{
    Value start = mock();
    // The type is set here as well as in the arguments of enter(), because the unseen fight knows
    // no more than what start says.
    start["pk_type"] = BattleType::pvpArena;
    const std::string unseen = sim::verification(*visit.get<BattleSetMgr>().tables(), start);
    enter({.start = start, .type = BattleType::pvpArena});
    // Both places are noted at the very beginning, before the armies move, to be compared with the
    // beginning of the mirrored battle.
    const Vec2 attacker = onScreen(battle().army(1)[0]), defender = onScreen(battle().army(2)[0]);
    EXPECT_EQ(visit.find("lord_con"), nullptr);
    visit.wait(12);
    visit.tap("skip");
    // Skipping may shorten what is shown but not change the outcome, down to the exact statistics.
    EXPECT_EQ(sim::writeExact(finish()), unseen);
    EXPECT_TRUE(outcome->skipped);
    // After a skip the field has to match the end of the fight, with one view for each team that
    // the winner has left.
    EXPECT_EQ(view->field().teams().size(), battle().army(outcome->statistics.winner).size());

    // With the player's own uid on camp 2, the screen is turned round: camp 2 stands where camp 1
    // stood, has the skill buttons, and is reported as ownCamp.
    start["lord"]["2"]["uid"] = visit.get<UserLordMgr>().lord.uid;
    enter({.start = start, .type = BattleType::pvpArena, .isReplay = true});
    EXPECT_LT(distance(onScreen(battle().army(2)[0]), attacker), 1);
    EXPECT_LT(distance(onScreen(battle().army(1)[0]), defender), 1);
    EXPECT_NE(visit.find("battle_hero_skill_btn_H12"), nullptr);
    EXPECT_EQ(sim::writeExact(finish()), unseen);
    EXPECT_EQ(outcome->ownCamp, 2);
}

TEST_F(BattleOnScreen, whenTheTimeIsUpThePlayerIsToldWhoHasWon)
{
    Value start = mock();
    // With a billion points of health on both sides no army falls, and the battle has to end by
    // its time limit.
    for (const char* camp : {"1", "2"})
        for (Value& team : start["campList"][camp])
            team["property"].update({{"hp", 1e9}, {"hp_max", 1e9}});
    enter({.start = start, .type = BattleType::pvpArena});
    visit.tap("skip", 0.2);
    EXPECT_NE(visit.findText("battle_time_up"), nullptr);
    EXPECT_EQ(finish()["winner"], 1);
    EXPECT_TRUE(outcome->timeUp);
}

TEST_F(BattleOnScreen, pausesNestAndASkillLandsOnTheStepOfItsTap)
{
    Value start = mock();
    // Gives H14 the anger for his skill from the start. H7 gets none, so the tap on him a second
    // later brings up a notice instead.
    start["campList"]["1"][3]["property"]["anger"] = 1000;
    enter({.start = start});
    visit.wait(1);
    visit.tap("battle_hero_skill_btn_H7", 0.1);
    EXPECT_TRUE(isTold());

    const int tappedAt = step();
    // The step still equals tappedAt further down, although 0.2 seconds pass here before the
    // pause: the skill itself holds the fight. The second tap must not add a use.
    visit.tap("battle_hero_skill_btn_H14", 0.1);
    visit.tap("battle_hero_skill_btn_H14", 0.1);
    // Two pauses now overlap, one from the event and one from the button. "continue" ends just the
    // button's, so the step stands still until the event's is taken back as well.
    visit.game().events.dispatchEvent({BATTLE_PAUSE_EVENT, {{"pause", true}}});
    visit.tap("pause", 2);
    visit.tap("continue", 2);
    EXPECT_EQ(step(), tappedAt);
    visit.game().events.dispatchEvent({BATTLE_PAUSE_EVENT, {{"pause", false}}});
    visit.wait(1);
    EXPECT_GT(step(), tappedAt);
    // ElementsAre with a single matcher asks for exactly one use, recorded at the step at which
    // the player tapped.
    EXPECT_THAT(battle().state().statistics.replay,
                testing::ElementsAre(testing::Field(&sim::BattleReplayEvent::frameIndex, tappedAt)));
}

TEST_F(BattleOnScreen, aSecondTapDoesntTurnTheAutomaticFightBack)
{
    enter({.start = mock()});
    // A reference to the live flag, so it shows the effect of later taps without being fetched
    // again.
    const bool& on = visit.get<BattleSetMgr>().autoFight;
    const Vec2 button = visit.part("btn_auto_battle").worldBounds().centre();
    for (const char* pace : {"usual", "double"}) {
        // The second tap of a close pair must be dropped, or the flag would be back where it was.
        // The 0.7 seconds after it let the next pair begin afresh.
        for (const double apart : {0.1, 0.2, 0.35}) {
            const bool before = on;
            visit.tapAt(button, apart), visit.tapAt(button, 0.7);
            EXPECT_NE(on, before) << apart << " seconds apart, at the " << pace << " pace";
        }
        visit.tap("speed");
    }
    const bool before = on;
    // Taps 0.6 seconds apart both count, while those 0.35 apart didn't, so the limit lies
    // somewhere between the two.
    visit.tapAt(button, 0.6), visit.tapAt(button);
    EXPECT_EQ(on, before) << "he has thought better of it";
}

TEST_F(BattleOnScreen, theBackKeyLetsTheBattleWait)
{
    enter({.start = mock()});
    visit.wait(1);
    visit.back();
    const int askedAt = step();
    visit.wait(2);
    // A second press must not resume the fight. The step stays at askedAt until "continue" is
    // tapped.
    visit.back();
    visit.wait(2);
    EXPECT_EQ(step(), askedAt);
    visit.tap("continue");
    EXPECT_GT(step(), askedAt);
}

TEST_F(BattleOnScreen, theCameraShowsBothArmiesAndThenTheFightAndLetsThePlayerLookAround)
{
    // A team counts as seen when its middle lies within the view's rectangle, even if parts of it
    // stick out.
    const auto inSight = [&](int camp) {
        return std::ranges::count_if(battle().army(camp), [&](const sim::BattleTeam* team) {
            return Rect{0, 0, view->size().width, view->size().height}.contains(onScreen(team));
        });
    };
    enter({.start = mock()});
    // The opening may leave out one of the four teams on a side, but twelve seconds later the
    // player's whole army has to be in sight.
    EXPECT_GE(inSight(1), 3);
    EXPECT_GE(inSight(2), 3);
    const float fromAfar = view->field().toWorld().a;
    visit.wait(12);
    EXPECT_EQ(inSight(1), 4);
    EXPECT_GT(view->field().toWorld().a, fromAfar * 1.1f);

    visit.drag({300, 300}, {500, 300});
    // The field's origin on the screen stands for the camera's position: it shifts whenever the
    // camera does.
    const Vec2 corner = view->field().worldOf({});
    visit.wait(3);
    EXPECT_LT(distance(view->field().worldOf({}), corner), 12) << "but for a shake";
    // By now eleven seconds have passed since the drag, and the camera must have left the player's
    // view and gone back to the fight.
    visit.wait(8);
    EXPECT_GT(distance(view->field().worldOf({}), corner), 40);
}

TEST_F(BattleOnScreen, aLordSkillIsAimedGivenUpAndCoolsDown)
{
    enter({.start = mock()});
    visit.wait(8);
    // Refers to the live list, which grows as skills are used.
    const auto& uses = battle().state().statistics.replay;
    const sim::BattleTeam* enemy = battle().army(2)[1];
    visit.tap("SK2");
    visit.drag(buttonAt("SK2"), onScreen(battle().army(1)[3]));
    Stage& stage = visit.game().stage;
    // The touch is made by hand, not with drag(), so that the finger can rest on the enemy while
    // the test sees that the fight stands still during the aiming.
    stage.touchBegan(0, buttonAt("SK2"));
    stage.touchMoved(0, onScreen(enemy));
    const int aimedAt = step();
    visit.wait(1);
    EXPECT_EQ(step(), aimedAt);
    stage.touchMoved(0, {60, 60});
    stage.touchEnded(0, {60, 60});
    EXPECT_THAT(uses, testing::IsEmpty()) << "a tap, a friend, and back in the corner";

    // The second drag comes while the skill cools down, so the list must hold one use, not two.
    visit.drag(buttonAt("SK2"), onScreen(enemy));
    visit.drag(buttonAt("SK2"), onScreen(enemy));
    ASSERT_EQ(uses.size(), 1u);
    EXPECT_EQ(uses[0].target.teamId, enemy->teamId);
}

TEST_F(BattleOnScreen, theGuideIsToldInTurnAndTheBattleWaitsForIt)
{
    // A battle waits as long as the Hold it gave out is kept, so this deque is what stops the
    // fight.
    std::deque<Hold> listening;
    Owner guide;
    for (const char* name : {PlotEvent::EnterBattle, PlotEvent::BattleMeet})
        visit.game().events.addTaskListener(guide, name,
                                            [&](const TaskEvent& told) { listening.push_back(told.wait()); });
    enter({.start = mock()});
    visit.wait(2);
    EXPECT_EQ(step(), 0);
    // Releases the hold but leaves its moved-from entry in the deque, which therefore counts the
    // calls: one for entering and one for the first meeting.
    Hold(std::move(listening[0])).release();
    visit.wait(20);
    ASSERT_EQ(listening.size(), 2u) << "one meeting at a time";
    const int metAt = step();
    EXPECT_LT(metAt, 300);
    // The listeners go first. Otherwise the fight, once set free by clear(), could meet again and
    // be held by a new entry.
    guide.end();
    listening.clear();
    visit.wait(1);
    EXPECT_GT(step(), metAt);
}

TEST_F(BattleOnScreen, theGuideWaitsLooksPointsAndHidesTheControls)
{
    enter({.start = mock()});
    std::optional<Hold> turn;
    // Copying the Hold into turn keeps the fight stopped after the callback has returned.
    view->waitTime(1, [&](Hold its) { turn = its; });
    visit.wait(3);
    ASSERT_TRUE(turn);
    const int stoppedAt = step();
    EXPECT_NEAR(stoppedAt, 1 / sim::stepTime, 4);

    const sim::BattleTeam* enemy = battle().army(2)[0];
    const Vec2 before = onScreen(enemy);
    bool arrived = false;
    // The function in this Hold runs when the camera has arrived, after the one second asked for,
    // and not at the call.
    view->battleLookAt(before, 1, Hold([&] { arrived = true; }));
    EXPECT_FALSE(arrived);
    visit.wait(1.5);
    EXPECT_TRUE(arrived);
    const Vec2 middle{view->size().width / 2, view->size().height / 2};
    EXPECT_LT(distance(onScreen(enemy), middle), distance(before, middle));

    // The arrow has to point at the named hero's team and leave the other teams alone.
    view->showArrowAnimationByHeroId(enemy->heroId, true, true);
    for (const BattleTeamView* team : view->field().teams())
        EXPECT_EQ(team->pointedAt, &team->team == enemy);
    // With true the pause button goes and "auto" stays; with false "auto" goes too.
    view->removeQuit(true);
    EXPECT_EQ(visit.find("pause"), nullptr);
    EXPECT_NE(visit.find("auto"), nullptr);
    view->removeQuit(false);
    EXPECT_EQ(visit.find("auto"), nullptr);

    // The fight has stood still through all the steps above, because turn was still held.
    // Resetting it sets the fight going again.
    EXPECT_EQ(step(), stoppedAt);
    turn.reset();
    visit.wait(1);
    EXPECT_GT(step(), stoppedAt);
}

TEST_F(BattleOnScreen, aBuffIsExplainedWhileItsIconIsPressed)
{
    enter({.start = mock()});
    auto& column = visit.part<BuffIconColumn>("own_buffs");
    Stage& stage = visit.game().stage;
    for (const bool endsMeanwhile : {false, true}) {
        // The buff is put into the column directly, so the test needn't wait until the fight
        // brings one.
        column.change(*battle().army(1)[0], "BF1", 1);
        visit.wait(0.3);
        const Vec2 icon = visit.part("own_buffs/BF1").worldPos();
        stage.touchBegan(0, icon);
        visit.wait(0.3);
        EXPECT_NE(visit.find("tips"), nullptr);
        // In the second round the buff ends under the finger. The explanation must still disappear
        // once the finger is lifted.
        if (endsMeanwhile)
            column.forget(*battle().army(1)[0]);
        stage.touchEnded(0, icon);
        visit.wait(0.5);
        EXPECT_EQ(visit.find("tips"), nullptr) << endsMeanwhile;
    }
}

TEST_F(BattleOnScreen, theDevelopersToolsHoldTheFightAndForceSkills)
{
    // Set before the battle is entered, so that the tools are there when the scene is built.
    visit.get<BattleSetMgr>().debug.open = true;
    enter({.start = mock()});
    visit.tap("move", 3);
    const sim::BattleTeam* team = battle().army(1)[0];
    const Vec2 stood = onScreen(team);
    visit.wait(2);
    EXPECT_LT(distance(onScreen(team), stood), 1);
    // Each name is tapped once here, but "move" was tapped before as well. So hurt and attack end
    // up switched on, and the ban on moving is lifted again.
    for (const char* name : {"hurt", "attack", "active1", "side", "active2", "ultimate", "reload", "move"})
        visit.tap(name, 1);
    const sim::BattleSwitches& switches = visit.get<BattleSetMgr>().debug.switches;
    EXPECT_TRUE(switches.noHurt && switches.noAttack && !switches.noMove);
    visit.tap("again");
    const int leftAt = step();
    visit.wait(1);
    EXPECT_EQ(step(), leftAt);
}

TEST_F(BattleOnScreen, quitLeadsOutButNotOfAGuildWarAndBadDataLeadsHome)
{
    enter({.start = mock(), .type = BattleType::pvpGuildwar, .isReplay = true});
    visit.tap("pause");
    EXPECT_EQ(visit.find("quit"), nullptr);

    enter({.start = mock()});
    EXPECT_EQ(visit.find("skip"), nullptr);
    visit.tap("speed");
    // The doubled speed belongs to the whole stage, so leaving has to set it back to 1, or the
    // city would run at double speed.
    EXPECT_EQ(visit.game().stage.timeFactor(), 2);
    visit.tap("pause");
    visit.tap("quit", 2);
    EXPECT_EQ(scene(), User::cityScene);
    EXPECT_EQ(visit.game().stage.timeFactor(), 1);
    EXPECT_FALSE(outcome);

    Value start = mock();
    start["campList"]["1"][0]["heroid"] = "H99";
    // Doesn't use enter(), which would look for the battle's view, while this start is meant to
    // end in the city.
    visit.game().scenes.enterNextScene(battleScene, BattleArgs{.start = start});
    visit.wait(2);
    EXPECT_EQ(scene(), User::cityScene);
}

TEST_F(BattleOnScreen, aBuffsIconShowsTheMostStacksOfAnyTeam)
{
    enter({.start = mock()});
    auto& column = visit.part<BuffIconColumn>("own_buffs");
    const sim::SeenTeams teams = battle().army(1);
    column.change(*teams[0], "BF1", 2);
    column.change(*teams[1], "BF1", 3);
    visit.wait(0.3);
    // The icon shows the larger of 2 and 3, not their sum. When the second team is forgotten, the
    // first one's 2 is left.
    EXPECT_EQ(visit.part<QELabel>("own_buffs/BF1/stacks").text(), "3");
    column.forget(*teams[1]);
    EXPECT_EQ(visit.part<QELabel>("own_buffs/BF1/stacks").text(), "2");
    // Taking five from two stacks counts as none left, and the icon goes.
    column.change(*teams[0], "BF1", -5);
    EXPECT_EQ(visit.find("own_buffs/BF1"), nullptr);
}

TEST_F(BattleOnScreen, switchesTakeEffectWhenConfirmedAndHoldAfterARestart)
{
    enter({.start = mock()});
    visit.tap("pause");
    for (const char* wayOut : {"frame_close", "confirm"}) {
        // Checked at the start of both rounds: the second time it proves that closing the window
        // has discarded the tap on the switch.
        EXPECT_TRUE(visit.get<BattleSetMgr>().isOn(BattleSwitch::atkSound));
        visit.tap("settings");
        visit.tapText("battle_attack_sounds");
        visit.tap(wayOut);
    }
    visit.comeBack();
    EXPECT_FALSE(visit.get<BattleSetMgr>().sounds.settings.allows(BattleMusicMgr::Kind::atk));
}

TEST_F(BattleOnScreen, whatIsSilencedInABattleComesBackByTheGamesSettingsAndTheOtherWayRound)
{
    const std::pair<BattleSwitch, Observable<bool> Settings::*> cases[] = {
        {BattleSwitch::soundEffects, &Settings::effectMusic}, {BattleSwitch::music, &Settings::bgMusic}};
    for (const auto& [which, setting] : cases) {
        visit.get<BattleSetMgr>().set(which, false);
        // The silence must survive the restart, and show in the game's own settings, before it is
        // lifted there.
        visit.comeBack();
        Observable<bool>& inSettings = visit.device().settings.*setting;
        EXPECT_FALSE(inSettings);
        inSettings = true;
        EXPECT_TRUE(visit.get<BattleSetMgr>().isOn(which));
        inSettings = false;
        EXPECT_FALSE(visit.get<BattleSetMgr>().isOn(which));
        inSettings = true;
    }
    EXPECT_TRUE(visit.device().config.MUSIC_EFFECT);
}

// Every picture and sound that the tables name is asked for here, and TearDown misses none.
TEST_F(BattleOnScreen, everySkillHitsWhenItsDamageFallsAndEveryBuffAndMapIsThere)
{
    Tables& tables = visit.device().tables;
    const auto fight = visit.get<BattleSetMgr>().tables();
    EffectKit kit(tables);
    for (const auto& [id, script] : tables.get<ScriptLook>()) {
        // Ends as the last step that has both a trigger and an id, or as null, in which case the
        // check of the timing below lets the script pass.
        const sim::ScriptStep* hit = nullptr;
        for (const sim::ScriptStep& each : fight->scripts.at(id).steps)
            hit = each.hitTrigger && !each.id.empty() ? &each : hit;
        // Timed for a target about 447 units away, while the plan below aims about 1006 away. The
        // cues must keep to this time and not to the distance.
        const auto seconds = static_cast<float>(sim::getPlayingTime(fight->scripts.at(id), 2, {300, 200}, {700, 400}));
        const std::vector<Cue> cues =
            planScript(kit, script, {.from = {300, 200}, .to = {1200, 650}, .facesFront = true, .landsAfter = seconds});
        ASSERT_FALSE(cues.empty()) << id;
        for (const Cue& cue : cues) {
            EXPECT_TRUE(!cue.show.effect || !cue.show.effect->pieces.empty()) << id;
            if (!cue.sound.empty())
                visit.device().music.playEffect(std::string(cue.sound));
        }
        const auto beginsInTime = [&](const Cue& cue) {
            // Allows a hundredth of a second: with seconds at 0.5 and an age of 0.1, the trigger
            // must fall between 0.59 and 0.61.
            return std::abs(seconds + cue.show.age - *hit->hitTrigger * sim::frameTime) < 0.01;
        };
        EXPECT_TRUE(!hit || std::ranges::any_of(cues, beginsInTime)) << id << ", on a farther target than the first";
    }
    for (const auto& [id, buff] : fight->buffs) {
        const BuffLook& look = tables.get<BuffLook>().at(buff.buffId);
        // A look without an id must at least have a function, and one with an id must yield an
        // effect with pieces.
        EXPECT_TRUE(look.id.empty() ? look.func != BuffLook::Func::none : !kit.get(look).pieces.empty()) << id;
        visit.device().pictures->get("buff_" + buff.buffId);
    }
    for (int map = 1; map <= 26; ++map)
        const BattleMap land(tables, fmt::format("BR{}", map), kit);
    // A map beyond the last falls back to the last one.
    EXPECT_EQ(showableMap(visit.game(), "BR27"), "BR26");
}

TEST_F(BattleOnScreen, twentyBattlesLeaveMemoryWhereItWas)
{
    constexpr int warmingUp = 2;
    const auto inUse = [this] {
        visit.device().music.stopMusic(); // what sounds just now takes memory, too
        // The bytes that glibc's allocator counts as handed out.
        return static_cast<long>(mallinfo2().uordblks);
    };
    std::vector<long> growth;
    long heap = 0;
    std::size_t pictures = 0;
    for (int count = 0; count < warmingUp + 20; ++count) {
        enter({.start = mock(), .type = BattleType::pvpArena});
        visit.wait(15);
        visit.tap("skip", 1);
        // Keeps the new amount for the next round and returns the old one. Rounds 0 and 1 only
        // warm up, and rounds 2 to 21 give twenty differences.
        const long before = std::exchange(heap, inUse());
        if (count == warmingUp - 1)
            pictures = visit.device().pictures->bytes();
        else if (count >= warmingUp)
            growth.push_back(heap - before);
    }
    // Two kinds of things may still come for the first time, such as a sound that seldom plays.
    std::ranges::sort(growth, std::greater());
    // Leaves out the two largest differences. The other eighteen may add up to just under 300,000
    // bytes, about 16.7 kB a battle.
    EXPECT_LT(std::accumulate(growth.begin() + 2, growth.end(), 0L), 300'000);
    EXPECT_EQ(visit.device().pictures->bytes(), pictures);
}

}
