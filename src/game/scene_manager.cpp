#include "game/scene_manager.h"

#include "core/log.h"
#include "game/game.h"
#include "scene/gpu/capture.h"
#include "scene/gpu/memory.h"

#include <algorithm>

namespace vq
{

namespace
{

constexpr const char* loginScene = "LoginScene";
constexpr const char* transition = "TransitionScene";
constexpr const char* loadingView = "app.commonView.TransitionView";
constexpr double melting = 0.25;           // seconds until nothing is left of the loading picture
constexpr std::size_t mostFree = 48 << 20; // bytes that the process may keep: windows use them again

// What the player sees while the next scene loads. For its first frame he sees what he saw last: the loading picture is
// large, and comes when the memory of the scene before it is free.
class TransitionScene final : public BaseScene
{
public:
    explicit TransitionScene(Game& its) : BaseScene(its, transition)
    {
        visible(false);
        // The back key does nothing here: its second press was meant for the scene that has gone.
        onKey([](const std::string& key) { return key == "back"; });
    }
    void showLoading(const std::string& next)
    {
        visible(true);
        views.open(loadingView, next);
    }
    void updatePercent(float part)
    {
        if (auto* loading = dynamic_cast<LoadingView*>(views.get(loadingView)))
            loading->updatePercent(part);
    }
};

}

SceneManager::SceneManager(Game& game)
    : game_(game), popupsHeld_([this](bool) {
          game_.timers.performWithDelay(
              game_, [this] { openNext(); }, 0);
      })
{
}

void SceneManager::loginGame()
{
    // No loading picture comes before the sign-in, so its own pictures are unpacked side by side while it is built.
    if (game_.device.pictures)
        game_.device.pictures->preload(game_, game_.device.features.scenes.at(loginScene).resources, [](int, int) {});
    arrive(loginScene, {});
}

void SceneManager::replaceScene(std::unique_ptr<BaseScene> scene)
{
    game_.events.dispatchEvent({"SceneReplaceTransitionDidStart"});
    if (scene_)
        scene_->removeNow();
    scene_ = scene.get();
    game_.stage.root().addChild(std::move(scene));
}

void SceneManager::enterNextScene(const std::string& name, const ViewArgs& args, std::function<void(Hold wait)> prepare)
{
    auto features = game_.device.features.scenes.find(name);
    if (!check(features != game_.device.features.scenes.end(), fmt::format("there is no scene {}", name)))
        return game_.prompts->showMsg("err_scene");
    auto transition = std::make_unique<TransitionScene>(game_);
    TransitionScene& shown = *transition;
    replaceScene(std::move(transition));

    // The next scene comes when the last of those who need time has ended, one frame later so that a full bar is seen.
    const Hold arrival([this, name, args, loading = Weak<TransitionScene>(shown)] {
        if (!loading)
            return;
        loading->updatePercent(1);
        loading->performWithDelay([this, name, args] { arrive(name, args); }, 0);
    });
    if (prepare)
        prepare(arrival);
    if (!game_.device.pictures)
        return shown.showLoading(name);
    const auto load = [this, &shown, &next = features->second, args, arrival] {
        std::vector<std::string> resources = next.resources;
        if (next.resourcesOf)
            std::ranges::copy(next.resourcesOf(game_, args), std::back_inserter(resources));
        game_.device.pictures->preload(shown, resources, [&shown, arrival](int done, int total) {
            shown.updatePercent(total > 0 ? static_cast<float>(done) / static_cast<float>(total) : 1);
        });
    };
    // With the next frame the last scene is gone, and its pictures can go too. The graphics driver holds them for one
    // more frame. Without waiting for it, the memory would have to bear two scenes at once.
    shown.performWithDelay(
        [this, &shown, name, load] {
            game_.device.pictures->clearOut();
            shown.showLoading(name);
            shown.performWithDelay(load, 0);
        },
        0);
}

void SceneManager::arrive(const std::string& name, const ViewArgs& args)
{
    // Unpacking pictures takes more memory than they need afterwards. The rest is given back while nothing moves yet.
    if (game_.device.pictures)
        returnFreeMemory(mostFree);
    std::unique_ptr<BaseScene> next;
    guard("scene", [&] { next = game_.device.features.scenes.at(name).make(game_, args); });
    if (next) {
        // The loading picture is gone with the next frame, and needn't stay in memory for the whole visit.
        if (Pictures* const pictures = game_.device.pictures.get())
            next->performWithDelay(
                [pictures, &scene = *next, &ahead = game_.device.features.scenes.at(name).ahead] {
                    pictures->releaseUnused("loading_*");
                    pictures->loadAhead(scene, ahead);
                },
                0);
        if (scene_ && scene_->getSceneId() == transition && game_.device.window)
            fadeAway(*scene_, game_.stage.root(), melting);
        return replaceScene(std::move(next));
    }
    // A scene that can't be built leads back to the city, and the city to the sign-in. There the player can go on. Who
    // has no city yet chooses his lord at once.
    require(name != loginScene, "not even the sign-in can be shown");
    printError("the scene {} can't be built", name);
    std::erase_if(nextScene_, [&](const auto& each) { return each.first == name; });
    const bool hasCity = game_.user.hasSelectLord();
    if (name == User::cityScene || !hasCity)
        loginGame();
    else
        game_.user.enterCityScene();
    if (!hasCity)
        scene_->views.open(User::lordChoice, {}, scene_.get());
    game_.prompts->showMsg("err_scene");
}

void SceneManager::addTopView(std::unique_ptr<Node> node, int z)
{
    if (scene_)
        scene_->addChild(std::move(node), z);
}

void SceneManager::performWithDelay(std::function<void()> step, double seconds, int tag)
{
    if (scene_)
        scene_->performWithDelay(std::move(step), seconds, tag);
}

void SceneManager::stopActionByTag(int tag)
{
    if (scene_)
        scene_->stop(tag);
}

void SceneManager::openViewInNextScene(const std::string& sceneName, std::function<void()> step)
{
    nextScene_.emplace_back(sceneName, std::move(step));
}

void SceneManager::runNextSceneSteps(const std::string& sceneName)
{
    auto mine = std::stable_partition(nextScene_.begin(), nextScene_.end(),
                                      [&](const auto& each) { return each.first != sceneName; });
    const std::vector steps(std::make_move_iterator(mine), std::make_move_iterator(nextScene_.end()));
    nextScene_.erase(mine, nextScene_.end());
    for (const auto& [name, step] : steps)
        guard("step in the next scene", step);
    openNext();
}

void SceneManager::openSeq(std::string path, ViewArgs args)
{
    waiting_.emplace_back(std::move(path), std::move(args));
    openNext();
}

void SceneManager::openNext()
{
    if (popupsHeld_.held())
        return;
    // A scene that is just leaving, or only shows that another one loads, is no place for them.
    while (!waiting_.empty() && !inTurn_ && scene_ && scene_->stage() && scene_->getSceneId() != transition) {
        const auto [path, args] = std::move(waiting_.front());
        waiting_.pop_front();
        inTurn_ = scene_->views.open(path, args);
        if (inTurn_)
            inTurn_->life().bind(game_, [this](Node::Life life) {
                if (life == Node::Life::cleanup) {
                    inTurn_ = {};
                    openNext();
                }
            });
    }
}

}
