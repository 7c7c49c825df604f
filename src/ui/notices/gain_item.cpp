/*
 * Sends a picture across the screen: after a pause it hops up, flies to its target and removes
 * itself. Both public functions only choose picture, times and path for fly().
 */
#include "ui/notices/gain_item.h"

#include "ui/icons/icon.h"

namespace vq
{

namespace
{

void fly(Game& game, std::unique_ptr<Node> icon, Vec2 from, double standing, Vec2 target, double duration,
         std::function<void()> arrived)
{
    BaseScene* scene = game.scenes.getScene();
    // Without a scene the picture is dropped and `arrived` is never called, so nothing essential
    // may depend on it.
    if (!scene)
        return;
    icon->pos(from);
    // It starts up fast and arrives fast.
    icon->run(sequence(wait(standing), ease(Ease::powerIn, moveBy(0.1, {0, 80}), 0.2f),
                       ease(Ease::powerIn, moveTo(duration, target), 3), call(std::move(arrived)), removal()));
    scene->getUILayer().addChild(std::move(icon));
}

}

void flyItem(Game& game, const std::string& id, std::int64_t num)
{
    auto icon = std::make_unique<QEIcons>(QEIcons::Options{.name = true});
    icon->show({.id = id, .num = num});
    // The item stands for a second, then leaves within 0.3.
    fly(game, std::move(icon), game.stage.centre(), 1, {game.stage.size().width / 2, 0}, 0.3, [] {});
}

void flyUnlockedIcon(Game& game, std::string_view picture, Vec2 from, Vec2 target, double duration,
                     std::function<void()> arrived)
{
    fly(game, std::make_unique<Sprite>(picture), from, 0.5, target, duration, std::move(arrived));
}

}
