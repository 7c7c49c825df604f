#pragma once

#include "hero/rules/team.h"
#include "server/engine/server.h"
#include "server/features/battle/battles.h"
#include "tour/visit.h"

namespace vq
{

// Lets the visit's server offer a kind of battle without its feature: one weak hero to meet, and nothing to gain unless
// the host says otherwise.
inline void standIn(Visit& visit, BattleType type, server::BattleHost host = {})
{
    if (!host.opponent)
        host.opponent = [](server::Call& call, const BattleOrder&) {
            return server::BattleSide{Value::array({heroTeam(call.tables(), grownHero(call.tables(), "H7", 5), 2)})};
        };
    if (!host.settle)
        host.settle = [](server::Call& call, const server::Fight& fight, BattleServerResult& result) {
            for (const std::string& id : fight.heroes())
                result.hero_list[id] = server::heroResult(call, id);
        };
    visit.server().extend([&](server::Actions& actions) { server::addBattleKind(actions, type, std::move(host)); });
}

}
