#include "server/features/island/islands.h"

#include "city/rules/town.h"
#include "hero/rules/team.h"
#include "island/rules/day.h"
#include "server/features/battle/formations.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/journal.h"

namespace vq::server
{

namespace
{

constexpr std::int64_t battleMayLast = 3600;

bool isGold(Call& call, const std::string& id)
{
    return call.table<IslandProduce>().at(id).is_type == IslandType::eGold;
}

// The guards of a lord who plays stand on his own map, as he has posted them.
const PointKeeper& guardsAt(Call& call, const std::string& id)
{
    const PointKeeper& here = call.mine<IslandKeep>().keepers.at(id);
    if (here.uid.empty() || isInvented(here.uid))
        return here;
    const auto& his = call.of<IslandKeep>(here.uid).keepers;
    const auto there = his.find(id);
    return there == his.end() || !there->second.uid.empty() ? here : there->second;
}

BattleSide guardSide(Call& call, const std::string& id)
{
    BattleSide side;
    const PointKeeper& keeper = guardsAt(call, id);
    for (const auto& [slot, hero] : keeper.guards)
        side.teams.push_back(heroTeam(call.tables(), guardHero(call.tables(), hero, keeper.level), slot));
    return side;
}

// What the castle of a lord like the player takes in within so many hours.
std::int64_t harvestOf(Call& call, std::string_view letter, double hours)
{
    static const std::map<std::string_view, std::string_view> producers{
        {"W", "B3"}, {"S", "B4"}, {"I", "B5"}, {"R", "B6"}, {"G", "B11"}};
    const int level = std::max(1, townOf(call).castleLv());
    const BuildingRow& row = call.table<BuildingRow>().at(fmt::format("{}_{}", producers.at(letter), level));
    return std::llround(row.effect.p_speed * 3600 * hours);
}

// ---- A battle of the player's

BattleSide meetAt(Call& call, const BattleOrder& order)
{
    const IslandPoint& point = call.need(islandsOf(call).builds.find(order.b_id));
    call.require(!point.isMine(), "island_point_yours");
    call.require(!point.occupy || point.occupy->end_safe_time <= call.now(), "Territory_defense_6");
    PointKeeper& keeper = call.mine<IslandKeep>().keepers.at(order.b_id);
    keeper.stays = std::max(keeper.stays, call.now() + battleMayLast);
    return defenceOf(call, order.b_id);
}

// The islands tell whose losses they are.
void nameFallen(const Fight& fight, std::map<int, TeamLosses>& losses)
{
    for (const Value& team : fight.start["campList"]["1"])
        if (const auto lost = losses.find(team["team_pos"]); lost != losses.end() && team.contains("soldier"))
            lost->second.soldier_id = soldierKindOf(team["soldier"]["id"]);
}

void settle(Call& call, const Fight& fight, BattleServerResult& result)
{
    nameFallen(fight, result.soldier_dead_array[ownCamp]);
    const std::string& id = fight.order.b_id;
    const std::string foe = call.mine<IslandKeep>().keepers.at(id).uid;
    IslandLogRecord record = recordOf(call, fight, id, foe);
    for (const std::string& hero : fight.heroes())
        result.hero_list[hero] = heroResult(call, hero);
    std::int64_t medals = 0;
    if (fight.won()) {
        result.item_list = lootOf(call, id);
        medals = foe.empty() ? medalsOverGuards : medalsOverLord;
        record.res = result.item_list;
        record.res[IslandLogRecord::medals] = medals;
    }
    tellSurvivors(fight, result);
    enterJournals(call, record, fight, result.soldier_dead_array);
    if (!foe.empty() && !isInvented(foe))
        call.as(foe, [&, attacker = call.uid()](Call& loser) {
            sufferAttack(loser, attacker, isGold(loser, id) ? "" : id, fight, result.item_list);
        });
    if (!foe.empty())
        call.mine<IslandKeep>().feuds = true;
    if (fight.won())
        letGrumble(call, foe);
    call.note("isres_atk", fight.won() ? "win" : "lose");
    const std::int64_t now = call.mine<IslandView>().medal + medals;
    settleIslandBattle(call, id, result, now);
    if (fight.won())
        takeHold(call, id);
    call.answer({{"medal", now}});
}

}

BattleSide defenceOf(Call& call, const std::string& id)
{
    const std::string uid = call.mine<IslandKeep>().keepers.at(id).uid;
    BattleSide side = uid.empty() || !isGold(call, id)
                          ? guardSide(call, id)
                          : call.as(uid, [](Call& holder) { return armyOf(holder, FormationProxyType::DEFENCE); });
    if (!uid.empty()) {
        showAs(side, call.of<Lord>(uid));
        side.lord["medal"] = medalsOf(call, uid);
    }
    side.lord["is_npc"] = uid.empty();
    side.lord["sword"] = powerAt(call, id);
    return side;
}

void showAs(BattleSide& side, const Lord& lord)
{
    side.name = lord.name;
    side.lord.update({{"name", lord.name}, {"lv", lord.lv.get()}, {"img", lord.img}, {"head", lord.head.get()}});
}

std::int64_t powerAt(Call& call, const std::string& id)
{
    if (const std::string uid = call.mine<IslandKeep>().keepers.at(id).uid; !uid.empty() && isGold(call, id))
        return powerAtHome(call, uid);
    std::int64_t power = 0;
    const PointKeeper& keeper = guardsAt(call, id);
    for (const auto& [slot, hero] : keeper.guards)
        power += guardHero(call.tables(), hero, keeper.level).sword;
    return power;
}

std::int64_t powerAtHome(Call& call, const std::string& uid)
{
    const auto defence = [](Call& his) { return powerIn(his, armyOf(his, FormationProxyType::DEFENCE)); };
    return isInvented(uid) ? heroesOf(call, uid) : call.as(uid, defence);
}

// Guards have what their point yields, a lord some of everything.
Items lootOf(Call& call, const std::string& id)
{
    const std::string uid = call.mine<IslandKeep>().keepers.at(id).uid;
    if (uid.empty() || !isGold(call, id)) {
        const std::string letter(letterOf(call.table<IslandProduce>().at(id).is_type));
        return {{letter, harvestOf(call, letter, 3)}};
    }
    // A lord who plays can't lose what he hasn't got.
    const std::optional<Items> open = isInvented(uid) ? std::nullopt : std::optional(call.as(uid, openStores));
    Items loot;
    for (const std::string letter : resourceLetters) {
        const std::int64_t amount = harvestOf(call, letter, 1);
        loot[letter] = !open ? amount : open->contains(letter) ? std::min(amount, open->at(letter)) : 0;
    }
    std::erase_if(loot, [](const auto& it) { return it.second == 0; });
    return loot;
}

void addIslandBattles(Actions& actions)
{
    addBattleKind(actions, BattleType::pveRes, {.opponent = meetAt, .settle = settle});
}

}
