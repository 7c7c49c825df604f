/*
 * Runs battles from the order to the settled result. One that isn't fought byServer takes two
 * requests: attackPreInfo builds its start data and keeps it as the player's OpenBattle, and
 * attack takes it out again, fights it or judges the player's record, works out the losses and
 * lets the host of this type settle. Kinds fought byServer do all of it within attack. The hosts
 * that addBattleKind registers and the tables of the simulation lie in one Hosts, which the
 * requests share. Through storeBattle a fight can be kept, to be played back by its key.
 */
#include "server/features/battle/battles.h"

#include "battle/rules/actions.h"
#include "city/rules/town.h"
#include "core/digest.h"
#include "formation/rules/actions.h"
#include "server/engine/actions.h"
#include "server/features/battle/formations.h"
#include "sim/battle.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

constexpr std::int64_t battleLife = 3600; // seconds from its start, with room for long pauses
constexpr std::size_t seeds = 1'000'000;

struct Hosts {
    std::map<BattleType, BattleHost> byType;
    std::optional<sim::BattleTables> tables; // read for the first battle

    const BattleHost& of(Call& call, BattleType type) const
    {
        const auto host = byType.find(type);
        if (host == byType.end())
            call.refuse();
        return host->second;
    }
};

// The one battle that a player has begun; the next takes its place.
struct OpenBattle {
    static constexpr auto block = "openBattle";

    BattleOrder order;
    std::string start; // as exact text, so that the same numbers are fought with
    std::int64_t expires = 0;

    static void fields(auto& f)
    {
        f("order", &OpenBattle::order);
        f("start", &OpenBattle::start);
        f("expires", &OpenBattle::expires);
    }
};

struct StoredBattle {
    static constexpr auto block = "storedBattle";
    Value pk_data;
    static void fields(auto& f) { f("pk_data", &StoredBattle::pk_data); }
};
// A stored battle has an owner of its own, made from its key, so it can be found without knowing
// who fought it.
std::string ownerOfStored(const std::string& key)
{
    return "battle " + key;
}

struct OfType {
    std::optional<BattleType> pk_type, type;
    std::string attack_json, pk_key;

    // pk_type goes before type, and a request with neither means pvpArena.
    BattleType either() const { return pk_type.value_or(type.value_or(BattleType::pvpArena)); }

    static void fields(auto& f)
    {
        f("pk_type", &OfType::pk_type);
        f("type", &OfType::type);
        f("attack_json", &OfType::attack_json);
        f("pk_key", &OfType::pk_key);
    }
};

BattleOrder readOrder(Call& call, BattleType type, const std::optional<BattleKind::Fields>& fields)
{
    auto order = call.read<BattleOrder>(fields ? asOrderFields(*fields, call.params()) : call.params());
    // Set after reading, so that the type by which the caller chose host and kind holds, whatever
    // the fields say.
    order.battle_type = type;
    return order;
}

Value startData(Call& call, const BattleHost& host, BattleOrder& order)
{
    const BattleKind& kind = battleKind(call.tables(), order.battle_type);
    // A formation sent along is saved before any army is built, so this battle already uses it. It
    // is then taken out of the order, which attackPreInfo keeps.
    if (const auto formation = formationIn(kind, order)) {
        saveFormation(call, *formation);
        order.form_json.reset();
    }
    const BattleSide enemy = host.opponent(call, order);
    const SoldierRule soldiers = kind.formation == FormationProxyType::PRESET  ? SoldierRule::ready
                                 : kind.formation == FormationProxyType::ARENA ? SoldierRule::fixed
                                                                               : SoldierRule::full;
    const BattleSide own =
        host.army ? host.army(call, order) : armyOf(call, kind.formation, order.form.value_or(1), soldiers);
    if (!host.army)
        requireRoom(call, own.teams.size());
    return startOf(order.battle_type, own, enemy, 1 + Call::roll(seeds));
}

sim::BattleStatistics fightOut(Call& call, Hosts& hosts, const Value& start, bool autoSkills = false)
{
    if (!hosts.tables)
        hosts.tables.emplace([&](std::string_view name) { return call.tables().rows(name); });
    sim::Battle battle(*hosts.tables, sim::readStartData(start));
    while (!battle.state().over) {
        if (autoSkills)
            battle.autoBattle();
        battle.mainLoop();
    }
    return battle.state().statistics;
}

// Without what only a screen knows.
Value comparable(Value record)
{
    record.erase("time");
    record.erase("fps");
    record["replay"].erase("is_mb");
    return record;
}

// Fights with the uses of skills that the player's record names, and refuses unless it comes to the same.
void judge(Call& call, Hosts& hosts, Fight& fight, const std::string& text)
{
    constexpr auto disagrees = "battle_record_refused";
    try {
        // A DataError on the way leads to the same refusal as a record that differs.
        const Value claimed = parseOutside(text);
        call.require(claimed.is_object() && claimed.value("replay", Value()).is_object(), disagrees);
        // The simulation gets the uses of skills with the start data, so they go in before the
        // fight.
        fight.start["replay"] = claimed["replay"];
        fight.statistics = fightOut(call, hosts, fight.start);
        const Value own = sim::writeStatistics(fight.statistics);
        call.require(comparable(own) == comparable(claimed), disagrees);
        // From here on the server's own replay counts, since the claimed one may differ in is_mb,
        // which comparable leaves out.
        fight.start["replay"] = own["replay"];
    } catch (const DataError&) {
        call.refuse(disagrees);
    }
}

