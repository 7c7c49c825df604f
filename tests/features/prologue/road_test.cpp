/*
 * Leads new accounts from signing in through the opening, the siege and the lost battle to the
 * choice of a lord and his city, also over a bad network, and ends with the developers' panel. The
 * group in debugFlags and the SKIP_GUIDE setting decide which parts a player gets, so the tests
 * set them before playAsGuest. Pupil follows the guide until a condition holds, while the mishap
 * hook of UnsteadyLine refuses, delays, loses or rewrites requests and can be changed in the
 * middle of a test. Which lord was really taken is read from the server, not from the screen.
 */
#include "battle/model/battle_set_mgr.h"
#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "game/plot_event.h"
#include "prologue/model/story_mgr.h"
#include "prologue/view/lord_choice.h"
#include "prologue/view/opening.h"
#include "tour/guide_steps.h"
#include "tour/unsteady_line.h"
#include "ui/widgets/text_input.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

std::string sceneOf(Visit& visit)
{
    return visit.game().scenes.getScene()->getSceneId();
}

// Asks the server anew, so the result is what was stored there. A test that disturbs
// IndexAction.run has to clear its mishap before calling this.
int lordOf(Visit& visit)
{
    return visit.ask("IndexAction.run")["info"]["lord"]["head"];
}

// Looks for the action in the address and in every form value, as part of the text, so the request
// is known wherever it carries the name.
bool asksFor(const HttpRequest& request, std::string_view action)
{
    const auto names = [&](const std::string& text) { return text.find(action) != std::string::npos; };
    return names(request.url) || std::ranges::any_of(request.form, [&](const auto& it) { return names(it.second); });
}

TEST(NewAccount, eachGroupGoesItsOwnWay)
{
    // What each group gets to see. The empty group has both opening and siege, "a2" neither, and
    // "a0" is the one with the guide skipped.
    const struct {
        const char* group;
        bool skipGuide, opening, siege;
    } cases[] = {{"", false, true, true},     {"a1", false, false, true}, {"ss", false, false, true},
                 {"a2", false, false, false}, {"a3", false, true, false}, {"a0", true, false, false}};
    // One visit serves all groups in turn, so each round also starts from what the last one left
    // behind.
    Visit visit({.firstHour = true});
    for (const auto& [group, skipGuide, opening, siege] : cases) {
        SCOPED_TRACE(group);
        visit.configure({{"SKIP_GUIDE", skipGuide}});
        visit.game().user.debugFlags = {group};
        playAsGuest(visit);
        ASSERT_EQ(visit.views().get(openingView) != nullptr, opening);
        if (opening)
            visit.tap("skip");
        EXPECT_EQ(sceneOf(visit), siege ? User::storyScene : "LoginScene");
        // The choice is on screen exactly when there is no siege. Either way no lord has been
        // taken yet.
        EXPECT_EQ(visit.find("choose") == nullptr, siege);
        EXPECT_FALSE(visit.game().user.hasSelectLord());
    }
}

TEST(NewAccount, aGuestIsToldOnceWhatThatMeans)
{
    Visit visit(Visit::Options{});
    // The first tap only brings the notice; without a token nobody is signed in. On the later tap
    // the notice must stay away and a token must be there.
    visit.tap("guest");
    EXPECT_TRUE(visit.game().network.token().empty());
    visit.tapText("word_EG");
    visit.configure({{"DEBUG", 0}});
    visit.tap("guest");
    EXPECT_EQ(visit.findText("word_EG"), nullptr);
    EXPECT_FALSE(visit.game().network.token().empty());
}

