#pragma once

#include "game/server_action.h"
#include "hero/rules/hero.h"

namespace vq
{

// The heroes that the player owns.
class HeroMgr final : public MgrBase
{
public:
    static constexpr const char* key = "heroMgr";
    explicit HeroMgr(Game& its) : MgrBase(its, "app.hero.HeroMgr") { keep(heroes); }

    Heroes heroes;

    const ServerAction<FeedHero> lvUp{*this, "HeroAction.lvUp"};
};

}
