#include "battle/model/battle_set_mgr.h"
#include "city/model/city_mgr.h"
#include "game/plot_event.h"
#include "prologue/model/story_mgr.h"
#include "prologue/view/lord_choice.h"
#include "prologue/view/opening.h"
#include "tour/opening_steps.h"
#include "ui/widgets/text_input.h"

#include <gtest/gtest.h>

namespace vq
{
namespace
{

std::string sceneOf(Visit& visit)
{
    return visit.game().scenes.getScene()->getSceneId();
}

int lordOf(Visit& visit)
{
    return visit.ask("IndexAction.run")["info"]["lord"]["head"];
}

// Stands in for the guide, which would lead on by itself.
struct IdleGuide : ModuleBase {
    static constexpr const char* key = "guideMgr";
    using ModuleBase::ModuleBase;
};

TEST(NewAccount, eachGroupGoesItsOwnWay)
{
    const struct {
        const char* group;
        bool skipGuide, opening, siege;
    } cases[] = {{"", false, true, true},     {"a1", false, false, true}, {"ss", false, false, true},
                 {"a2", false, false, false}, {"a3", false, true, false}, {"a0", true, false, false}};
    Visit visit({.firstHour = true});
    visit.features.manager<IdleGuide>();
    for (const auto& [group, skipGuide, opening, siege] : cases) {
        SCOPED_TRACE(group);
        visit.configure({{"SKIP_GUIDE", skipGuide}});
        visit.game().user.debugFlags = {group};
        playAsGuest(visit);
        ASSERT_EQ(visit.views().get(openingView) != nullptr, opening);
        if (opening)
            visit.tap("skip");
        EXPECT_EQ(sceneOf(visit), siege ? User::storyScene : "LoginScene");
        EXPECT_EQ(visit.find("choose") == nullptr, siege);
        EXPECT_FALSE(visit.game().user.hasSelectLord());
    }
}

TEST(NewAccount, theOpeningTellsItsShotsAndEndsOnce)
{
    Visit visit(Visit::Options{});
    std::string told;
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
    visit.wait(16);
    EXPECT_EQ(told, "1 passed 1 over");
}

TEST(NewAccount, theSiegeLeadsThroughALostBattleToHisOwnCity)
{
    Visit visit(Visit::Options{});
    Game& game = visit.game();
    std::string told;
    Owner listening;
    for (const char* name : {PlotEvent::EnterPreStCity, PlotEvent::PreCityMoveComplete, PlotEvent::PreBattleEnd})
        game.events.addTaskListener(listening, name, [&](const TaskEvent& it) {
            told += fmt::format("{}{} ", it.event.name, it.event.get<int>("result"));
        });
    playAsGuest(visit);
    game.user.enterPreGuidScene();
    visit.wait(4);
    LoginStoryMgr& story = visit.get<LoginStoryMgr>();
    story.startBoomAtkAndMoveMap();
    visit.wait(6);
    EXPECT_FLOAT_EQ(game.stage.timeFactor(), 0.2f);
    game.user.enterPreGuidScene();
    visit.wait(4);
    EXPECT_EQ(game.stage.timeFactor(), 1) << "who leaves in slow motion leaves it behind";
    EXPECT_EQ(std::exchange(told, ""), "EnterPreStCity0 PreCityMoveComplete0 EnterPreStCity0 PreCityMoveComplete0 ");

    story.startBoomAtkAndMoveMap();
    visit.waitFor(
        "the end of the run", [&] { return !told.empty(); }, 14);
    EXPECT_EQ(game.stage.timeFactor(), 1);
    story.startAttackMonster([&] { told += "marched "; });
    visit.waitFor(
        "the way back", [&] { return told.ends_with("EnterPreStCity0 "); }, 60);
    EXPECT_EQ(told, "PreCityMoveComplete0 marched PreBattleEnd2 EnterPreStCity0 ");

    story.selectHero();
    chooseLord(visit, 2001);
    EXPECT_EQ(lordOf(visit), 2001);
    EXPECT_EQ(visit.get<CityMgr>().town().levelOf("B7"), 0) << "the besieged town was only lent";
    EXPECT_NE(visit.ask("AttackAction.cAttackPreInfo")["msg"], "success");
}

TEST(NewAccount, theCityWaitsForTheZoomAndAFailedLoadLetsHimChooseAgain)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    GameNetworkEx& network = visit.game().network;
    const std::string token = network.token();
    {
        Owner once;
        visit.get<LoginStoryMgr>().lordChosen.bind(once, [&] { network.setToken("spoilt"); });
        visit.tap("choose", 5);
    }
    network.setToken(token);
    ASSERT_NE(visit.find("choose"), nullptr);
    visit.tap("lord_3001");
    visit.tap("choose", 3.2);
    EXPECT_EQ(sceneOf(visit), "LoginScene");
    visit.wait(1);
    EXPECT_EQ(sceneOf(visit), User::cityScene);
    EXPECT_EQ(lordOf(visit), 3001);
}

TEST(NewAccount, theCarouselGivesTheLordInFront)
{
    Visit visit(Visit::Options{});
    playAsGuest(visit);
    visit.views().close(User::lordChoice);
    visit.open(heroSelectView);
    const float second = visit.part("lord_2001").pos().x;
    ASSERT_GT(std::abs(second), 100) << "she never begins in front";
    visit.tap("lord_2001", 2);
    EXPECT_NEAR(visit.part("lord_2001").pos().x, 0, 1);
    const int left = visit.part("lord_1001").pos().x < 0 ? 1001 : 3001;
    visit.drag({100, 500}, {300, 500});
    visit.tap("choose");
    EXPECT_EQ(lordOf(visit), left);
}

TEST(DeveloperPanel, onlyDevelopersHaveItAndItRegistersAndRemembers)
{
    Visit visit(Visit::Options{});
    EXPECT_EQ(visit.find("corner"), nullptr);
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
    for (const auto& [password, again] : {std::pair{"12345", "12345"}, {"123456", "123457"}, {"secret", "secret"}}) {
        EXPECT_EQ(visit.game().network.token(), "");
        type("rsgPassword", password);
        type("rsgConfirmPassword", again);
        visit.tap("submit");
    }
    chooseLord(visit);
    const std::string uid = visit.game().user.uid();

    openPanel();
    EXPECT_EQ(visit.part<QETextInput>("ebxAccount").getText(), account);
    visit.tap("lgnOrRsgNode/login");
    EXPECT_EQ(visit.game().user.uid(), uid);
}

}
}
