/*
 * Registers the hub's managers, its two scenes, its windows and the named targets that other
 * features use to get here. Both scenes are a HubPlace, so a caller can ask for a walk, a talk or
 * a jump without knowing which one is shown. The small scene skips the walk and goes on to what
 * would follow it.
 */
#include "hub/view/hub.h"

#include "city/view/map/city_scene.h"
#include "hub/model/hub_mgr.h"
#include "hub/model/king_gift_mgr.h"
#include "hub/view/hub_scene.h"
#include "hub/view/windows.h"

namespace vq
{

namespace
{

// The city stands in for the hub while that isn't on the device: the same dialogs and portals open, without any walk.
class MiniCamelotScene final : public CityScene, public HubPlace
{
public:
    MiniCamelotScene(Game& its, const ViewArgs& args)
        : CityScene(its, args, smallHubScene), HubPlace(static_cast<BaseScene&>(*this))
    {
    }

    void runAndTalkWithNPCById(int npc, Then onReady, bool) override
    {
        const NpcRow* person = game.device.tables.get<NpcRow>().find(std::to_string(npc));
        // An unknown id, or a person of another castle, still lets the caller go on; only the
        // dialog is left out.
        if (!person || person->castle != NpcRow::hub)
            return proceed(onReady);
        // Captured by value, because it runs after this call has returned and its arguments are
        // gone.
        const auto talk = [=, this] {
            proceed(onReady);
            showNPCDlg(npc);
        };
        performWithDelay(talk, 0.01);
    }
    void playerRunTo(int, int, Then onArrive) override { proceed(onArrive); }
    void jumpToDungeon(Then then) override { proceed(then); }
    void jumpToNpc(int npc) override { runAndTalkWithNPCById(npc, {}, false); }
    void doLordTakeSword(Then onDone) override { proceed(onDone); }
    void runToGiftWithPid(int, Then onReady, bool) override { proceed(onReady); }
};

void toDungeonEntry(Game& game, const Value& params)
{
    constexpr int normal = 1;
    const DungeonChoice choice{params.value("stage", ""), params.value("task", ""), params.value("d_type", normal)};
    goToTransferDungeon(game, [choice](HubPlace& hub) { hub.runToTransferMatrix3(choice); });
}

}

void registerHub(Features& features)
{
    features.manager<HubMgr>();
    features.manager<KingGiftMgr>(true);
    features.scene<CamelotScene>(hubScene, {"hub_floors*", "hub_things*", "hub_town*", "hub_signs*", "hub_people*"});
    // `at` throws when the city's scene isn't registered yet, so the city has to be registered
    // before the hub.
    const Features::Scene& city = features.scenes.at(User::cityScene);
    std::vector<std::string> small = city.resources;
    small.emplace_back("miniCamelotBG");
    features.scene<MiniCamelotScene>(smallHubScene, small);
    features.scenes[smallHubScene].resourcesOf = city.resourcesOf;
    registerHubWindows(features);

    features.target("func_camelot", [](Game& game, const Value& params) {
        // Whoever is in the hub already stays as he is, and the scene isn't built again.
        if (game.scenes.getScene()->getSceneId() != hubScene)
            enterCamelot(game, readRecord<HubEntry>(params).sceneType);
    });
    features.target("func_arena_npc", [](Game& game, const Value&) { goToArenaNPC(game); });
    features.target("func_dnf_npc", [](Game& game, const Value&) { goToDNFNPC(game); });
    features.target("func_dungeon_entry", toDungeonEntry);
    features.target("func_king_gift", [](Game& game, const Value& params) {
        gotoKingGiftInOtherScene(game, readWire<int>(params.value("pid", Value(0))));
    });
}

}
