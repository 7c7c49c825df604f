/*
 * Reads the giants' tables and works out what follows from them: looks, rewards and prices.
 * Nothing is stored here; the two pay functions act on the Ledger that they are given.
 */
#include "world_boss/rules/world_boss.h"

namespace vq
{

namespace
{

constexpr std::size_t seenAs = 4; // in its formation

}

const char* postWord(int status)
{
    constexpr std::array words{"WB_post_1", "WB_post_2", "WB_post_3"};
    // The lower bound is tested before 1 is taken off, so 0 can't wrap round to a huge index.
    return status >= 1 && std::cmp_less_equal(status, words.size()) ? words.at(std::size_t(status - 1)) : "WB_post_4";
}

const BossRules& worldBossRules(Tables& tables)
{
    return tables.get<BossRules>().at("all");
}

std::string creatureOf(Tables& tables, const std::string& kind)
{
    const BossKind* row = tables.get<BossKind>().find(kind);
    return row && row->formation.size() > seenAs ? row->formation[seenAs] : "";
}

Items BossReward::Band::at(int level) const
{
    Items all;
    // With a = 10 and b = 0.5, level 4 gives 11.5, rounded to 12. Counts of 0 or less leave no
    // entry.
    for (const Good& good : reward)
        if (const std::int64_t count = std::llround((level - 1) * good.b + good.a); count > 0)
            all[good.item] += count;
    return all;
}

Items rewardOf(const std::vector<BossReward::Band>& bands, int place, int level)
{
    for (const BossReward::Band& band : bands)
        if (place >= band.start_rank && place <= band.end_rank)
            return band.at(level);
    return {};
}

void payInspiration(Ledger& me, int bought)
{
    const BossRules& rules = worldBossRules(me.tables());
    // At a rate of 0.25 the bonus is full after four, so a fifth is refused before anything is
    // paid.
    me.require(rules.bonus(bought) < 1, "boss_fully_inspired");
    me.pay({{"D", rules.inspirePrice(bought)}});
}

void payRevival(Ledger& me)
{
    me.pay({{"D", worldBossRules(me.tables()).revive_price}});
}

}
