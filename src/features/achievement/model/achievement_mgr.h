#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// The lord's long-term goals. The server counts and decides; the client asks whenever it shows them.
class AchievementMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "achievementMgr";
    explicit AchievementMgr(Game& its) : ModuleBase(its) {}

    const Request<action::viewAchievements> getAchievementView{*this};
};

}