// A team's losses are rounded; the hospital's beds go to the lower slots first.
std::map<int, TeamLosses> lossesOf(const sim::BattleStatistics::Camp& camp, const LossShares& shares, int beds)
{
    std::map<int, TeamLosses> losses;
    for (int slot = 1; slot <= formationSlots; ++slot) {
        const int fallen = camp[std::size_t(slot)].soldierDead.value_or(0);
        // Both shares are cut to what is left, or rounding could lose more than have fallen: 1
        // fallen with shares of 0.5 and 0.5 rounds to 1 dead and 1 wounded, and the cut makes the
        // wounded 0.
        const int dead = std::min(fallen, int(std::lround(fallen * shares.dead)));
        const int wounded = std::min(fallen - dead, int(std::lround(fallen * shares.hurt)));
        // Of 101 fallen with shares of 0.3 and 0.5, 30 die and 51 are wounded. With 20 beds the
        // entry becomes 61 lost, 20 nursed and 31 wounded without a bed, who are part of the 61.
        // The other 20 fallen appear nowhere, and the next slot finds no bed.
        const int nursed = std::min(wounded, beds);
        beds -= nursed;
        if (dead + wounded > 0)
            losses[slot] = {dead + wounded - nursed, nursed, wounded - nursed};
    }
    return losses;
}

BattleServerResult resultOf(Call& call, const Fight& fight)
{
    BattleServerResult result{.win = fight.statistics.winner,
                              .names = readRecord<std::map<int, std::string>>(fight.start["names"]),
                              .pk_type = fight.order.battle_type};
    // Camps count from 1 in the result and from 0 in the statistics. A slot without output gets no
    // entry.
    for (const int camp : {ownCamp, enemyCamp})
        for (int slot = 1; slot <= formationSlots; ++slot)
            if (const auto& output = fight.statistics.camps[std::size_t(camp - 1)][std::size_t(slot)].output)
                result.output[camp][slot] = std::floor(*output);

    if (const FightingReport* report = fightingReport(call.tables(), fight.order.battle_type)) {
        const Town town = townOf(call);
        const int beds = std::max(0, town.hospitalBeds() - town.woundedSoldiers());
        // A copy, because the effect is this player's alone. A dead share of 0.2 with an effect of
        // 0.1 becomes 0.18; those spared aren't added to the wounded.
        LossShares own = report->attacker;
        own.dead *= 1 - vipEffects(call).dead;
        // Before there is a hospital all wounds are light, or a beginner's few soldiers would die of them.
        if (town.hospitalBeds() == 0)
            own.hurt = 0;
        result.soldier_dead_array[ownCamp] = lossesOf(fight.statistics.camps[0], own, beds);
        // With INT_MAX beds the enemy has no wounded who go without one.
        result.soldier_dead_array[enemyCamp] = lossesOf(fight.statistics.camps[1], report->defender, INT_MAX);
    }
    return result;
}

Value attackPreInfo(Call& call, Hosts& hosts)
{
    const BattleType type = call.read<OfType>().either();
    const BattleKind& kind = battleKind(call.tables(), type);
    call.require(kind.fought != BattleKind::Fought::byServer);
    BattleOrder order = readOrder(call, type, kind.start);
    Value start = startData(call, hosts.of(call, type), order);
    call.mine<OpenBattle>() = {order, sim::writeExact(start), call.now() + battleLife};
    return start;
}

Fight takeOpenBattle(Call& call, const BattleKind& kind, const BattleOrder& named)
{
    // Taken out at once, so that a battle is ended only once: a second request finds an expires of
    // 0, which lies before now.
    const OpenBattle open = std::exchange(call.mine<OpenBattle>(), {});
    // Only what endParams picks has to agree; the fight goes on with the order from the start.
    call.require(call.now() < open.expires && endParams(kind, open.order) == endParams(kind, named), "battle_expired");
    return {open.order, Value::parse(open.start)};
}

Value attack(Call& call, Hosts& hosts)
{
    const auto asked = call.read<OfType>();
    const BattleHost& host = hosts.of(call, asked.either());
    const BattleKind& kind = battleKind(call.tables(), asked.either());
    Fight fight{readOrder(call, asked.either(), kind.end)};
    if (kind.fought == BattleKind::Fought::byServer)
        fight.start = startData(call, host, fight.order);
    else
        fight = takeOpenBattle(call, kind, fight.order);
    if (kind.fought == BattleKind::Fought::onScreen)
        judge(call, hosts, fight, asked.attack_json);
    else
        fight.statistics = fightOut(call, hosts, fight.start);

    BattleServerResult result = resultOf(call, fight);
    // Only in these battles has the player not yet got the start data from attackPreInfo.
    if (kind.fought == BattleKind::Fought::byServer)
        result.replay_data = fight.start;
    // Needs the losses that resultOf has worked out, and comes before the host settles, who finds
    // them already taken.
    if (kind.formation == FormationProxyType::PRESET)
        sufferLosses(call, fight.start, result);
    call.note("battle", fight.won() ? "win" : "lose");
    host.settle(call, fight, result);
    return writeRecord(result);
}

