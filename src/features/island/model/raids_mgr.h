#pragma once

#include "game/server_action.h"
#include "island/rules/actions.h"

namespace vq
{

// The raids that run by themselves: whom the player can raid, whom he has chosen, and each raid.
class IslandRaidsMgr final : public MgrBase
{
public:
    static constexpr const char* key = "islandRaids";
    static constexpr const char *selectView = "app.View.resIsland.ResAutoAttackSelectView",
                                *runView = "app.View.resIsland.ResAutoBattleUIView";
    explicit IslandRaidsMgr(Game& its);

    // Those who are weak enough. All of them are chosen at first.
    Observable<RaidList> targets;
    std::set<std::string> chosen;
    const Request<action::viewRaidTargets> rush;

    // Fights for a point while the player looks at the map. `over` hears whether it was won, or nothing when it
    // couldn't take place.
    void raid(const std::string& point, Owner& owner, std::function<void(std::optional<bool> won)> over);
};

}
