#include "city/rules/town.h"
#include "hero/rules/growth.h"
#include "server/features/battle/formations.h"
#include "server/features/island/islands.h"

// Whom a lord could raid without looking on.

namespace vq::server
{

namespace
{

// He stays there for as long as the raids may take.
RaidTarget targetAt(Call& call, const std::string& id, const IslandPoint& point)
{
    constexpr std::int64_t raidsLast = 1800;
    PointKeeper& keeper = call.mine<IslandKeep>().keepers.at(id);
    keeper.stays = std::max(keeper.stays, call.now() + raidsLast);
    RaidTarget target{
        .name = RaidTarget::guards, .sword = powerAt(call, id), .lv = point.lv, .reward = lootOf(call, id)};
    if (point.occupy) {
        static_cast<PlayerPicture&>(target) = *point.occupy;
        target.name = point.occupy->name, target.lv = point.occupy->lv;
        target.uid_w = keeper.uid;
    }
    return target;
}

// What the army is worth while nobody leads it. A third of that are its soldiers, as far as they are fit.
std::int64_t armyPower(Call& call)
{
    constexpr double ofHeroes = 0.6, ofSoldiers = 0.3; // at seven tenths of this it loses hardly a battle
    const std::int64_t heroes = heroesStrength(call);
    if (heroes == 0)
        return 0;
    const BattleSide army = armyOf(call, FormationProxyType::PRESET, 1, SoldierRule::ready);
    int fit = 0;
    for (const Value& team : army.teams)
        fit += team.contains("soldier") ? team["soldier"]["num"].get<int>() : 0;
    const double share = double(fit) / double(army.teams.size() * SOLDIER_MAX_NUM);
    return std::llround(double(heroes) * (ofHeroes + ofSoldiers * share));
}

RaidList targetsOf(Call& call)
{
    RaidList told{.my_sword = armyPower(call)};
    for (const auto& [id, point] : islandsOf(call).builds)
        if (!point.isMine() && (!point.occupy || point.occupy->end_safe_time <= call.now()))
            told.list[id] = targetAt(call, id, point);
    for (const auto& [kind, soldiers] : call.mine<SoldierList>())
        if (soldiers.curnum > 0)
            told.soldier[kind.substr(1)] = soldiers.curnum;
    return told;
}

}

void addAutoRaids(Actions& actions)
{
    actions.on(action::viewRaidTargets, targetsOf);
}

}
