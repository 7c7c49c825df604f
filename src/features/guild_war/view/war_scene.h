#pragma once

#include "game/game_scene.h"
#include "guild_war/view/war_things.h"
#include "walking/view/walking_map.h"

namespace vq
{

// The field of the guild war: the lord walks among friends and foes, takes towers, fetches blessings, and fights
// whoever he goes to. Each fight is watched as a battle, after which this scene is entered anew.
class GuildWarScene final : public GameScene
{
public:
    GuildWarScene(Game& its, const ViewArgs& args);

    WalkingMap& map() { return map_; }
    // In his camp he can change his army. Elsewhere he can only look at it.
    bool canOpenFormation() const;
    // The exits of all camps.
    void switchPortal(bool open);

protected:
    void onEnter() override;
    void onExit() override;
    void setBackgroundVisible(bool seen) override { map_.visible(seen); }

private:
    GuildWarActor* actorOf(const std::string& uid) const;
    Cell cellOf(int place) const;

    void followLords();
    void showLord(const std::string& uid, const WarField::Lord& lord);
    void followTowers();
    void followSpots();
    void takeTaps();
    bool canFight(const WarField::Lord& lord) const;
    // A tap on this area goes to an enemy who stands behind it. The area keeps it only where it belongs to a lord
    // (`uid`) whom the player can fight.
    void giveWay(Node& tapArea, const std::string& uid = {});
    void followFights();

    // Leads him there and lets him act.
    void goTo(Cell stop, std::function<void()> then);
    void leaveCamp(Cell goal);
    void attack(const std::string& uid, Cell seenAt);
    void watch(const WarFight& fight, const std::string& foe, int camp);
    void tellKill(const WarKill& kill);
    void tellCapture(int tower);

    GuildWarMgr& war_;
    WalkingMap& map_;
    std::map<int, GuildTower*> towers_;
    std::map<int, Weak<MapObject>> spots_; // blessings and guards, by place
    std::map<int, GuildWarPortal*> exits_;
    Weak<Node> capture_; // the news of a tower
};

// Puts the display over the scene.
void addWarDisplay(GuildWarScene& scene);

}
