#pragma once

#include "game/server_action.h"
#include "ranking/rules/actions.h"

namespace vq
{

// Fetches the rankings. It keeps none: the server is asked at each look.
class RankListMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "rankListMgr";
    explicit RankListMgr(Game& its);

    const Request<action::viewRanking> getRankList{*this};
};

}
