/*
 * Gives a scene its layer for views, its back key and the guide's mask. Functions that take a path
 * complete it and pass it on to views, which stand on the layer. Entering and leaving are told as
 * plot events, after the steps that were waiting for this scene. The scene and the mask both lead
 * the back key to askToQuit.
 */
#include "game/base_scene.h"

#include "game/game.h"
#include "game/plot_event.h"

namespace vq
{

namespace
{

Node& makeLayer(Node& scene)
{
    return scene.add<Node>().anchor(0, 0).z(SceneManager::TOP_LEVEL_1);
}

// Only the developers' desktop build has one.
bool toggleConsole(Game& game)
{
    const auto& toggle = game.device.features.console;
    if (!toggle || game.device.platform->channelType() != "Windows")
        return false;
    toggle(game);
    return true;
}

}

// views is declared before layer_, so makeLayer has already added the first child when layer_ is
// bound to children().front(). Swapping the two members would break that.
BaseScene::BaseScene(Game& its, std::string sceneId)
    : game(its), views(its, makeLayer(*this), [this](bool seen) { setBackgroundVisible(seen); }),
      sceneId_(std::move(sceneId)), layer_(*children().front())
{
    anchor(0, 0).size(game.stage.size());
    layer_.size(size());
    onKey([this](const std::string& key) {
        if (key == "back")
            askToQuit();
        return key == "back" || (key == "`" && toggleConsole(game));
    });
}

void BaseScene::onEnter()
{
    game.scenes.runNextSceneSteps(sceneId_);
    game.events.dispatchEvent({PlotEvent::EnterScene, {{"scene", sceneId_}}});
}

void BaseScene::onExit()
{
    game.events.dispatchEvent({PlotEvent::ExitScene, {{"scene", sceneId_}}});
}

std::string BaseScene::getFullViewPath(std::string_view path)
{
    // "Bag.BagView" becomes "app.View.Bag.BagView"; an empty path and one that starts with "app."
    // stay as they are.
    return (path.empty() || path.starts_with("app.") ? "" : "app.View.") + std::string(path);
}

BaseView* BaseScene::openView(std::string_view path, const ViewArgs& args, Node* parent)
{
    return views.open(getFullViewPath(path), args, parent);
}

void BaseScene::removeView(std::string_view path, bool destroy)
{
    if (destroy)
        views.close(getFullViewPath(path));
    else
        views.hide(getFullViewPath(path));
}

void BaseScene::askToQuit()
{
    // A second press while the question is open does nothing. The other callback clears the flag,
    // through a weak reference because the scene may have gone by then.
    if (std::exchange(quitting_, true))
        return;
    game.prompts->ask(
        "signOut_tips", [&device = game.device] { device.quit(); },
        [scene = Weak<BaseScene>(this)] {
            if (scene)
                scene->quitting_ = false;
        });
}

void BaseScene::createGuideMask()
{
    closeGuideMask();
    Node& mask = add<Node>().anchor(0, 0).z(SceneManager::GUIDE_LEVEL_2);
    for (int i = 0; i < 4; ++i)
        mask.add<Node>().anchor(0, 0).stopTouches();
    // The back key closes nothing that the guide is about.
    mask.onKey([this](const std::string& key) {
        if (key == "back")
            askToQuit();
        return key == "back";
    });
    guideMask_ = mask;
    setGuideRect({});
}

// Four blocks surround the opening. On a 1000 x 600 screen, an opening at (100, 200) of 300 x 50
// leaves 100 on the left, 600 on the right, 350 above and 200 below. With zeros throughout, the
// right-hand block alone covers the screen.
void BaseScene::setGuideRect(const Rect& open)
{
    if (!guideMask_)
        return;
    const auto& sides = guideMask_->children();
    const Size& screen = size();
    sides[0]->pos(0, 0).size(open.x, screen.height);
    sides[1]->pos(open.x, open.top()).size(open.width, screen.height - open.top());
    sides[2]->pos(open.right(), 0).size(screen.width - open.right(), screen.height);
    sides[3]->pos(open.x, 0).size(open.width, open.y);
}

void BaseScene::closeGuideMask()
{
    if (guideMask_)
        guideMask_->removeNow();
}

}
