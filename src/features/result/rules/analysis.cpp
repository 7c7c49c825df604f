/*
 * Puts together what is known of a finished battle into one report per camp and team, and works
 * out the timetable of a victory's parts. The facts come from three places that may each be
 * incomplete: the start data, the result and the statistics of the battle as it was watched.
 * analyse reads them, picks a source for each value and hands the teams' losses out one by one
 * through takeLosses. The small structs at the top read the extra fields that the same start data
 * may carry.
 */
#include "result/rules/analysis.h"

#include "arena/rules/arena.h"

namespace vq
{

namespace
{

struct Level {
    int lv = 1;
    static void fields(auto& f) { f("lv", &Level::lv); }
};

struct ToldLord {
    std::string npc_id;
    std::optional<int> rank;

    static void fields(auto& f)
    {
        f("npc_id", &ToldLord::npc_id, orZero);
        f("rank", &ToldLord::rank);
    }
};

// Read from the same value as the battle's start data. Its output is used only when the result has
// none.
struct Told {
    std::map<int, ToldLord> lord;
    ByCampAndSlot<double> output;

    static void fields(auto& f)
    {
        f("lord", &Told::lord);
        f("output", &Told::output);
    }
};

// A team without a property counts as level 1, as does a property that doesn't name a level.
int levelIn(const std::optional<Value>& property)
{
    return property ? readWire<Level>(*property).lv : 1;
}

// What others tell may be more than any whole number.
std::int64_t wholeDamage(double told)
{
    // The clamp comes before the conversion because turning a double outside the range of int64
    // into one is undefined. So 3e20 becomes 10^15, and -5 becomes 0.
    return std::int64_t(std::clamp(told, 0.0, 1e15));
}

double outputOf(const ByCampAndSlot<double>& all, int camp, int slot)
{
    // Both levels are asked for before at, which throws on a missing key. An unknown camp or slot
    // counts as no damage.
    return all.contains(camp) && all.at(camp).contains(slot) ? all.at(camp).at(slot) : 0;
}

// Whether a battle of this type costs the camp soldiers. A duel doesn't.
bool costsSoldiers(Tables& tables, std::optional<BattleType> type, int camp)
{
    const FightingReport* report = type ? fightingReport(tables, *type) : nullptr;
    const LossShares shares = !report ? LossShares() : camp == ownCamp ? report->attacker : report->defender;
    return shares.dead + shares.hurt > 0;
}

// Takes out what the server says that a team has lost. Losses that name a kind of soldiers may stand under any slot.
TeamLosses takeLosses(std::map<int, TeamLosses>& told, const sim::BattleTeamRecord& team, const TeamLosses& fallback)
{
    // The entry under the team's own slot goes first, if it names no kind or this one. Otherwise
    // the first entry that names this kind is taken. With slot 2 naming kind A and slot 5 naming
    // kind B, a team of B at slot 2 gets the entry of slot 5. The entry is extracted, so no second
    // team can be given the same losses.
    const std::string kind = soldierKindOf(team.soldier.id);
    const auto isHis = [&](const auto& entry) { return entry.second.soldier_id.value_or(kind) == kind; };
    auto found = told.find(team.teamPos);
    if (found == told.end() || !isHis(*found))
        found = std::ranges::find_if(told, [&](const auto& entry) { return entry.second.soldier_id && isHis(entry); });
    return found == told.end() ? fallback : told.extract(found).mapped();
}

}

DamageAnalysis analyse(Tables& tables, const Value& start, const BattleServerResult& result,
                       const sim::BattleStatistics& seen, int watchedFrom)
{
    const sim::BattleStartData data = start.contains("campList") ? sim::readStartData(start) : sim::BattleStartData();
    auto told = start.is_object() ? readWire<Told>(start) : Told();
    // One source is taken as a whole. If the result tells the damage of just one team, the others
    // count as 0, even if the start data knows theirs.
    const ByCampAndSlot<double>& output = result.output.empty() ? told.output : result.output;
    // Where the server tells of no losses, those are dead who were seen to fall. Not so in the player's own camp,
    // unless it was a duel: there it means that he has lost nobody, as after an easy victory.
    const auto lost = result.soldier_dead_array.find(watchedFrom);
    const bool isCounted = lost != result.soldier_dead_array.end() &&
                           (!lost->second.empty() || costsSoldiers(tables, result.pk_type, watchedFrom));
    // A stored battle may not say who won.
    const int winner =
        result.info.is_object() && !result.info.contains("win") && seen.winner != 0 ? seen.winner : result.win;

    DamageAnalysis analysis;
    // A copy, since takeLosses removes what it hands out and the result is const.
    ByCampAndSlot<TeamLosses> fallen = result.soldier_dead_array;
    for (const int camp : {ownCamp, enemyCamp}) {
        // The camp that is watched goes to index 0 whatever its number, so readers of the report
        // needn't know the side.
        const bool isOwn = camp == watchedFrom;
        CampReport& report = analysis.camps[isOwn ? 0 : 1];
        // One of the two camps is marked as winner in any case: a winner other than ownCamp, even
        // 0, counts for the enemy.
        report.won = (winner == ownCamp) == (camp == ownCamp);
        if (result.pk_type == BattleType::pvpArena && !told.lord[camp].npc_id.empty())
            report.nameKey = arenaNpcName(tables, told.lord[camp].rank);
        else if (result.names.contains(camp))
            report.name = result.names.at(camp);
        else
            report.nameKey = isOwn ? "word_ourIn" : "word_enemyIn";

        for (const sim::BattleTeamRecord& team : data.camps[camp - 1]) {
            const auto& did = seen.camps[std::size_t(camp - 1)].at(std::size_t(team.teamPos));
            const std::int64_t damage =
                wholeDamage(output.empty() ? did.output.value_or(0) : outputOf(output, camp, team.teamPos));
            // Only a fallback for takeLosses. The watched camp gets 0 when its losses are counted;
            // the other camp keeps what was seen.
            const TeamLosses seenToFall{.dead = isOwn && isCounted ? 0 : did.soldierDead.value_or(0)};
            const int soldierLevel = levelIn(team.soldier.property);
            // Soldiers without a hero lend the team their level. The soldiers' damage is capped by
            // the team's, so the hero's part, h_damage less s_damage, can't be negative.
            report.teams.push_back({.heroid = team.heroid,
                                    .lv = team.heroid.empty() ? soldierLevel : levelIn(team.property),
                                    .star = team.star.value_or(0),
                                    .military_lv = team.militaryLv.value_or(0),
                                    .soldier_id = soldierKindOf(team.soldier.id),
                                    .soldier_lv = soldierLevel,
                                    .num = team.soldier.num,
                                    .losses = takeLosses(fallen[camp], team, seenToFall),
                                    .h_damage = damage,
                                    .s_damage = std::min(damage, wholeDamage(did.soldier.value_or(0)))});
            analysis.h_total_damage = std::max(analysis.h_total_damage, damage);
        }
    }
    return analysis;
}

VictoryTimes victoryTimes(int heroes, bool levelUp, int drops)
{
    // For 3 heroes, a level gained and 2 drops: arrival is 0.54 + 0.218 + 0.2 = 0.958, the drops
    // begin at 0.8 + 0.958 + 1.3 = 3.058, and the buttons come at 3.058 + 0.6 + 0.4 = 4.058.
    // Without heroes arrival stays 0, and the drops begin at 0.8.
    VictoryTimes times;
    if (heroes > 0)
        times.arrival = VictoryTimes::betweenHeroes * heroes + VictoryTimes::wayOf(heroes - 1) + 0.2;
    times.drops = VictoryTimes::heroes + times.arrival + (levelUp ? 1.3 : 0);
    times.buttons = times.drops + VictoryTimes::betweenDrops * drops + 0.4;
    return times;
}

}
