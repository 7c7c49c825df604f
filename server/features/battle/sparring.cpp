/*
 * Builds an enemy camp from the level in the order and pays for the battle against it. What
 * partners puts into each team's "item" comes back to pay through carried, so a win is paid with
 * what the player saw.
 */
#include "hero/rules/team.h"
#include "server/features/battle/battles.h"
#include "server/features/features.h"

// A kind of battle for tests and the tour, and the smallest example of one: five heroes of the level that b_id names.

namespace vq::server
{

namespace
{

BattleSide partners(Call& call, const BattleOrder& order)
{
    // Text that is no number gives 0, which the next check refuses.
    const int level = std::atoi(order.b_id.c_str());
    call.require(level >= 1 && level <= 110);
    BattleSide side{.name = "Sparring partners"};
    for (const auto& [slot, id] : Placement{{1, "H7"}, {2, "H13"}, {3, "H8"}, {5, "H1"}, {9, "H16"}}) {
        Hero hero = grownHero(call.tables(), id, level);
        hero.soldier_num = std::min(level, SOLDIER_MAX_NUM);
        side.teams.push_back(heroTeam(call.tables(), hero, slot));
        side.teams.back().erase("heroidu");
        side.teams.back()["item"] = Items{{"G", 10 * level}, {slot == 1 ? "EXPH1" : "MR1_1", 1}};
    }
    return side;
}

void pay(Call& call, const Fight& fight, BattleServerResult& result)
{
    // Comes before the test for a win, so lost battles are stored too.
    call.answer({{"pk_key", storeBattle(call, fight)}});
    if (!fight.won())
        return;
    // None fallen gives 3 stars, one gives 2, more give 1.
    result.star = std::max(1, 3 - fight.fallenHeroes());
    result.item_list = fight.carried();
    call.grant(result.item_list);
    for (const std::string& id : fight.heroes())
        result.hero_list[id] = heroResult(call, id);
}

}

void addSparring(Actions& actions)
{
    addBattleKind(actions, BattleType::eveDebug, {.opponent = partners, .settle = pay});
}

}
