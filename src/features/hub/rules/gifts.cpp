/*
 * Rules for the king's boxes: which phase the periods are in at a given time, what a box holds,
 * and how many a player may take.
 */
#include "hub/rules/gifts.h"

#include "session/rules/session.h"

namespace vq
{

const GiftRule& giftRule(Tables& tables)
{
    return tables.get<GiftRule>().at("1");
}

GiftState checkKingBoxState(const GiftPeriods& periods, double now)
{
    constexpr int shownMinutesBefore = 10;
    for (const auto& [number, period] : periods) {
        // The first period that isn't over decides, so the map must hold them in order of time.
        // The end itself no longer belongs to a period.
        if (now >= double(period.end))
            continue;
        if (now >= double(period.start))
            return {GiftState::Phase::running, period.end};
        const auto notice = period.notice.find(shownMinutesBefore);
        if (notice == period.notice.end())
            return {GiftState::Phase::none, period.start};
        if (now < double(notice->second))
            return {GiftState::Phase::none, notice->second};
        return {GiftState::Phase::coming, period.start};
    }
    return {};
}

int getLimitByType(Tables& tables, int type)
{
    const GiftKind* kind = tables.get<GiftKind>().find(std::to_string(type));
    return kind ? kind->limit : 1;
}

Items rewardOf(const GiftKind& kind, int lords)
{
    Items all;
    // Tiers add up: with tiers 1, 3 and 5, four lords get the items of 1 and 3 together.
    for (const auto& [tier, items] : kind.reward)
        if (tier <= lords)
            for (const auto& [id, count] : items)
                all[id] += count;
    return all;
}

bool mayTakeBox(Ledger& me)
{
    return me.mine<ActorInfo>().king_box_get < giftRule(me.tables()).get_num_limit;
}

void takeBox(Ledger& me, const BoxId&, const BoxContents& contents)
{
    // Counts without checking the limit; mayTakeBox is asked beforehand.
    Observable<int>& taken = me.mine<ActorInfo>().king_box_get;
    taken = taken + 1;
    me.grant(contents.reward_list);
}

}