TEST(NewAccount, whoHasNoSiegeComesToHisCityAndIsTaughtAllTheSame)
{
    const struct {
        const char* group;
        bool opening, guide;
    } cases[] = {{"a2", false, true}, {"a3", true, true}, {"", false, false}};
    for (const auto& [group, opening, guide] : cases) {
        SCOPED_TRACE(group);
        // A new visit for each group, since each round ends in a city with a lord.
        Visit visit({.firstHour = true});
        visit.configure({{"SKIP_GUIDE", !guide}});
        visit.game().user.debugFlags = {group};
        playAsGuest(visit);
        if (opening)
            visit.tap("skip");
        chooseLord(visit);
        // Without the guide nothing opens by itself, so the bag is opened to prove that the city
        // answers. With it the first lesson is the proof.
        if (!guide)
            visit.tap("btn_bag");
        const char* next = guide ? "guide_line_name_1" : "goods";
        visit.waitFor(next, [&] { return visit.find(next) != nullptr; });
    }
}

TEST(NewAccount, theHeroesOfTheStoryStandBeforeItsArmyUntilHeHasALord)
{
    Visit visit({.firstHour = true});
    visit.game().user.debugFlags = {"a1"};
    playAsGuest(visit);
    const auto& parade = visit.get<CitySigns>().paradeHeroes;
    visit.waitFor("the parade", [&] { return !parade.get().empty(); });
    // The order counts here. After the choice only the absence of H31 is checked, as the army then
    // belongs to the lord.
    EXPECT_THAT(parade.get(), testing::ElementsAre("H31", "H21", "H28", "H5", "H11"));
    visit.get<LoginStoryMgr>().chooseLord(Visit::firstLord);
    visit.wait(3);
    EXPECT_THAT(parade.get(), testing::Not(testing::Contains("H31")));
}

TEST(NewAccount, aRefusedBattleLeadsToTheChoiceWhichKeepsHisPick)
{
    Visit visit({.firstHour = true});
    visit.game().user.debugFlags = {"a1"};
    playAsGuest(visit);
    // Only the request that prepares the battle is refused. The guide is then followed until the
    // choice appears, instead of a fight.
    UnsteadyLine::of(visit.device()).mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.refused = asksFor(request, "cAttackPreInfo")};
    };
    Pupil(visit).follow([&] { return visit.find("choose") != nullptr; });
    visit.wait(1.4);
    visit.tap("lord_2001");
    // Asks for the choice a second time after a lord has been picked. The pick must survive that,
    // so "choose" still sends 2001.
    visit.get<LoginStoryMgr>().selectHero();
    visit.tap("choose");
    visit.waitFor("the first lesson", [&] { return visit.find("guide_line_name_1") != nullptr; });
    EXPECT_EQ(lordOf(visit), 2001);
}

// Of every ten seconds, six are without a network. What he waits for gets through in the others.
TEST(NewAccount, gapsInTheNetworkEndNoOpening)
{
    Visit visit({.firstHour = true});
    playAsGuest(visit);
    const double began = visit.device().clock.now();
    int lost = 0;
    // The gap opens every ten-second round. At 12.5 seconds the round is 2.5 old and 3.5 of the
    // gap are left: a request the player waits for leaves 3.5 seconds late, another is lost. At 7
    // seconds left is -1 and both go through. A held loading screen is the sign that he waits.
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest&) {
        constexpr double every = 10, gap = 6;
        const double left = gap - std::fmod(visit.device().clock.now() - began, every);
        const bool isAwaited = visit.game().loading.held();
        lost += left > 0 && !isAwaited;
        return UnsteadyLine::Mishap{.leavesLate = isAwaited ? std::max(left, 0.0) : 0, .lost = left > 0 && !isAwaited};
    };
    visit.waitFor(
        "the siege", [&] { return sceneOf(visit) == User::storyScene; }, 90);
    Pupil(visit).follow([&] { return sceneOf(visit) == User::cityScene; });
    // Proves that requests were really lost on the way; otherwise the test could pass on a good
    // line.
    EXPECT_GT(lost, 10);
    // With the line whole again, the notes still waiting must all get through, and the game must
    // not have ended over them.
    UnsteadyLine::of(visit.device()).mishap = nullptr;
    visit.waitFor(
        "all notes", [&] { return visit.game().network.waiting() == 0; }, 240);
    EXPECT_FALSE(visit.game().over());
}

