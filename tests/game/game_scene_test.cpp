/*
 * Runs a game on the fixture to check what happens as scenes are entered, and when the server's
 * clock passes midnight. Scenes are replaced and stepped by hand, and the clock is set by hand.
 */
#include "core/days.h"
#include "game/game_fixture.h"
#include "game/game_scene.h"
#include "game/plot_event.h"

namespace vq
{
namespace
{

TEST_F(GameTest, aSceneGetsWhatFeaturesPutIntoEveryOne)
{
    // The first hook throws, and the second must still run for both scenes.
    features.inEveryScene = {[](GameScene&) { throw Error("broken"); },
                             [this](GameScene& in) { told += in.getSceneId(); }};
    features.view<BaseView>(GameScene::debugDot);
    start();
    const auto enter = [this](const char* name) {
        game->scenes.replaceScene(std::make_unique<GameScene>(*game, name));
        game->scenes.getScene()->views.closeAll();
        game->stage.step(0);
        // With the views closed, what is left in the UI layer is the debug dot, if there is one.
        return game->scenes.getScene()->getUILayer().children().size();
    };
    EXPECT_EQ(enter("city "), 0u);
    device->config.OPEN_DEBUG_DOT_ALLGSCENE = true;
    EXPECT_EQ(enter("hub"), 1u) << "the developers' button";
    EXPECT_EQ(took(), "city hub");
}

TEST_F(GameTest, aNewDayIsToldOnceAtTheServersMidnight)
{
    start();
    int days = 0;
    game->events.addTaskListener(*game, PlotEvent::NewDay, [&](const TaskEvent&) { ++days; });
    const double midnight = nextDayStart(device->clock.now()) + 3 * secondsADay;
    const auto daysAt = [&](double moment) {
        game->serverTime.reset(moment);
        pass(0.05);
        return days;
    };
    pass(0.05);
    EXPECT_EQ(daysAt(midnight - 1), 0) << "the server's first word isn't a new day";
    EXPECT_EQ(daysAt(midnight), 1);
    daysAt(midnight - 1);
    EXPECT_EQ(daysAt(midnight + 1), 1) << "a reply had set the clock back";
    // This jump passes two midnights, yet the count goes up by one, from 1 to 2.
    EXPECT_EQ(daysAt(midnight + 2 * secondsADay), 2);
}

}
}
