/*
 * Keeps for each mode what is left of a player's army between battles, all in one block of his. A
 * mode's army starts empty when armyLeft is first asked for it, wearDown writes the cost of a
 * battle into it, and hired soldiers go to the mode that lookAtPool has noted last.
 */
#include "server/features/battle/army_left.h"

#include "expedition/rules/expedition.h"
#include "formation/rules/actions.h"

namespace vq::server
{

namespace
{

struct ArmiesLeft {
    static constexpr auto block = "tolls";

    std::map<int, ArmyLeft> byMode;
    FormationProxyType viewed = FormationProxyType::EXPEDITION; // whose formation he has looked at last
    static void fields(auto& f)
    {
        f("byMode", &ArmiesLeft::byMode);
        f("viewed", &ArmiesLeft::viewed);
    }
};

SoldiersBought buySoldiers(Call& call, const BuySoldiers& asked)
{
    constexpr int most = formationSlots * SOLDIER_MAX_NUM;
    const int num = asked.num;
    // At most as many at once as fill a whole formation.
    call.require(num > 0 && num <= most);
    call.pay({{"D", expeditionRules(call.tables()).soldier_unit_price}}, num);
    armyLeft(call, call.mine<ArmiesLeft>().viewed).soldiers += num;
    return {num};
}

}

bool ArmyLeft::hasFallen(const std::string& hero) const
{
    // Whoever has no entry, or none for rate_hp, counts as unhurt.
    const auto state = heroes.find(hero);
    return state != heroes.end() && state->second.value("rate_hp", 1.0) <= 0;
}

ArmyLeft& armyLeft(Call& call, FormationProxyType mode)
{
    return call.mine<ArmiesLeft>().byMode[int(mode)];
}

void lookAtPool(Call& call, FormationProxyType mode)
{
    call.mine<ArmiesLeft>().viewed = mode;
}

void wearDown(Call& call, FormationProxyType mode, const Fight& fight)
{
    ArmyLeft& army = armyLeft(call, mode);
    for (const Value& team : fight.start["campList"]["1"]) {
        const auto& became = fight.statistics.camps[0].at(team["team_pos"].get<std::size_t>());
        army.soldiers = std::max(0, army.soldiers - became.soldierDead.value_or(0));
        const Value& figures = team["property"];
        const double hp = figures["hp"].get<double>() * (1 + team.value("buff", Value::object()).value("hp", 0.0));
        // The share left from this battle is multiplied by the one he came with: 600 left of 1000
        // hp with a buff of 0.2 is 0.5, and with an hp_rate of 0.8 he keeps 0.4. A living hero
        // without residualHp counts as untouched.
        const double left = became.heroDead ? 0 : std::clamp(became.residualHp.value_or(hp) / hp, 0.0, 1.0);
        army.heroes[team["heroid"]] = {{"rate_hp", left * figures.value("hp_rate", 1.0)},
                                       {"anger", std::floor(became.residualAnger.value_or(0))}};
    }
}

void addSoldierPools(Actions& actions)
{
    actions.on(action::buyPoolSoldiers, buySoldiers);
}

}
