/*
 * Registers the battle as a scene and tells what has to be loaded for it. The scene holds a single
 * BattleMainView, made from the BattleArgs that it is entered with. getBattleResource() reads the
 * same arguments, hands the sounds to the music device itself and returns only the atlases of the
 * heroes.
 */
#include "battle/view/battle.h"

#include "battle/view/main_view.h"
#include "battle/view/settings_views.h"
#include "game/game_scene.h"

namespace vq
{

namespace
{

// The battlefield and all that stands over it are one view.
class BattleScene final : public GameScene
{
public:
    BattleScene(Game& its, const ViewArgs& args) : GameScene(its, battleScene)
    {
        auto view = std::make_unique<BattleMainView>(game, args.as<BattleArgs>());
        view->prepare();
        addChild(std::move(view)).anchor(0, 0);
    }
};

// What every blow, skill and death may ask for.
std::vector<std::string> soundsOfBattle(Tables& tables)
{
    std::vector<std::string> sounds{"block_01",   "block_02",     "block_03",    "die_men_01",
                                    "die_men_02", "die_horse_01", "die_horse_02"};
    // Four names for each class of soldiers up to the pikeman, such as "soldier_1_atk".
    for (int type = 1; type <= static_cast<int>(sim::SoldierClass::pikeman); ++type)
        for (const char* what : {"atk", "atk2", "atked", "move"})
            sounds.push_back(fmt::format("soldier_{}_{}", type, what));
    // Effects may share a sound, so one that is already in the list isn't added again.
    for (const auto& [id, effect] : tables.get<EffectRow>())
        if (!effect.sound.empty() && std::ranges::count(sounds, effect.sound) == 0)
            sounds.push_back(effect.sound);
    return sounds;
}

// The heroes of both camps; all soldiers share one atlas. Start data that is wrong is the scene's to refuse.
std::vector<std::string> getBattleResource(Game& game, const ViewArgs& args)
{
    Tables& tables = game.device.tables;
    std::vector<std::string> atlases, sounds = soundsOfBattle(tables);
    // A copy, because [] adds a null for a missing key when the Value isn't const, and the
    // arguments must stay as they are. Without a campList the loop then runs over nothing.
    Value start = args.as<BattleArgs>().start;
    for (Value& camp : start.is_object() ? start["campList"] : start)
        for (Value& team : camp)
            if (team.is_object() && team["heroid"].is_string()) {
                atlases.push_back(modelOf(tables, team["heroid"], true));
                sounds.push_back(voiceOf(tables, team["heroid"]));
            }
    std::erase(atlases, "");
    std::erase(sounds, "");
    game.device.music.loadBattleMusic(sounds);
    return atlases;
}

}

void registerBattle(Features& features)
{
    features.scene<BattleScene>(battleScene, {"battle", "battle_lands", "army", "heroes", "skills"});
    features.scenes[battleScene].resourcesOf = getBattleResource;
    registerBattleSettings(features);
}

}
