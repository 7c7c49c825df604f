#pragma once

#include "game/game_scene.h"
#include "hub/model/hub_ways.h"
#include "hub/view/happenings.h"

namespace vq
{

// The hub: the town of Camelot, where the lord walks among other players, talks to its people, finds the king's gifts
// and takes the portals to the campaign and home.
class CamelotScene final : public GameScene, public HubPlace
{
public:
    CamelotScene(Game& its, const ViewArgs& args);

    WalkingMap& map() { return map_; }

    void runAndTalkWithNPCById(int npc, Then onReady, bool showFindPath) override;
    void playerRunTo(int column, int row, Then onArrive) override;
    void jumpToDungeon(Then then) override;
    void jumpToNpc(int npc) override;
    void doLordTakeSword(Then onDone) override;
    void runToGiftWithPid(int pid, Then onReady, bool showFindPath) override;
    // Leads the lord to a portal, by its key, and through it.
    void runAndTalkWithPortal(const std::string& key, const DungeonChoice& choice = {}, bool showFindPath = false);

protected:
    void onEnter() override;
    void onExit() override;
    void setBackgroundVisible(bool seen) override;

private:
    void initPeopleAndPortals();
    void initGift();
    void initRobots();
    void takeTaps();
    Cell startCell(EnterPoint point) const;
    std::optional<Cell> giftCell(int pid) const;
    // `then` follows at once when he stands within so many squared cells of it.
    void goTo(Cell stop, int near, bool showFindPath, Then then);
    void transfer(Cell to, Then then);
    void tellWhereHeStands();

    WalkingMap& map_;
    std::map<int, CamelotNPC*> people_;
    std::map<std::string, CamelotPortal*> portals_;
    std::map<int, CamelotGif*> gifts_;
    CamelotLostSword* stone_ = nullptr; // only during the tutorial
    Weak<SwordCeremony> ceremony_;
    std::optional<Cell> setOutFrom_; // where he stood when the campaign's portal fetched him
    Hold covered_;
};

}
