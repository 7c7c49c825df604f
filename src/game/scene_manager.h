#pragma once

#include "game/base_scene.h"

#include <deque>

namespace vq
{

// What the view that is shown between two scenes can do besides: tell how far the loading has come, from 0 to 1.
// It is opened with the name of the scene that comes.
class LoadingView
{
public:
    virtual ~LoadingView() = default;
    virtual void updatePercent(float part) = 0;
};

// Knows the scene that the player is in, and leads from one to the next.
class SceneManager
{
public:
    // What stands over what, in every scene.
    enum Level {
        TOP_LEVEL_2 = 5046, // a scene's own controls
        TOP_LEVEL_1 = 5047, // its views, and short messages
        MASK_TIPS = 5048,   // tips
        MASK_LEVEL = 5049,  // masks that block touches
        GUIDE_LEVEL_2 = 5050,
        GUIDE_LEVEL = 5051,
        LOADING_LEVEL = 5053, // the loading mask, the question whether to quit
        MAXIMUM_LEVEL = 9999, // what must stand over everything
    };

    explicit SceneManager(Game& game);

    BaseScene* getScene() const { return scene_.get(); }

    void loginGame();
    // Changes scene at once.
    void replaceScene(std::unique_ptr<BaseScene> scene);
    // Changes to a scene by its name, over a loading picture while its resources arrive. Whoever keeps a hold of
    // `wait` lets the loading picture stay, for a scene that needs an answer of the server first.
    void enterNextScene(const std::string& name, const ViewArgs& args = {},
                        std::function<void(Hold wait)> prepare = {});

    // Opens views one after the other: rewards, level-ups and offers that must not cover each other. When the player
    // changes scene, those that still wait go along.
    void openSeq(std::string path, ViewArgs args = {});
    // The view of openSeq that is open now, if any. While somebody keeps a hold, the next ones wait.
    BaseView* popup() const { return inTurn_.get(); }
    [[nodiscard]] Hold holdPopups() { return popupsHeld_.take(); }

    void addTopView(std::unique_ptr<Node> node, int z = TOP_LEVEL_1);
    // Belongs to the scene that is current now.
    void performWithDelay(std::function<void()> step, double seconds, int tag = Node::noTag);
    void stopActionByTag(int tag);

    // Runs when a scene of that name is entered next: to open again the window that the player came from.
    void openViewInNextScene(const std::string& sceneName, std::function<void()> step);

private:
    friend class BaseScene;
    void arrive(const std::string& name, const ViewArgs& args);
    void runNextSceneSteps(const std::string& sceneName);
    void openNext();

    Game& game_;
    Weak<BaseScene> scene_;
    std::vector<std::pair<std::string, std::function<void()>>> nextScene_;
    std::deque<std::pair<std::string, ViewArgs>> waiting_;
    Weak<BaseView> inTurn_;
    Holds popupsHeld_;
};

}
