/*
 * Sends UserLongStandby once SECOND_STANDBY has passed since the last touch ended or was
 * cancelled, or since the watch was placed on the scene.
 */
#include "ui/windows/idle_watch.h"

#include "game/plot_event.h"

namespace vq
{

namespace
{

constexpr const char* watchName = "idle watch";

}

QEMaskForLongStandby::QEMaskForLongStandby(Game& game) : game_(game)
{
    name(watchName).anchor(0, 0).size(game.stage.size());
    onTouch([this](Touch& touch) {
        touch.passOn();
        // A touch that a list took over comes to its end here as a cancelled one.
        if (touch.ended() || touch.cancelled())
            handleStandby();
        return true;
    });
    handleStandby();
}

void QEMaskForLongStandby::handleStandby()
{
    // The timer of the touch before has to end first, otherwise each touch would leave one more
    // waiting.
    waiting_.end();
    game_.timers.performWithDelay(
        waiting_, [this] { game_.events.dispatchEvent({PlotEvent::UserLongStandby}); }, SECOND_STANDBY);
}

void watchForIdle(Game& game)
{
    BaseScene* scene = game.scenes.getScene();
    if (scene && !scene->child(watchName))
        scene->add<QEMaskForLongStandby>(game).z(SceneManager::LOADING_LEVEL);
}

}
