/*
 * Runs every feature's addition to a scene on entry, each under its own guard, and then adds the
 * developers' dot. The sign for a slow line comes only on request and then follows the ping it was
 * bound to. Both hang in the UI layer, the sign at the higher z.
 */
#include "game/game_scene.h"

#include "game/game.h"
#include "scene/sprite.h"

namespace vq
{

namespace
{

constexpr int slowPing = 500;
constexpr int aboveViews = 100, aboveAll = 16777215;

}

void GameScene::onEnter()
{
    BaseScene::onEnter();
    for (const auto& extra : game.device.features.inEveryScene)
        guard("scene", [&] { extra(*this); });
    guard("scene", [this] { createDebugDot(); });
}

// It isn't one of the open views: closing all of those leaves it alone.
void GameScene::createDebugDot()
{
    const auto& known = game.device.features.views;
    const auto factory = known.find(debugDot);
    if (!game.device.config.OPEN_DEBUG_DOT_ALLGSCENE || debugDot_ || factory == known.end())
        return;
    std::unique_ptr<BaseView> dot = factory->second(game);
    dot->prepare();
    debugDot_ = getUILayer().addChild(std::move(dot), aboveViews).pos(0, 0);
}

void GameScene::addNetStateIcon(const Observable<int>& ping)
{
    Node& sign = getUILayer().add<Sprite>("net_state").pos(game.stage.centre()).z(aboveAll).visible(false);
    ping.bind(sign, [&sign](int milliseconds) {
        const bool slow = milliseconds > slowPing;
        // Only a crossing of the limit gets past here, so new pings don't restart a running blink.
        // 500 itself isn't slow yet.
        if (slow == sign.visible())
            return;
        sign.visible(slow).opacity(255).stopAll();
        if (slow)
            sign.run(forever(sequence(fadeOut(0.4), fadeIn(0.2))));
    });
}

}
