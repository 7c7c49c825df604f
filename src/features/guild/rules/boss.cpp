/*
 * Looks up what a boss costs and pays, from tables alone; the pay functions then take diamonds
 * from the ledger.
 */
#include "guild/rules/boss.h"

#include <cmath>

namespace vq
{

const GuildBossRules& bossRules(Tables& tables)
{
    return tables.get<GuildBossRules>().at("all");
}

int highestBoss(Tables& tables)
{
    return int(tables.get<GuildBossReward>().size());
}

const GuildBossReward& bossReward(Tables& tables, int level)
{
    // With 30 rows, level 0 reads UBR1 and level 31 reads UBR30. This needs at least one row, and
    // keys numbered without gaps.
    return tables.get<GuildBossReward>().at(fmt::format("UBR{}", std::clamp(level, 1, highestBoss(tables))));
}

Items rankReward(const GuildBossReward& reward, int bracket)
{
    Items all;
    // Brackets run from 1 to 4; another one throws. Items with 0 for the bracket are left out.
    for (const GuildBossReward::Ranked& it : reward.dmg_rank_reward)
        if (const int num = std::array{it.num1, it.num2, it.num3, it.num4}.at(std::size_t(bracket - 1)); num > 0)
            all[it.item] += num;
    return all;
}

void paySummons(Ledger& me)
{
    me.pay({{"D", bossRules(me.tables()).price}});
}

void payInspiration(Ledger& me)
{
    me.pay({{"D", bossRules(me.tables()).inspire_price}});
}

void payRevival(Ledger& me, std::int64_t seconds)
{
    me.pay({{"D", bossRules(me.tables()).priceFor(int(seconds))}});
}

Items damageReward(Tables& tables, double share)
{
    Items all;
    // With num 2, a share of 0.25 gives 5, while 0.01 rounds to 0 and is raised to 1.
    for (const auto& [id, it] : tables.get<BossDamageReward>())
        all[it.item] = std::max<std::int64_t>(1, std::llround(it.num * share * 10));
    return all;
}

}