// Nobody answers until he is out of the tunnel. He signs in anew as often as he is asked to, and what was noted before
// goes out together with that.
TEST(NewAccount, whoChoosesHisLordInATunnelIsNotSignedOutBehindIt)
{
    Visit visit({.firstHour = true});
    visit.game().user.debugFlags = {"a2"};
    playAsGuest(visit);
    visit.wait(1.4);
    const double end = visit.device().clock.now() + 20;
    // Every request of the next 20 seconds is lost. The time is read at each request, so the line
    // recovers by itself.
    UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest&) {
        return UnsteadyLine::Mishap{.lost = visit.device().clock.now() < end};
    };
    visit.tap("choose");
    // Confirms each failure until a try brings no new box. Every tap lets time pass, which is what
    // leads out of the tunnel; the check below makes sure that it was not left too early.
    while (visit.find("btn_msgbox_confirm"))
        visit.tap("btn_msgbox_confirm");
    EXPECT_GT(visit.device().clock.now(), end);
    chooseLord(visit, 2001);
    EXPECT_EQ(lordOf(visit), 2001);
}

// The Stone gloats afterwards, and the town burns.
TEST(NewAccount, theBattleIsLostAlsoWithEverySkill)
{
    Visit visit({.firstHour = true});
    visit.game().user.debugFlags = {"ss"};
    playAsGuest(visit);
    int winner = 0;
    Owner listening;
    visit.game().events.addTaskListener(listening, PlotEvent::PreBattleEnd,
                                        [&](const TaskEvent& it) { winner = it.event.get<int>("result"); });
    // The condition also plays: whenever Pupil asks whether to stop, it taps the skills of the
    // three heroes that are in sight. While a dialog or a spot of the guide is up it keeps its
    // hands off and leaves the step to Pupil. It ends when the listener has written a result, as 0
    // means none yet.
    Pupil(visit).follow([&] {
        if (!visit.find("guide_dialog") && !visit.find("guide_spot"))
            for (const char* hero : {"H31", "H21", "H28"})
                if (const Node* skill = visit.find(fmt::format("battle_hero_skill_btn_{}", hero)))
                    visit.tapAt(skill->worldBounds().centre(), 0.1);
        return winner != 0;
    });
    EXPECT_EQ(winner, 2);
}

TEST(NewAccount, theSecondStageSaysItsLinesInTurn)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    // Enters the second stage directly, without playing the first.
    visit.game().user.enterPreGuideScene(2);
    for (const char* line : {"story_parley_1", "story_parley_2", "story_parley_3"}) {
        visit.waitFor(line, [&] { return visit.find(line) != nullptr; });
        visit.wait(0.3);
        // One tap in the middle of the stage leads on by one line. After the third the dialog must
        // be gone.
        visit.tapAt(visit.game().stage.centre());
    }
    EXPECT_EQ(visit.find("guide_dialog"), nullptr);
}

TEST(NewAccount, theOpeningTellsItsShotsAndEndsOnce)
{
    Visit visit(Visit::Options{});
    std::string told;
    // The three callbacks write into one string, so a single comparison checks their order and
    // number. Left alone, the opening begins nine shots, passes none and ends once.
    const OpeningArgs args{.began = [&](int shot) { told += std::to_string(shot); },
                           .passed = [&](int shot) { told += fmt::format(" passed {}", shot); },
                           .over = [&] { told += " over"; }};
    visit.open(openingView, args);
    visit.waitFor(
        "the end", [&] { return told.ends_with("over"); }, 80);
    EXPECT_EQ(std::exchange(told, ""), "123456789 over");

    visit.open(openingView, args);
    visit.waitFor("the second painting", [&] { return told == "1"; });
    visit.tap("skip");
    // The skip falls into the first shot. Waiting on shows that no later shot begins and that the
    // end isn't told again.
    visit.wait(16);
    EXPECT_EQ(told, "1 passed 1 over");
}

