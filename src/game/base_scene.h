#pragma once

#include "game/views.h"

namespace vq
{

// One of the game's places: the sign-in, the city, a battle. It has a picture of its own and, above it, the views that
// the player opens.
class BaseScene : public Node
{
public:
    BaseScene(Game& its, std::string sceneId);

    Game& game;
    Views views;

    const std::string& getSceneId() const { return sceneId_; }
    // Views stand on it, above the scene.
    Node& getUILayer() { return layer_; }

    // Blocks the whole screen but for one spot, so that the guide can lead the player by the hand.
    void createGuideMask();
    void setGuideRect(const Rect& open);
    void closeGuideMask();

protected:
    // Hides what lies behind a view that fills the screen, to save its drawing.
    virtual void setBackgroundVisible(bool) {}

    void onEnter() override;
    void onExit() override;

private:
    void askToQuit();

    std::string sceneId_;
    Node& layer_;
    Weak<Node> guideMask_;
    bool quitting_ = false;
};

}
