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

    // Views by their path. A short one, "Bag.BagView", is completed with "app.View.".
    static std::string getFullViewPath(std::string_view path);
    BaseView* openView(std::string_view path, const ViewArgs& args = {}, Node* parent = nullptr);
    BaseView* getView(std::string_view path) const { return views.get(getFullViewPath(path)); }
    // One that isn't destroyed waits out of sight until it is opened again.
    void removeView(std::string_view path, bool destroy = true);

    // The same views as a stack, for those who have the whole path and keep what they have opened.
    BaseView* openViewEx(const std::string& path, const ViewArgs& args = {}) { return views.open(path, args); }
    BaseView* getViewEx(std::string_view path) const { return views.get(path); }
    void closeViewEx(BaseView& view) { views.close(view); }
    void closeAllViewEx() { views.closeAll(); }

    // Blocks the whole screen but for one spot, so that the guide can lead the player by the hand.
    void createGuideMask();
    void setGuideRect(const Rect& open);
    void closeGuideMask();
    bool hasGuideMask() const { return bool(guideMask_); }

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