TEST(NewAccount, theSiegeLeadsThroughALostBattleToHisOwnCity)
{
    Visit visit(Visit::Options{});
    Game& game = visit.game();
    std::string told;
    Owner listening;
    // Each event is written down with its result; those that carry none appear with 0.
    for (const char* name : {PlotEvent::EnterPreStCity, PlotEvent::PreCityMoveComplete, PlotEvent::PreBattleEnd})
        game.events.addTaskListener(listening, name, [&](const TaskEvent& it) {
            told += fmt::format("{}{} ", it.event.name, it.event.get<int>("result"));
        });
    playAsGuest(visit);
    game.user.enterPreGuideScene();
    visit.wait(4);
    LoginStoryMgr& story = visit.get<LoginStoryMgr>();
    story.startBoomAtkAndMoveMap();
    visit.wait(6);
    EXPECT_FLOAT_EQ(game.stage.timeFactor(), 0.2f);
    // Enters the scene again in the middle of the slow motion. The factor must return to 1, and
    // the run broken off must not report its end: the string below holds just the two events of
    // each entry.
    game.user.enterPreGuideScene();
    visit.wait(4);
    EXPECT_EQ(game.stage.timeFactor(), 1) << "who leaves in slow motion leaves it behind";
    EXPECT_EQ(std::exchange(told, ""), "EnterPreStCity0 PreCityMoveComplete0 EnterPreStCity0 PreCityMoveComplete0 ");

    story.startBoomAtkAndMoveMap();
    visit.waitFor(
        "the end of the run", [&] { return !told.empty(); }, 14);
    EXPECT_EQ(game.stage.timeFactor(), 1);
    // The callback writes into the same string, which shows that the march is over before the
    // battle ends. The 2 behind PreBattleEnd is the defeat, and the entry after it the way back to
    // the burning town.
    story.startAttackMonster([&] { told += "marched "; });
    visit.waitFor(
        "the way back", [&] { return told.ends_with("EnterPreStCity0 "); }, 60);
    EXPECT_EQ(told, "PreCityMoveComplete0 marched PreBattleEnd2 EnterPreStCity0 ");

    story.selectHero();
    chooseLord(visit, 2001);
    EXPECT_EQ(lordOf(visit), 2001);
    EXPECT_EQ(visit.get<CityMgr>().town().levelOf("B7"), 0) << "the besieged town was only lent";
    // Once he has a lord, the server no longer hands out the battle of the story.
    EXPECT_NE(visit.ask("AttackAction.cAttackPreInfo")["msg"], "success");
}

TEST(NewAccount, theCityWaitsForTheZoomAndAFailedLoadLetsHimChooseAgain)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    UnsteadyLine& line = UnsteadyLine::of(visit.device());
    // The load of the city is refused, so the first choice ends in a message box. The hook is
    // emptied before that is confirmed, and he may then pick another lord.
    line.mishap = [](const HttpRequest& request) {
        return UnsteadyLine::Mishap{.refused = asksFor(request, "IndexAction.run")};
    };
    visit.tap("choose", 2);
    line.mishap = {};
    visit.tap("btn_msgbox_confirm", 2);
    visit.tap("lord_3001");
    // After 3.2 seconds the old scene still stands, and one second later the city has taken its
    // place: the zoom is played out before the change.
    visit.tap("choose", 3.2);
    EXPECT_EQ(sceneOf(visit), "LoginScene");
    visit.wait(1);
    EXPECT_EQ(sceneOf(visit), User::cityScene);
    EXPECT_EQ(lordOf(visit), 3001);
}

TEST(NewAccount, whoHasGotHisLordWithoutHearingOfItIsNotAskedForAnother)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    UnsteadyLine& line = UnsteadyLine::of(visit.device());
    // Unlike a refusal, this lets the server do its work and empties only the answer. The lord
    // exists there, but the game hasn't heard of him.
    line.mishap = [](const HttpRequest& request) {
        const auto nothing = [](const std::string&) { return std::string(); };
        return asksFor(request, "IndexAction.run") ? UnsteadyLine::Mishap{.retold = nothing} : UnsteadyLine::Mishap{};
    };
    visit.tap("lord_3001");
    visit.tap("choose", 2);
    line.mishap = {};
    // Confirming must lead straight into the city with lord 3001, without a second choice.
    visit.tap("btn_msgbox_confirm", 3);
    EXPECT_EQ(sceneOf(visit), User::cityScene);
    EXPECT_EQ(lordOf(visit), 3001);
}

