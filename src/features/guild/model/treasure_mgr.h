#pragma once

#include "game/server_action.h"
#include "guild/rules/actions.h"

namespace vq
{

// The treasure hunt. The player has the prize as soon as the server has answered, while the wheel still turns.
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
