/*
 * Stages the siege of the town as a scene that runs from a script. On entry it plays the sequence
 * of its stage, whose cues move the camera, open talks, start the army or begin the battle. The
 * story's manager can call for two more parts, the siege and the march, and the march leads on to
 * stage 6. The stage number also decides how the town looks: before the battle an army stands
 * there, afterwards the buildings burn.
 */
#include "prologue/view/story_scene.h"

#include "city/model/city_mgr.h"
#include "city/view/dialogs/shopkeeper.h"
#include "city/view/map/city_view.h"
#include "city/view/map/prologue_march.h"
#include "guide/view/dialogs.h"
#include "prologue/model/story_mgr.h"
#include "prologue/view/siege.h"
#include "scene/particles.h"

namespace vq
{

namespace
{

constexpr int battleStage = 6;

// The town under siege by night. Nothing in it can be touched; sequences of story_sequence move the camera and the
// army.
class LoginStoryScene final : public BaseScene
{
public:
    // Members are set up in the order of their declaration, and that order matters here: addTown()
    // uses story_ and world_, and the siege needs the map and the stage. A stage below 1 counts as
    // 1.
    LoginStoryScene(Game& its, const ViewArgs& args)
        : BaseScene(its, User::storyScene), story_(its.get<LoginStoryMgr>()), stageId_(std::max(1, args.as<int>())),
          world_(add<Node>().anchor(0, 0).size(size())), map_(addTown()),
          siege_(map_.add<Siege>(its, map_, stageId_ < LoginStoryMgr::afterBattle))
    {
        if (stageId_ >= LoginStoryMgr::afterBattle)
            for (const auto& [slot, stands] : its.get<CityMgr>().city.building_list)
                if (const BuildingBase* building = map_.getBuilding(slot))
                    siege_.burn(map_.fromWorld(building->worldPos()) + Vec2{0, 70});
        // Gloom and embers belong to the scene, not to world_, so they stay still when the world
        // shakes.
        add<Sprite>("siege_gloom").size(size()).pos(size().vec() * 0.5f);
        add<Particles>("story_embers").size(size()).pos(size().vec() * 0.5f);
        world_.onTouchFirst([](Touch&) { return false; });
        story_.siegeBegins.bind(*this, [this] { play("siege"); });
        story_.marchBegins.bind(*this, [this](const std::function<void()>& done) { march(done); });
        siege_.stoneLanded.bind(*this, [this] { shakeScreen(); });
    }

private:
    CityView& addTown()
    {
        // The town has to stand in the model before a view of it is made, and the loop below goes
        // through its buildings.
        story_.raiseTown();
        story_.callParade();
        CityView& map = world_.add<CityView>(game);
        map.removeUnlockGrass();
        for (const auto& [slot, stands] : game.get<CityMgr>().city.building_list)
            if (BuildingBase* building = map.getBuilding(slot)) {
                // What belongs to everyday play is hidden: the buildings' signs, their idle signs,
                // shopkeepers and plots. A slot may have no building in the view.
                building->getUILayer().visible(false);
                if (Node* snoring = building->child("idle"))
                    snoring->visible(false);
            }
        for (const auto& child : map.children())
            if (dynamic_cast<Shopkeeper*>(child.get()) || dynamic_cast<Plot*>(child.get()))
                child->visible(false);
        return map;
    }

    void onEnter() override
    {
        game.user.taskLog("enter_scene", 1);
        BaseScene::onEnter();
        game.device.music.playMusic("warbg");
        playStage(stageId_);
    }

    void onExit() override
    {
        // A speed cue changes the time of the whole stage, which would otherwise stay so in the
        // next scene.
        game.stage.timeFactor(1);
        BaseScene::onExit();
    }

    void playStage(int number) { play(fmt::format("stage{}", number)); }

    void play(const std::string& name)
    {
        const SequenceRow* row = game.device.tables.get<SequenceRow>().find(name);
        // A stage without a sequence is allowed and plays nothing.
        if (!row)
            return;
        for (const StoryCue& cue : row->cues)
            if (cue.at > 0)
                performWithDelay([this, &cue] { obey(cue); }, cue.at);
            else
                obey(cue);
    }

    void obey(const StoryCue& cue)
    {
        switch (cue.does) {
        case StoryCue::Does::look:
            return map_.lookAt({cue.to[0], cue.to[1]}, {.seconds = cue.seconds, .scale = cue.scale, .even = cue.even});
        case StoryCue::Does::talk:
            return talk(game, *this, {.lines = cue.lines, .dialog = guideBarDialog});
        case StoryCue::Does::tell:
            return game.events.dispatchEvent({cue.event});
        case StoryCue::Does::speed:
            return game.stage.timeFactor(cue.factor);
        case StoryCue::Does::assault:
            return siege_.startAttack();
        case StoryCue::Does::boom:
            return siege_.Boom();
        case StoryCue::Does::shake:
            // This moves nothing yet. The next stone that lands does the shaking.
            enableShake_ = true;
            return;
        case StoryCue::Does::toWall:
            return moveHeroToB2(map_);
        case StoryCue::Does::battle:
            return story_.startBattle();
        }
    }

    void march(const std::function<void()>& done)
    {
        // Who asked for the march hears of its end before the next stage begins.
        startAttackMonster(map_, [this, done] {
            if (done)
                done();
            playStage(battleStage);
        });
    }

    // One shake for each time that it is armed. Its steps sum up to nothing.
    void shakeScreen()
    {
        // Asking also disarms, so further stones don't shake the screen until another cue comes.
        if (!std::exchange(enableShake_, false))
            return;
        std::vector<ActionPtr> steps;
        // Across, 0 + 0 - 25 + 25 + 20 - 20 is 0, and upwards -30 + 10 - 30 + 10 + 60 - 20 is 0. A
        // changed step needs another to balance it, or each shake would leave the world displaced.
        for (const Vec2 by : {Vec2{0, -30}, {0, 10}, {-25, -30}, {25, 10}, {20, 60}, {-20, -20}})
            steps.push_back(moveBy(0.02, by));
        world_.run(sequence(std::move(steps)));
    }

    LoginStoryMgr& story_;
    const int stageId_;
    Node& world_;
    CityView& map_;
    Siege& siege_;
    bool enableShake_ = false;
};

}

void registerStoryScene(Features& features)
{
    features.scene<LoginStoryScene>(User::storyScene, {"city_ground*", "city_land*", "city_buildings*", "army",
                                                       "battle", "prologue", "large_MCH11"});
    features.scenes[User::storyScene].resourcesOf = [](Game& game, const ViewArgs&) {
        // The looks are read off the town, so it is raised before they are gathered. The scene
        // raises it again when it is built.
        game.get<LoginStoryMgr>().raiseTown();
        return looksOfTown(game);
    };
    features.target("func_after_prologue_battle",
                    [](Game& game, const Value&) { game.user.enterPreGuideScene(LoginStoryMgr::afterBattle); });
}

}