TEST(NewAccount, whoseSessionEndsAtTheChoiceSignsInAgain)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    // Spoils the token just before the choice. A different one afterwards shows that he was signed
    // in anew.
    visit.game().network.setToken("spoilt");
    visit.tap("choose", 3);
    EXPECT_NE(visit.game().network.token(), "spoilt");
}

TEST(NewAccount, theCarouselGivesTheLordInFront)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    // Closes the usual choice and opens the carousel in its place, as both have nodes of the same
    // names.
    visit.views().close(User::lordChoice);
    visit.open(heroSelectView);
    // In the carousel x is counted from the front place, so 0 means in front.
    const float second = visit.part("lord_2001").pos().x;
    ASSERT_GT(std::abs(second), 100) << "she never begins in front";
    visit.tap("lord_2001", 2);
    EXPECT_NEAR(visit.part("lord_2001").pos().x, 0, 1);
    // Which neighbour stands on the left is read from the screen. Dragging 200 to the right brings
    // that one to the front, and "choose" must take it without a tap on it.
    const int left = visit.part("lord_1001").pos().x < 0 ? 1001 : 3001;
    visit.drag({100, 500}, {300, 500});
    visit.tap("choose");
    EXPECT_EQ(lordOf(visit), left);
}

TEST(DeveloperPanel, onlyDevelopersHaveItAndItRegistersAndRemembers)
{
    Visit visit(Visit::Options{});
    EXPECT_EQ(visit.find("corner"), nullptr);
    // Six taps on the version open nothing as long as DEBUG isn't set.
    for (int taps = 0; taps < 6; ++taps)
        visit.tap("version", 0.1);
    EXPECT_EQ(visit.find("debugLog"), nullptr);
    // Goes through a whole round of editing, since setting the text alone wouldn't be the player's
    // typing. The box is emptied first, so nothing from an earlier try remains.
    const auto type = [&](const char* box, const std::string& text) {
        auto& input = visit.part<QETextInput>(box);
        input.setText("");
        input.startEditing();
        input.typed(text);
        input.stopEditing();
    };
    const auto openPanel = [&] {
        visit.configure({{"DEBUG", 1}});
        type("code", visit.device().config.DEVELOPER_CODE);
    };
    openPanel();
    EXPECT_EQ(visit.find("guest"), nullptr);
    type("sp_cmd", visit.device().config.UNLIMITED_ENERGY_FLAG);
    EXPECT_TRUE(visit.get<BattleSetMgr>().debug.switches.unlimitedEnergy);

    visit.tap("register");
    visit.tap("random");
    const std::string account = visit.part<QETextInput>("rsgAccount").getText();
    // The first password has only five characters, the second isn't repeated correctly, the third
    // is accepted. The token is checked before each try, which proves that the two before it
    // signed nobody in.
    for (const auto& [password, again] : {std::pair{"12345", "12345"}, {"123456", "123457"}, {"secret", "secret"}}) {
        EXPECT_EQ(visit.game().network.token(), "");
        type("rsgPassword", password);
        type("rsgConfirmPassword", again);
        visit.tap("submit");
    }
    chooseLord(visit);
    const std::string uid = visit.game().user.uid();

    // Opened again, the panel has the account filled in, and logging in without typing a password
    // leads back to the same uid.
    openPanel();
    EXPECT_EQ(visit.part<QETextInput>("ebxAccount").getText(), account);
    visit.tap("lgnOrRsgNode/login");
    EXPECT_EQ(visit.game().user.uid(), uid);
}

}
}
