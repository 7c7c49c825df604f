#pragma once

#include "game/server_action.h"
#include "hero/rules/requests.h"
#include "hero/rules/roster.h"

namespace vq
{

// The heroes that the player owns.
class HeroMgr final : public MgrBase
{
public:
    static constexpr const char* key = "heroMgr";
    explicit HeroMgr(Game& its);

    Heroes heroes;
    Roster roster{heroes};

    const ServerAction<FeedHero> lvUp;
};

}
