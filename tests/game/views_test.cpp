/*
 * Checks which views of a scene can be seen while others open, close and cover them. The fixture
 * registers views that differ in size and path, puts a bare city scene in place and reads back the
 * paths of the visible views from the bottom of the stack to the top. The later tests go through
 * the scene and the scene manager, where queued popups and the question about quitting must get
 * along with a change of scene.
 */
#include "game_fixture.h"

namespace vq
{

template <ViewType type>
class TypedView : public BaseView
{
public:
    explicit TypedView(Game& its) : BaseView(its) { registerViewType(type); }
    // Arguments of another type than int fail here, and `open` then returns null.
    void show(const ViewArgs& args) override { shown = args.as<int>(); }
    int shown = 0;
};

class ViewsTest : public GameTest
{
protected:
    ViewsTest()
    {
        features.view<TypedView<ViewType::SMALL_VIEW>>("small");
        features.view<TypedView<ViewType::MID_VIEW>>("middle");
        // A second path of the same size, so that one view can cover its equal.
        features.view<TypedView<ViewType::MID_VIEW>>("other");
        features.view<TypedView<ViewType::FULL_VIEW>>("full");
        features.view<TypedView<ViewType::LARGE_VIEW>>("large");
        for (int i = 1; i <= 10; ++i)
            features.view<TypedView<ViewType::MID_VIEW>>(std::to_string(i));
        start();
        game->scenes.replaceScene(std::make_unique<BareCity>(*game, ViewArgs()));
    }
    // Looked up on each call, because every scene has its own stack and a test may have replaced
    // the scene.
    Views& views() { return game->scenes.getScene()->views; }
    std::string seen()
    {
        std::string names;
        for (const BaseView* view : views().all())
            if (view->visible())
                names += view->path() + " ";
        return names;
    }
};

TEST_F(ViewsTest, aViewHidesThoseBelowThatAreNotLarger)
{
    views().open("middle");
    views().open("small");
    EXPECT_EQ(seen(), "middle small ");
    views().open("other");
    EXPECT_EQ(seen(), "other ");
    views().close("other");
    EXPECT_EQ(seen(), "middle small ");
    views().closeAll();

    // `full` hides `large`, but `middle` and `small` are smaller than what lies below them and
    // hide nothing. `other` hides both until it is closed, this time by reference instead of by
    // path.
    for (const char* path : {"large", "full", "middle", "small"})
        views().open(path);
    BaseView& top = *views().open("other");
    views().close(top);
    EXPECT_EQ(seen(), "full middle small ");
}

TEST_F(ViewsTest, ofManyThatLeadToOneAnotherTheFarthestGo)
{
    views().open("large");
    for (int i = 1; i <= 10; ++i)
        views().open(std::to_string(i));
    EXPECT_EQ(seen(), "large 10 ");
    // Eleven were opened and eight remain: `large` and 4 to 10. The oldest middle ones went,
    // although `large` lies deeper.
    EXPECT_EQ(views().all().size(), 8);
    EXPECT_EQ(views().get("3"), nullptr);
    views().close("10");
    EXPECT_EQ(seen(), "large 9 ");
}

TEST_F(ViewsTest, anOpenViewIsShownAgainWithItsNewArguments)
{
    auto* first = static_cast<TypedView<ViewType::MID_VIEW>*>(views().open("middle", 1));
    views().open("other", 2);
    // Opening it again moves the same object to the top, where it hides `other`, its equal.
    EXPECT_EQ(views().open("middle", 3), first);
    EXPECT_EQ(first->shown, 3);
    EXPECT_EQ(seen(), "middle ");
    EXPECT_EQ(views().open("nowhere"), nullptr);
    EXPECT_EQ(views().open("small", std::string("wrong")), nullptr);
    EXPECT_EQ(seen(), "middle ");
}

TEST_F(ViewsTest, byPathAndOnTheStackAreTheSameViews)
{
    features.view<TypedView<ViewType::LARGE_VIEW>>("app.View.Bag");
    BaseScene& scene = *game->scenes.getScene();
    scene.openViewEx("middle");
    BaseView* bag = scene.openView("Bag");
    EXPECT_EQ(scene.getViewEx("app.View.Bag"), bag);
    scene.removeView("Bag", false);
    EXPECT_EQ(seen(), "middle ");
    // Removing it with `false` only took it out of sight: the same object comes back.
    EXPECT_EQ(scene.openViewEx("app.View.Bag"), bag);
    EXPECT_EQ(seen(), "app.View.Bag ");
}

TEST_F(ViewsTest, aViewThatJustLeavesUncoversTheOthers)
{
    views().open("middle");
    views().open("full")->removeSelf();
    pass(0.1);
    EXPECT_EQ(seen(), "middle ");
}

TEST_F(ViewsTest, theQuestionWhetherToQuitOutlivesItsScene)
{
    game->stage.key("back");
    EXPECT_EQ(took(), "ask signOut_tips; ");
    game->scenes.replaceScene(std::make_unique<BareCity>(*game, ViewArgs()));
    pass(0.1);
    refuse();
    game->stage.key("back");
    EXPECT_EQ(took(), "ask signOut_tips; ");
    game->stage.key("back");
    EXPECT_EQ(took(), "") << "one question is enough";
}

TEST_F(ViewsTest, popupsComeOneAfterTheOther)
{
    for (const char* path : {"small", "nowhere", "middle", "other"})
        game->scenes.openSeq(path);
    // `small` holds the queue up. Once it closes, `nowhere` is passed over because no such view is
    // registered, and `middle` follows.
    EXPECT_EQ(seen(), "small ");
    views().get("small")->closeView();
    pass(0.1);
    EXPECT_EQ(seen(), "middle ");
    game->scenes.replaceScene(std::make_unique<BareCity>(*game, ViewArgs()));
    pass(0.1);
    EXPECT_EQ(seen(), "other ") << "what still waits goes along to the next scene";
}

TEST_F(ViewsTest, popupsNeverOpenInASceneThatIsGone)
{
    for (const char* path : {"small", "middle", "full"})
        game->scenes.openSeq(path);
    const Node& layer = game->scenes.getScene()->getUILayer();
    game->scenes.replaceScene(std::make_unique<BareCity>(*game, ViewArgs()));
    // Just the first of the three popups is in the old layer. Its end with the scene must not
    // bring the next one into the same layer.
    EXPECT_EQ(layer.children().size(), 1u);
}

}
