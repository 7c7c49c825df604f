#pragma once

#include "core/observable.h"
#include "game/base_scene.h"

namespace vq
{

// A scene of the game proper: the city, the hub, a battle. What shows itself in all of them, such as a surprise box
// that was just won, is registered once and is then called at every entry:
//
//     features.inEveryScene.push_back([](GameScene& scene) { ... scene.getUILayer().add<...>() ... });
class GameScene : public BaseScene
{
public:
    using BaseScene::BaseScene;

    // The view that developers have at hand while their switch for it is on.
    static constexpr const char* debugDot = "app.View.other.DebugDot";

    // A sign that blinks while the line is slow; `ping` is in milliseconds.
    void addNetStateIcon(const Observable<int>& ping);

protected:
    void onEnter() override;

private:
    void createDebugDot();

    Weak<Node> debugDot_;
};

}
