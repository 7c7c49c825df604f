/*
 * Flies a picture from the middle of the stage to a target, in the current scene's UI layer, and
 * removes it there.
 */
#include "ui/gain_item.h"

#include "scene/sprite.h"

namespace vq
{

namespace
{

void fly(Game& game, std::string_view picture, Vec2 target, double duration, std::function<void()> arrived)
{
    // Without a scene nothing flies, and arrived isn't called.
    BaseScene* scene = game.scenes.getScene();
    if (!scene)
        return;
    auto& icon = scene->getUILayer().add<Sprite>(picture);
    icon.pos(game.stage.centre());
    // It starts up fast and arrives fast.
    icon.run(sequence(wait(0.5), ease(Ease::powerIn, moveBy(0.1, {0, 80}), 0.2f),
                      ease(Ease::powerIn, moveTo(duration, target), 3), call(std::move(arrived)), removal()));
}

}

void flyItem(Game& game, const std::string& id)
{
    // Down to the middle of the lower edge, 0.9 seconds after the call: 0.5 waiting, 0.1 hopping
    // up, 0.3 flying.
    fly(game, id + "_80_80", {game.stage.size().width / 2, 0}, 0.3, [] {});
}

void flyUnlockedIcon(Game& game, std::string_view picture, Vec2 target, double duration, std::function<void()> arrived)
{
    fly(game, picture, target, duration, std::move(arrived));
}

}
