#include "core/files.h"
#include "game/game_fixture.h"
#include "places.h"

namespace vq
{
namespace
{

struct Place final : BaseScene {
    Place(Game& its, const std::string& name) : BaseScene(its, name) {}
};

// Keeps what it was opened with, so that a test can compare the parameters; null means that there
// were none.
struct Window final : BaseView {
    using BaseView::BaseView;
    void show(const ViewArgs& args) override { shownWith = args.empty() ? Value() : args.as<Value>(); }
    Value shownWith;
};

class RoutesTest : public GameTest
{
protected:
    RoutesTest()
    {
        options.packs = {inSource("content")};
        // A scene or window that isn't registered here doesn't exist for the game, and a route to
        // it is refused, as "mail" shows below.
        for (const char* name : {"CityScene", "ResIslandScene", "BattleScene"})
            features.scenes[name].make = [name](Game& its, const ViewArgs&) {
                return std::make_unique<Place>(its, name);
            };
        for (const char* path :
             {"app.city.view.summon.SummonView", "app.View.store.StoreView", "app.View.Gem.GemBuyView",
              "app.View.BigPackage.BigPackageMainView", "app.commonView.TransitionView", "app.View.Sale.LimitSaleView"})
            features.view<Window>(path);
        features.facts[Fact::lordLevel] = [this](Game&, const std::string&) { return level; };
    }
    void startIn(const char* scene)
    {
        start();
        // The scene is replaced after the start, and the short wait lets the change take place
        // before the test goes on.
        game->scenes.replaceScene(std::make_unique<Place>(*game, scene));
        pass(0.1);
    }
    // Null if no such window is open in the present scene.
    Window* open(const char* path) { return dynamic_cast<Window*>(game->scenes.getScene()->views.get(path)); }
    const std::string& here() { return game->scenes.getScene()->getSceneId(); }

    int level = 60;
};

TEST_F(RoutesTest, aWindowOfTheCityOpensOnceThePlayerHasArrivedThere)
{
    startIn("BattleScene");
    // True means that the way is open, not that the player has arrived: the window follows once
    // the city has replaced the battle.
    EXPECT_TRUE(game->routes.goTo("summon"));
    EXPECT_FALSE(open("app.city.view.summon.SummonView"));
    pass(1);
    EXPECT_EQ(here(), "CityScene");
    EXPECT_TRUE(open("app.city.view.summon.SummonView"));

    game->scenes.getScene()->views.closeAll();
    // The pointer is compared later: a trip to the city from within the city must not build a new
    // scene. It doesn't bring back the window of the earlier trip either.
    BaseScene* city = game->scenes.getScene();
    EXPECT_TRUE(game->routes.goTo("main_city"));
    pass(1);
    EXPECT_EQ(game->scenes.getScene(), city) << "the player is there already";
    EXPECT_FALSE(open("app.city.view.summon.SummonView"));
}

TEST_F(RoutesTest, whatIsClosedSaysWhy)
{
    startIn("CityScene");
    // Level 5 is below both the 58 for the gems and the 10 for route 22, and each refusal names
    // its own condition. The refusals further down are silent.
    level = 5;
    EXPECT_FALSE(game->routes.goTo("view_gem_buy"));
    EXPECT_EQ(took(), "msg " + tr("buy_78_tips", 58) + "; ");
    EXPECT_FALSE(game->routes.accessRoute(22));
    EXPECT_EQ(took(), "msg " + tr("unlock_condition", tr("copy_lordUnlock", 10)) + "; ");
    // Nobody offers these to a player.
    EXPECT_FALSE(game->routes.goTo("mail")) << "this program has no such window";
    EXPECT_EQ(here(), "CityScene");
    EXPECT_FALSE(game->routes.accessRoute(6));
    EXPECT_FALSE(game->routes.goTo("res_island_trophy"));
    EXPECT_EQ(took(), "");
}

TEST_F(RoutesTest, aRowAddsToWhatTheCallerGives)
{
    startIn("CityScene");
    EXPECT_TRUE(game->routes.accessRoute(22, {{"from", "task"}}));
    ASSERT_TRUE(open("app.View.store.StoreView"));
    // The row gives tab_index and the caller gives from; the window gets both in one object.
    EXPECT_EQ(open("app.View.store.StoreView")->shownWith, Value({{"tab_index", 2}, {"from", "task"}}));
}

TEST_F(RoutesTest, aFeatureMayAnswerForItsTarget)
{
    Value with;
    // The target has another name than the route: the caller says "forging", and the table leads
    // from there to "view_forging".
    features.targets["view_forging"] = [&](Game&, const Value& params) { with = params; };
    startIn("CityScene");
    EXPECT_TRUE(game->routes.goTo("forging", {{"type", 2}}));
    EXPECT_EQ(with, Value({{"type", 2}}));
}

TEST_F(RoutesTest, aPlaceMayHaveToBeToldMore)
{
    int answered = 0;
    // The counter shows that the feature isn't even asked while a parameter is lacking. Both type
    // and build_idu are needed.
    features.targets["view_ask_help"] = [&](Game&, const Value&) { ++answered; };
    startIn("CityScene");
    EXPECT_FALSE(game->routes.goTo("askHelp"));
    EXPECT_FALSE(game->routes.goTo("askHelp", {{"type", 1}})) << "nor for which building";
    EXPECT_EQ(answered, 0);
    EXPECT_TRUE(game->routes.goTo("askHelp", {{"type", 1}, {"build_idu", 7}}));
    EXPECT_EQ(answered, 1);
}

TEST_F(RoutesTest, routesThatLeadInACircleLeadNowhere)
{
    const TempFolder update;
    std::filesystem::create_directories(update / "tables");
    // Each of the two rows leads to the other, so a search that simply followed `to` would never
    // end.
    replaceFile(update / "tables/jump_entry.json", R"({"here": {"to": "there"}, "there": {"to": "here"}})");
    options.packs.push_back(update / "");
    startIn("CityScene");
    // Without this the refusal below would prove little, since an unknown route is refused as
    // well.
    ASSERT_TRUE(game->device.tables.get<Route>().find("here"));
    EXPECT_FALSE(game->routes.goTo("here"));
}

TEST_F(RoutesTest, theLargePackComesFirst)
{
    int here = 0;
    // Only the pack "big" is missing at first; any other counts as present, so nothing else can be
    // the cause of a refusal.
    features.facts[Fact::packHere] = [&](Game&, const std::string& pack) { return pack == "big" ? here : 1; };
    startIn("CityScene");
    // False although a window opens: it is the one that offers the pack, not the one that was
    // asked for.
    EXPECT_FALSE(game->routes.goTo("flash_sale"));
    EXPECT_TRUE(open("app.View.BigPackage.BigPackageMainView"));
    EXPECT_FALSE(open("app.View.Sale.LimitSaleView"));
    EXPECT_FALSE(game->routes.goTo("bp_download"));
    here = 1;
    EXPECT_TRUE(game->routes.goTo("bp_download"));
    EXPECT_TRUE(game->routes.goTo("flash_sale"));
    EXPECT_TRUE(open("app.View.Sale.LimitSaleView"));
}

}
}
