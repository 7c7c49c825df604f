/*
 * Writes the fights for islands into the journals of the lords concerned. A caller builds a record
 * with recordOf, or by hand from sideOf; enterJournals then adds the losses, stores the battle for
 * watching and enters the record under the stored key. Each log is a numbered map trimmed to its
 * latest entries, and a full one may hand its oldest battle's key to the new battle. tellSurvivors
 * brings the attacker's result into line with the same losses, and enterRefresh notes a change of
 * holder without a fight.
 */
#include "server/features/island/journal.h"

#include "core/keep_newest.h"
#include "lord/rules/lord.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"

namespace vq::server
{

namespace
{

bool plays(const std::string& uid)
{
    return uid != IslandLogSide::npc && !isInvented(uid);
}

// Numbers only climb, so the first key of the map is the oldest entry: after the 61st the keys run
// from 2 to 61.
void enter(IslandJournal::Log& log, IslandLogRecord record)
{
    log.records[++log.last] = std::move(record);
    keepNewest(log.records, IslandJournal::most);
}

// A full journal lets go of its oldest battle, whose place the new one takes unless somebody else remembers it.
std::string freeKey(const IslandJournal::Log& log)
{
    if (log.records.size() < IslandJournal::most)
        return {};
    const IslandLogRecord& oldest = log.records.begin()->second;
    return plays(oldest.offensive.uid) && plays(oldest.defensive.uid) ? "" : oldest.pk_key;
}

// Who isn't lost gets up again. Of the attacker it is known who is nursed; elsewhere that is whoever fell and isn't
// dead.
void addLosses(IslandLogSide& side, const Fight& fight, int camp, const ByCampAndSlot<TeamLosses>& losses)
{
    const auto known = losses.find(camp);
    for (const Value& team : fight.start["campList"][std::to_string(camp)]) {
        const int slot = team["team_pos"];
        // Camps count from 1, their statistics from 0; slots are used as they are.
        const auto& fared = fight.statistics.camps[std::size_t(camp - 1)][std::size_t(slot)];
        const std::string key = std::to_string(slot);
        if (team.contains("heroid"))
            side.d_hero[key] = {team["heroid"], fared.heroDead ? 0 : 1};
        const int fallen = fared.soldierDead.value_or(0);
        if (fallen == 0 || !team.contains("soldier"))
            continue;
        const bool isCounted = known != losses.end();
        const TeamLosses lost = isCounted && known->second.contains(slot) ? known->second.at(slot) : TeamLosses();
        // With 100 fallen and 30 dead a defender has 70 hurt. Without counted losses nobody is
        // dead, so all 100 are hurt. A counted attacker whose slot is missing has neither and gets
        // no entry.
        const int hurt = isCounted && camp == ownCamp ? lost.hurt : fallen - lost.dead;
        if (lost.dead + hurt > 0)
            side.d_soldier[key] = {soldierKindOf(team["soldier"]["id"]), lost.dead, hurt};
    }
}

// The same for who watches the battle again. He takes those for dead of whom he is told nothing, so each team is named.
Value toldOf(const IslandLogSide& side)
{
    Value teams;
    for (int slot = 1; slot <= formationSlots; ++slot) {
        const std::string key = std::to_string(slot);
        const SoldiersLost lost = side.d_soldier.contains(key) ? side.d_soldier.at(key) : SoldiersLost();
        teams[key] = {{"dead", lost.dead}, {"hurt", lost.hurt}};
    }
    return teams;
}

}

IslandLogSide sideOf(Call& call, const std::string& uid)
{
    if (uid.empty())
        return {.uid = IslandLogSide::npc, .name = IslandLogSide::npc};
    const Lord& lord = call.of<Lord>(uid);
    return {{.img = lord.img, .head = lord.head}, uid, lord.name, guildNameOf(call, uid), lord.lv, medalsOf(call, uid)};
}

IslandLogRecord recordOf(Call& call, const Fight& fight, const std::string& place, const std::string& foe)
{
    return {.time = call.now(),
            .build_id = place,
            .win = fight.statistics.winner,
            .offensive = sideOf(call, call.uid()),
            .defensive = sideOf(call, foe)};
}

std::string enterJournals(Call& call, IslandLogRecord record, Fight fight, const ByCampAndSlot<TeamLosses>& losses)
{
    addLosses(record.offensive, fight, ownCamp, losses);
    addLosses(record.defensive, fight, enemyCamp, losses);
    // The stored battle carries these, so they are set before storeBattle, and after addLosses has
    // filled both sides.
    fight.start["soldier_dead_array"] = {{"1", toldOf(record.offensive)}, {"2", toldOf(record.defensive)}};
    fight.start["lord"]["1"]["medal"] = record.offensive.medal;
    fight.start["lord"]["2"]["medal"] = record.defensive.medal;
    const std::string attacker = record.offensive.uid, defender = record.defensive.uid;
    // The key is chosen before either enter, while the record about to be dropped is still there
    // to give its own.
    record.pk_key = storeBattle(call, fight,
                                freeKey(plays(attacker) ? call.of<IslandJournal>(attacker).attacks
                                                        : call.of<IslandJournal>(defender).defences));
    if (plays(attacker))
        enter(call.of<IslandJournal>(attacker).attacks, record);
    // The attacker's copy is entered by now and keeps its loot.
    if (record.group_revenge == 1)
        record.res.clear(); // what it brings the avenger isn't taken from the robber
    if (plays(defender))
        enter(call.of<IslandJournal>(defender).defences, record);
    return record.pk_key;
}

void tellSurvivors(const Fight& fight, BattleServerResult& result)
{
    auto &own = result.soldier_dead_array[ownCamp], &others = result.soldier_dead_array[enemyCamp];
    for (int slot = 1; slot <= formationSlots; ++slot) {
        // Adds an empty entry where the result has none; what it has already stays.
        own.try_emplace(slot);
        TeamLosses& lost = others[slot];
        // 40 fallen with 10 dead leaves 30 hurt, the same sum as addLosses makes.
        lost.hurt = fight.statistics.camps[1][std::size_t(slot)].soldierDead.value_or(0) - lost.dead;
    }
}

// The new holder is read from keepers, so he must be entered there before this call.
void enterRefresh(Call& call, const std::string& point)
{
    enter(call.mine<IslandJournal>().defences,
          {.time = call.now(),
           .build_id = point,
           .refresh = 1,
           .offensive = sideOf(call, call.mine<IslandKeep>().keepers.at(point).uid),
           .defensive = sideOf(call, call.uid())});
}

}
