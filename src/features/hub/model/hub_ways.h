#pragma once

#include "core/record.h"
#include "game/base_scene.h"
#include "game/scene_ids.h"

// How other features lead the player into the hub, to its people and to its portals.

namespace vq
{

// Where the lord stands when he comes in.
enum class EnterPoint { normal, city, dungeon, arena, dnf };
struct HubEntry {
    EnterPoint sceneType = EnterPoint::normal;
    static void fields(auto& f) { f("sceneType", &HubEntry::sceneType); }
};

// What the campaign's map is to open at.
struct DungeonChoice {
    std::string stage;
    std::string task; // that leads there
    int type = 0;     // of the dungeon; it counts without a stage
};

// What both the hub and the reduced hub do. `then` may be empty everywhere.
class HubPlace
{
public:
    using Then = std::function<void()>;

    // Null in any other scene.
    static HubPlace* current(Game& game);

    // Leads the lord to one of the people; there `onReady` runs and the dialog opens. If that one isn't on the map,
    // only `onReady` runs.
    virtual void runAndTalkWithNPCById(int npc, Then onReady = {}, bool showFindPath = false) = 0;
    // Leads him to a cell of the hub.
    virtual void playerRunTo(int column, int row, Then onArrive) = 0;
    // He vanishes, and stands at the dungeon's portal; or beside somebody, with whom he talks.
    virtual void jumpToDungeon(Then then) = 0;
    virtual void jumpToNpc(int npc) = 0;
    // He draws the sword from its stone. Nothing can be touched until `onDone`.
    virtual void doLordTakeSword(Then onDone) = 0;
    // Leads him to a place of the king's gifts, and opens the box that stands there.
    virtual void runToGiftWithPid(int pid, Then onReady = {}, bool showFindPath = false) = 0;

    // Opens the campaign's map at once.
    void runToTransferMatrix3(const DungeonChoice& choice = {});
    // Opens somebody's dialog, wherever he stands.
    void showNPCDlg(int npc);
    // Lays a sheet over the screen that swallows all touches, and takes it away.
    void disableClick();
    void enableClick();

protected:
    explicit HubPlace(BaseScene& scene) : scene_(scene) {}
    virtual ~HubPlace() = default;

    static void proceed(const Then& then) { then ? then() : void(); }

private:
    BaseScene& scene_;
    Weak<Node> sheet_;
};

// Into the hub, or the reduced one; `entered` runs there.
void enterCamelot(Game& game, EnterPoint point = EnterPoint::normal, std::function<void(HubPlace&)> entered = {});

// These enter the hub first where that is needed.
void runAndTalkWithNPCByIdInOtherScene(Game& game, int npc, HubPlace::Then then = {}); // but not from a battle
void goToTransferTalkNPC(Game& game, int npc);
void goToTransferDungeon(Game& game, std::function<void(HubPlace&)> then);
void goToDNFDungeon(Game& game);
void gotoKingGiftInOtherScene(Game& game, int pid, HubPlace::Then then = {});
// A young lord walks there, so that he learns the way; later he is spared that.
void goToArenaNPC(Game& game, bool forced = false);
void goToDNFNPC(Game& game);

}