Value playBack(Call& call, Hosts& hosts)
{
    const auto asked = call.read<OfType>();
    const BattleHost& host = hosts.of(call, asked.either());
    // A key that the host names goes before the one in the request.
    const Value& stored =
        call.of<StoredBattle>(ownerOfStored(host.storedKey ? host.storedKey(call) : asked.pk_key)).pk_data;
    // A key under which nothing was stored has no object here.
    call.require(stored.is_object(), "battle_not_stored");
    return {{"pk_data", stored}};
}

Value enemyFormation(Call& call, Hosts& hosts)
{
    const BattleHost& host = hosts.of(call, call.read<OfType>().either());
    return call.need(host.scout ? &host.scout : nullptr)(call);
}

}

std::vector<std::string> Fight::heroes() const
{
    std::vector<std::string> ids;
    for (const Value& team : start["campList"]["1"])
        if (team.contains("heroid"))
            ids.push_back(team["heroid"]);
    return ids;
}

int Fight::fallenHeroes() const
{
    return int(std::ranges::count_if(statistics.camps[0], [](const auto& team) { return team.heroDead.has_value(); }));
}

Items Fight::carried() const
{
    Items all;
    // Reads the start data, so it is what the enemy brought, whoever won; the same id in several
    // teams is added up.
    for (const Value& team : start["campList"]["2"])
        for (const auto& [id, count] : team.value("item", Items()))
            all[id] += count;
    return all;
}

Value startOf(BattleType type, const BattleSide& own, const BattleSide& enemy, std::size_t seed)
{
    Value names{{"1", own.name}};
    // An enemy without a name is left out, so the names that resultOf reads have no empty entry
    // for him.
    if (!enemy.name.empty())
        names["2"] = enemy.name;
    return {{"campList", {{"1", own.teams}, {"2", enemy.teams}}},
            {"lord", {{"1", own.lord}, {"2", enemy.lord}}},
            {"names", names},
            {"seed", seed},
            {"pk_type", type}};
}

Value scoutReport(const BattleSide& side, std::int64_t power)
{
    Value order = Value::object();
    for (const Value& team : side.teams) {
        Value hero{{"id", team["heroid"]}, {"hero_pos", team["hero_pos"]}, {"lv", team["property"]["lv"]}};
        if (team.contains("soldier")) {
            hero["soldier_id"] = soldierKindOf(team["soldier"]["id"]);
            hero["soldier_num"] = team["soldier"]["num"];
        }
        order[std::to_string(team["team_pos"].get<int>())] = {{"team_pos", team["team_pos"]}, {"hero", hero}};
    }
    return {{"hformation", {{"order", order}}}, {"hsword", std::to_string(power)}};
}

HeroResult heroResult(Call& call, const std::string& id)
{
    const Hero& hero = call.need(call.mine<Heroes>().had.find(id));
    return {.id = id, .lv = hero.lv, .military_lv = hero.military_lv, .exp = hero.exp, .sword = hero.sword};
}

std::string storeBattle(Call& call, const Fight& fight, std::string key)
{
    if (key.empty())
        key = randomHex(12);
    // Copies the start data with the replay that it holds by then, so the fight must be over
    // first. A key already in use gets its content replaced.
    Value& stored = call.of<StoredBattle>(ownerOfStored(key)).pk_data = fight.start;
    stored["win"] = fight.statistics.winner;
    return key;
}

AutoFight autoFightOf(Actions& actions)
{
    // A plain pointer: a host may keep this function, and since the actions keep the hosts, a shared one would never be
    // freed.
    return [hosts = actions.common<Hosts>().get()](Call& call, Value start) {
        Fight fight{.start = std::move(start)};
        // Nobody plays here, so the skills are used automatically. Their replay then goes into the
        // start data, so that the same fight can be shown again.
        fight.statistics = fightOut(call, *hosts, fight.start, true);
        fight.start["replay"] = sim::writeStatistics(fight.statistics)["replay"];
        return fight;
    };
}

void addBattleKind(Actions& actions, BattleType type, BattleHost host)
{
    actions.common<Hosts>()->byType[type] = std::move(host);
}

void addBattles(Actions& actions)
{
    const auto on = [&actions](const Agreed<Value, Value>& action, Value (*step)(Call&, Hosts&)) {
        // The host is looked up at each request, so kinds may still be added after this. These
        // handlers also keep the Hosts alive to which autoFightOf merely points.
        actions.on(action, [hosts = actions.common<Hosts>(), step](Call& call) { return step(call, *hosts); });
    };
    on(action::beginBattle, attackPreInfo);
    on(action::endBattle, attack);
    on(action::viewStoredBattle, playBack);
    on(action::scoutEnemy, enemyFormation);
}

}
