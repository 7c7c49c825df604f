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

    // What a victory there is to bring. The player may have asked for a new list since he sent his army out, and the
    // point needn't be in it.
    Items promisedAt(const std::string& point) const;

    // Fights for a point while the player looks at the map. `over` hears whether it was won, or nothing when it
    // couldn't take place.
    void raid(const std::string& point, Owner& owner, std::function<void(std::optional<bool> won)> over);
};

}
