#pragma once

#include "ui/view.h"
#include "world_boss/model/world_boss_mgr.h"
#include "world_boss/view/boss_things.h"

namespace vq
{

class WorldBossRankView;

// What stands over the giants' map: the map in small, the giant and his health, who has done how much, the ways out,
// and the rest that a lord needs after a lost fight.
class WorldBossHud final : public View
{
public:
    WorldBossHud(Game& its, WalkingMap& map);

    void build() override;

    WorldBossMapView& mapView() { return *mini_; }
    void showGiant(const BossThing& giant, bool shielded);
    void showRanks(const HarmRanks& ranks);
    Signal<> left, timeUp;

protected:
    bool onCloseView() override;

private:
    WorldBossRankView& addRanks(const char* room, const char* title, bool isPercent);
    void showRest(double until);

    WorldBossMgr& giants_;
    WalkingMap& map_;
    WorldBossMapView* mini_ = nullptr;
    WorldBossRankView *lords_ = nullptr, *guilds_ = nullptr;
};

}
