/*
 * Makes whole cities at once by writing a player's records through the same rules that his own
 * actions use. The steps build on each other: found places the first buildings, grow raises the
 * castle and fills the slots, learn reads the level of the institute that grow has set, and muster
 * that of the training ground. That is why they run in this order. setToWork and beginYoung then
 * play on such a city, so that jobs are under way or losses are suffered.
 */
#include "server/features/city/prepared.h"

#include "city/rules/army.h"
#include "city/rules/attack_log.h"
#include "city/rules/town.h"
#include "city/rules/works.h"
#include "core/exp_levels.h"
#include "formation/rules/formation.h"
#include "lord/rules/growth.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/invented_lords/lords.h"
#include "session/rules/session.h"

namespace vq::server
{

namespace
{

// Puts a building where it suits best, or else on the first free slot of its type. False when there is none.
bool settle(Call& call, const std::string& kind, int lv)
{
    const Town town = townOf(call);
    const BuildingRow& row = *town.tables.building(kind);
    std::vector<int> slots = row.site;
    // The preferred sites come first in the list and the open search below takes the first that is
    // free, so a general slot is used just when no site is left.
    for (const auto& [id, slot] : town.tables.slots)
        if (slot.type == row.type)
            slots.push_back(std::stoi(id));
    // The castle's slot counts as free without being reported open.
    const auto free = std::ranges::find_if(
        slots, [&](int slot) { return !town.at(slot) && (slot == castleSlot || town.slotIsOpen(slot)); });
    if (free == slots.end())
        return false;
    // A kind without upgrades stays at level 1, whatever level was asked for.
    Building building{.build_id = kind, .build_lv = row.upgrade ? lv : 1};
    // The start lies 0, 4, 8 or 12 hours back, by slot: on slot 7 it is 3 * 4 = 12 hours.
    // Neighbouring producers therefore don't all stand at the same point.
    if (!row.effect.p_target.empty())
        building.start_time = call.now() - (*free % 4) * 4 * hour;
    if (kind == BuildId::expPool)
        building.s_t_p = call.now() - 8 * hour, building.left = 0;
    call.mine<City>().building_list.set(*free, building);
    return true;
}

void found(Call& call)
{
    using namespace BuildId;
    // A kind that finds no slot is left out without an error, as the result isn't looked at.
    for (const char* kind : {castle, wall, watchTower, diamondFactory, tavern, warChariot, fairyTower, forge})
        settle(call, kind, 1);
    City& city = call.mine<City>();
    city.queue.set(1, {.start_time = call.now(), .time = call.now()});
    city.move_need = 20;
    call.mine<ActorInfo>().s_start_time = worldOpening(call);
    // Those who are left of the siege: a troop for each of his first three heroes.
    for (const char* kind : {"S1", "S2", "S4"})
        addSoldiers(call, kind, SOLDIER_MAX_NUM);
}

// Every kind that the castle allows, a level below it, and so many producers of each kind.
void grow(Call& call, int castleLv, int producers)
{
    auto& standing = call.mine<City>().building_list;
    // Needs the castle that found has placed; it is looked up without a check.
    standing.find(castleSlot)->build_lv = castleLv;
    const Town town = townOf(call);
    for (const auto& [slot, building] : standing)
        if (slot != castleSlot && town.rowAt(slot)->upgrade)
            standing.find(slot)->build_lv = std::max(1, castleLv - 1);
    // Each round places at most one of each kind, a level lower than the round before. Castle 20
    // with five producers gives levels 19, 18, 17, 16 and 15, and no level falls below 1.
    for (int round = 0; round < producers; ++round)
        for (const auto& [id, row] : town.tables.buildings)
            if (row.lv == 1 && town.leftToBuild(row.build_id) > 0)
                settle(call, row.build_id, std::max(1, castleLv - 1 - round));
}

// Every technology that the institute allows, up to so many levels below it.
void learn(Call& call, int behind)
{
    const int institute = townOf(call).levelOf(BuildId::institute);
    std::map<std::string, int> known;
    // The table has a row for each level of a technology, so the highest row that passes wins.
    // With an institute of level 19 and 7 behind, rows that ask for up to 12 count. A technology
    // without such a row is left out.
    for (const auto& [id, row] : call.table<TechRow>())
        if (row.up_need_buildlv <= institute - behind)
            known[row.id] = std::max(known[row.id], row.lv);
    call.mine<Technologies>().tech.updateTo(std::move(known));
}

void muster(Call& call, int each)
{
    const int ground = townOf(call).levelOf(BuildId::trainingGround);
    for (const SoldierKind& kind : townOf(call).getAllSoldier()) {
        if (!kind.unlock)
            continue;
        // Higher types come in larger numbers: of type 3, 400 each becomes 400 + 1200 / 10 = 520.
        addSoldiers(call, kind.id, each + each * kind.row->type / 10);
        // Each grade costs seven levels. On a ground of level 19, grade 1 gets 16, cut to 10,
        // grade 2 gets 9, grade 3 gets 2, and grade 4 falls to -5 and is lifted to 1.
        soldiersOf(call, kind.id).lv = std::clamp(ground - 7 * (kind.row->grade - 1) - 3, 1, 10);
    }
}

void setToWork(Call& call)
{
    const Town town = townOf(call);
    const auto at = [&](const char* kind) { return town.slotOf(kind); };
    // The second queue has to be there first, as the wall and the new farm are both built at once.
    buySecondQueue(call, {});
    upgradeBuilding(call, {at(BuildId::wall), 1});
    // The slot is noted before the farm is torn down, so that the new one goes to the same place.
    const int farm = at("B6");
    demolish(call, {farm});
    addBuilding(call, {"B6", farm, 2});
    setEnd(call, JobKind::build, farm, call.now() + 240);
    trainSoldiers(call, {at("B7"), "S6", 120});
    trainSoldiers(call, {at("B8"), "S7", 40});
    // This training ends at once, so its recruits wait to be fetched while the other one still
    // runs.
    setEnd(call, JobKind::train, at("B8"), call.now());
    // The losses come before the cure, which takes up the 300 of S6; the others stay wounded.
    loseSoldiers(call, {{"S6", 300}, {"S8", 150}, {"S4", 60}});
    cureSoldiers(call, {at(BuildId::hospital), {{"S6", 300}}});
    upgradeSoldier(call, {at(BuildId::trainingGround), "S7"});
    studyTech(call, {at(BuildId::institute), "TC9"});
    useOnCity(call, {"RESG2"});
}

void beginYoung(Call& call)
{
    Lord& lord = call.mine<Lord>();
    lord.lv = 22;
    // Level and experience are stored apart, so both are set to agree.
    lord.exp = expAt(call.table<LordLevel>(), lord.lv);
    grow(call, 7, 2);
    learn(call, 4);
    muster(call, 120);
    loseSoldiers(call, {{"S1", 90}, {"S2", 45}, {"S3", 30}});
    call.grant({{"W", 9000},
                {"S", 4000},
                {"I", 2500},
                {"R", 6000},
                {"D", 400},
                {"SPD1", 4},
                {"SPDB1", 6},
                {"RES10", 3},
                {"RES12", 1}});
    IslandAttack attack{.offensive = Attacker{{.head = 3001}, "Baldric", 31, "Grey Wolves", 48200}};
    attack.res = {{"G", 124000}, {"W", 86000}, {"S", 51000}, {"I", 9400}, {"R", 12700}, {IslandAttack::medals, 3}};
    attack.is_world_protect = 1;
    call.mine<AttackLog>().set(1, attack);
}

}

void raiseCity(Call& call, const CityState& state)
{
    // Emptied first, because the steps below add to what is there: old soldiers would stay, and
    // old buildings would hold their slots.
    call.mine<City>() = {};
    call.mine<SoldierList>() = {};
    call.mine<Technologies>() = {};
    found(call);
    grow(call, state.castle, state.producers);
    learn(call, state.behind);
    muster(call, state.soldiers);
}

void addPreparedCities(Actions& actions)
{
    actions.newAccount(found);
    actions.prepared("lord60", [](Call& call) {
        ageWorld(call, 60);
        // Set again after the world has been aged, since the opening that found stored was read
        // before that.
        call.mine<ActorInfo>().s_start_time = worldOpening(call);
        grow(call, 20, 5);
        // It has room for all that he is given.
        ++call.mine<City>().building_list.find(townOf(call).slotOf(BuildId::warehouse))->build_lv;
        learn(call, 7);
        muster(call, 400);
    });
    actions.prepared("city_busy", [](Call& call) {
        call.begin("lord60");
        setToWork(call);
    });
    actions.prepared("city_young", beginYoung);
}

}
