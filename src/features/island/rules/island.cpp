/*
 * Brings the player's island state in line with what the server reports: points told anew, lifted
 * fog, losses and battles. Most of it ends in IslandView, while goods other than medals go through
 * the purse or the ledger. Spy reports are completed here too, with guards built from the tables.
 */
#include "island/rules/island.h"

#include "hero/rules/team.h"
#include "island/rules/day.h"
#include "island/rules/journal.h"
#include "session/rules/session.h"

namespace vq
{

bool IslandPoint::sameHolder(const IslandPoint& other) const
{
    // The has_value comparison must come before the last part, which reads both holders as soon as
    // this one exists. change_time is left out of the comparison.
    return occupied_by == other.occupied_by && lv == other.lv && occupy.has_value() == other.occupy.has_value() &&
           (!occupy || (occupy->name == other.occupy->name && occupy->lv == other.occupy->lv));
}

void understand(Tables& tables, SpyReport& report, int guardLevel, std::int64_t now)
{
    Value order = report.hformation.is_object() ? report.hformation.value("order", Value::object()) : Value::object();
    // A bare value under a known hero's id is taken as his position, and the hero himself is built
    // at guardLevel. Entries that are already structured stay as they were told.
    if (order.is_object())
        for (auto& [id, team] : order.items())
            if (!team.is_structured() && tables.get<HeroKind>().find(id))
                team = {{"team_pos", team}, {"hero", writeRecord(lookOf(guardHero(tables, id, guardLevel)))}};
    report.defence =
        readEnemyFormation({{"hformation", {{"order", std::move(order)}}}, {"hsword", std::to_string(report.sword)}});
    report.guardLevel = guardLevel;
    // The level given is only a lower bound: with 10 given and teams at 8 and 14, the report says
    // 14.
    for (const auto& [slot, team] : report.defence.teams)
        report.guardLevel = std::max(report.guardLevel, team.lv);
    report.time = now;
}

Hero guardHero(Tables& tables, const std::string& id, int level)
{
    const auto& levels = tables.get<IslandGuard>();
    // Levels beyond the table are clamped: with 80 rows, 0 becomes 1 and 95 becomes 80. The rows
    // must be numbered from 1 without gaps for this lookup to succeed.
    const IslandGuard& row = levels.at(std::to_string(std::clamp(level, 1, int(levels.size()))));
    const HeroKind& kind = tables.get<HeroKind>().at(id);
    Hero hero = grownHero(tables, id, row.hero_lv);
    hero.quality = kind.quality, hero.star = row.star;
    hero.soldier_id = kind.soldiers(row.soldier_grade), hero.soldier_lv = row.soldier_lv;
    // Power comes last because it is computed from the hero as filled in above.
    hero.sword = heroPower(tables, hero);
    return hero;
}

void hearOfPoints(Ledger& me, const IslandNews& news, int refreshed)
{
    IslandView& island = me.mine<IslandView>();
    for (const auto& [id, point] : news.builds)
        island.builds.set(id, point);
    if (news.retain_time && refreshed == RefreshIsland::gold)
        island.coffer_refresh_time = *news.retain_time;
    else if (news.retain_time && refreshed == RefreshIsland::minerals)
        island.ore_refresh_time = *news.retain_time;
}

void liftFog(Ledger& me, const UnlockCloud& asked, const IslandNews& news)
{
    me.pay(me.need(me.table<IslandFog>().find(asked.cloud_id)).need_res);
    hearOfPoints(me, news);
}

void sufferLosses(Ledger& me, const Items& taken)
{
    auto& purse = me.mine<ActorInfo>().user_info.score;
    // Medals are kept in IslandView, everything else in the purse. Neither sinks below zero: 30
    // held and 50 taken leave 0.
    for (const auto& [id, amount] : taken)
        if (id == IslandLogRecord::medals)
            me.mine<IslandView>().medal = std::max<std::int64_t>(0, me.mine<IslandView>().medal - amount);
        else
            purse.set(id, std::max<std::int64_t>(0, purse.get(id) - amount));
}

void settleIslandBattle(Ledger& me, const std::string& point, const BattleServerResult& result, std::int64_t medals)
{
    me.grant(result.item_list);
    auto& island = me.mine<IslandView>();
    // This is the new total, not a gain, and it is taken even when the battle was lost or the
    // point isn't in sight.
    island.medal = medals;
    const IslandPoint* foe = island.builds.find(point);
    if (!foe)
        return;
    const bool overLord = foe->occupied_by == OCCUPIED_BY::eOther;
    // This stands before the check for victory, so an attack on a lord ends the protection even
    // when it fails.
    if (overLord)
        island.end_safe_time = 0; // who goes to war isn't protected
    if (!result.won())
        return;
    countVictory(me, overLord);
    // The new entry has no occupy and a change_time of 0; only the level is carried over from the
    // former holder.
    island.builds.set(point, {.occupied_by = OCCUPIED_BY::eMine, .lv = foe->lv});
}

}
