#pragma once

#include "game/game_scene.h"
#include "world_boss/model/world_boss_mgr.h"
#include "world_boss/view/boss_things.h"

namespace vq
{

class WorldBossHud;

// The Giants' Table: the plain on which all lords of the realm fight the giant who is there. Beasts shield him; a tap
// strikes, and the fight is watched before the lord comes back here.
class WorldBossScene final : public GameScene
{
public:
    WorldBossScene(Game& its, const ViewArgs& args);

    WalkingMap& map() { return map_; }
    // Somebody has struck.
    void onPlayerAttrRefresh(const BossHit& hit);

protected:
    void onEnter() override;
    void onExit() override;
    void setBackgroundVisible(bool seen) override;

private:
    void listen();
    void onLogin(const BossMapEntered& reply);
    void createBoss(const BossOnMap& boss);
    void onBossHPRefresh(const BossHealth& told);
    void onAttackBoss(const BossFight& fight);
    void updateBossInfo();
    void quitScene();
    void forceQuite(bool fallen);

    WorldBossMgr& giants_;
    WalkingMap& map_;
    WorldBossHud& hud_;
    std::map<std::string, BossThing*> bosses_;
    int number_ = 0; // the giant's
    double struckAt_ = 0;
    bool isOver_ = false; // he has been told
};

}
