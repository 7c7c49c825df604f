#pragma once

#include "game/server_action.h"
#include "guild/rules/actions.h"

namespace vq
{

// The treasure hunt. What the wheel stops at is the player's at once; it only takes its time to say so.
class GuildTreasureMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "guildTreasureMgr";
    explicit GuildTreasureMgr(Game& its);

    Observable<TreasureTries> tries;

    const Request<action::viewTreasureHunt> lotteryView;
    const Request<action::huntTreasure> lottery;
};

}
