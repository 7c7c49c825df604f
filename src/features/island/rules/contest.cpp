/*
 * Tells which rank a merit has reached and sells the player protection, with thresholds and prices
 * read from the tables.
 */
#include "island/rules/contest.h"

#include "island/rules/island.h"

namespace vq
{

int meritRank(Tables& tables, std::int64_t merit)
{
    int reached = 0;
    // Every row is tested and the highest match kept, so the order of the string keys doesn't
    // matter.
    for (const auto& [rank, row] : tables.get<MeritRank>())
        if (merit >= row.num_min)
            reached = std::max(reached, std::stoi(rank));
    return reached;
}

void buySafeTime(Ledger& me)
{
    const ChallengeRules& rules = challengeRules(me.tables());
    IslandView& island = me.mine<IslandView>();
    me.require(island.safe_time_buy_num < rules.p_buy_num_limit, "msg_code_804");
    me.pay({{"D", rules.safeTimePrice(island.safe_time_buy_num)}});
    island.safe_time_buy_num = island.safe_time_buy_num + 1;
    // Protection still running is extended: with 1000 seconds left and a p_duration of 14400 it
    // ends in 15400.
    island.end_safe_time = std::max<std::int64_t>(island.end_safe_time, me.now()) + rules.p_duration;
}

}
