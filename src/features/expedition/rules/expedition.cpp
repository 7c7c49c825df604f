/*
 * Works out the state of stages and the price and number of resets from the tables and the
 * player's progress. It keeps nothing itself.
 */
#include "expedition/rules/expedition.h"

#include "vip/rules/vip.h"

namespace vq
{

// With pass 4 and its chest closed, stages 1 to 3 are chestOpened, 4 is chestWaits and 5 is
// hidden. Opening the chest moves next() to 5, which turns toFight.
StageState stateOf(const TrailProgress& progress, int stage)
{
    if (stage > progress.next())
        return StageState::hidden;
    if (stage > progress.pass)
        return StageState::toFight;
    return stage == progress.pass && !progress.opened ? StageState::chestWaits : StageState::chestOpened;
}

const TrailRow& trailRow(Tables& tables, Trail trail)
{
    return tables.get<TrailRow>().at(trail == Trail::expedition ? "expedition" : "ancient");
}

// A section that the table lacks is the last one.
const ExpeditionStage& expeditionStage(Tables& tables, int section, int stage)
{
    const auto& stages = tables.get<ExpeditionStage>();
    // Relies on complete sections of fifteen rows: 30 rows make 2 sections, so section 7 is read
    // as 2.
    const int sections = int(stages.size()) / stagesOfATrail;
    return stages.at(fmt::format("{}_EP{}", std::clamp(section, 1, sections), stage));
}

const ExpeditionRules& expeditionRules(Tables& tables)
{
    return tables.get<ExpeditionRules>().at("all");
}

int resetsADay(Ledger& me)
{
    return expeditionRules(me.tables()).expedition_time + vipEffects(me).add_expedition_time;
}

Items resetPrice(Tables& tables, int used)
{
    const ExpeditionRules& rules = expeditionRules(tables);
    // With one free reset, used 0 costs nothing and used 1 has the price.
    return used < rules.expedition_time ? Items() : Items{{"D", rules.vip_refrsh_price}};
}

std::optional<int> levelWithMoreResets(Tables& tables, int used)
{
    // Asks for extra resets beyond the free ones: after 3 used with 1 free, a fourth needs 3 from
    // VIP.
    return getNextExpeditionTimeLv(tables, used + 1 - expeditionRules(tables).expedition_time);
}

}
