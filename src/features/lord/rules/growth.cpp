/*
 * Works out what experience, stamina and a new name bring or cost the lord, and enters it in the
 * ledger. Stamina comes from food in the bag or from potions that are bought and used up at once;
 * both ways meet in takeStamina. The day's tallies are split between Lord and ActorInfo's special,
 * and they build up until endLordDay clears them.
 */
#include "lord/rules/growth.h"

#include "bag/rules/trades.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq
{

std::int64_t gainLordExp(Ledger& me, std::int64_t gain)
{
    return gainExp(me.mine<Lord>(), me.table<LordLevel>(), gain);
}

void readBooks(Ledger& me, const ItemAmount& books)
{
    const ItemKind& kind = useUp(me, books.item_id, books.item_num, {ItemType::EXPL});
    me.require(gainLordExp(me, kind.gives("Lord_exp") * books.item_num) > 0, "lord_full");
}

double expBonusOf(Tables& tables, int lordLevel, int serverLevel)
{
    if (lordLevel < tables.get<ServerLevelRule>().at("rule").unlock_player_lv)
        return 0;
    // A lord ahead of his world counts like one behind it: levels 40 and 55 give a gap of 15
    // either way. Both ends of a band belong to it.
    const int gap = std::abs(lordLevel - serverLevel);
    for (const auto& [id, band] : tables.get<ServerLevelBonus>())
        if (gap >= band.lv_lower_limit && gap <= band.lv_upper_limit)
            return band.bonus_effect.at("lord_lv_bonus");
    return 0;
}

const StaminaRule& staminaRule(Tables& tables)
{
    return tables.get<StaminaRule>().at("PW");
}

std::optional<std::int64_t> dailyLimit(const Table<DailyOffer>& offers, std::string_view id, int vipLevel)
{
    std::optional<std::int64_t> limit;
    // A later row overrides an earlier one, so the rows must run from low VIP levels to high.
    for (const auto& [row, offer] : offers)
        if (const auto tier = offer.item_price.find(id);
            tier != offer.item_price.end() && offer.need_vip_lv <= vipLevel)
            limit = tier->second.num;
    return limit;
}

std::int64_t getAllPrice(const Table<DailyOffer>& offers, std::string_view id, std::int64_t bought, std::int64_t more)
{
    double total = 0, lastPrice = 0;
    for (const auto& [row, offer] : offers) {
        const auto tier = offer.item_price.find(id);
        if (tier == offer.item_price.end())
            continue;
        // Tier numbers are totals for the day. With 5 at 20 diamonds and 10 at 30, 3 bought and 4
        // more, 2 at 20 and 2 at 30 make 100. more mustn't be negative, as clamp needs its bounds
        // in order.
        const std::int64_t here = std::clamp<std::int64_t>(tier->second.num - bought, 0, more);
        lastPrice = tier->second.price;
        total += lastPrice * static_cast<double>(here);
        bought += here;
        more -= here;
    }
    // Pieces beyond the last tier cost as much as that tier's.
    total += lastPrice * static_cast<double>(more);
    return wholeDiamonds(total);
}

namespace
{

const ItemKind& buyPotions(Ledger& me, const GainStamina& order)
{
    Lord& lord = me.mine<Lord>();
    me.require(order.item_id == staminaPotion && order.item_num > 0 && order.item_num <= mostAtOnce);
    me.require(lord.use_power_potion + order.item_num <= vipEffects(me).power_time, "lord_potions_spent");
    me.require(order.item_num <= mostToBuy(me, order.item_id), "lord_potions_spent"); // the shop sells them too
    me.pay({{"D", diamondsFor(me, order.item_id, order.item_num)}});
    const int bought = static_cast<int>(order.item_num);
    lord.use_power_potion = lord.use_power_potion + bought;
    auto& today = me.mine<ActorInfo>().special;
    today.set(order.item_id, today.get(order.item_id) + bought);
    return me.table<ItemKind>().at(order.item_id);
}

}

int takeStamina(Ledger& me, const GainStamina& food)
{
    const ItemKind& kind =
        food.type == 1 ? buyPotions(me, food) : useUp(me, food.item_id, food.item_num, {ItemType::PW});
    const int gain = static_cast<int>(kind.gives("P") * food.item_num);
    Lord& lord = me.mine<Lord>();
    const StaminaRule& rule = staminaRule(me.tables());
    // A gain that would pass the maximum is refused, not cut down to fit.
    me.require(lord.power + gain <= rule.power_max, "boss_tips9");
    me.require(lord.day_power <= rule.power_item, "boss_tips10");
    lord.day_power = lord.day_power + gain;
    return gain;
}

void endLordDay(Ledger& me)
{
    // Bought potions are tallied both in special and in use_power_potion, so the two must be
    // cleared together.
    me.mine<ActorInfo>().special.updateTo({});
    Lord& lord = me.mine<Lord>();
    lord.day_power = 0;
    lord.use_power_potion = 0;
}

std::string cutName(std::string_view name)
{
    std::size_t end = std::min(name.size(), NAME_MAX_LENGTH);
    const auto continues = [&](std::size_t at) { return (static_cast<unsigned char>(name[at]) & 0xc0) == 0x80; };
    // Steps back when the cut falls inside a UTF-8 character: seven of 3 bytes make 21, so the cut
    // at 20 moves to 18 and six remain. A name that fits skips this, which keeps name[at] in
    // range.
    while (end > 0 && end < name.size() && continues(end))
        --end;
    return std::string(name.substr(0, end));
}

Items renamePrice(Ledger& me)
{
    if (me.count(renameCard) > 0)
        return {{renameCard, 1}};
    return {{"D", me.table<ItemPrice>().at(renameCard).diamonds(1)}};
}

void rename(Ledger& me, const ChangeName& change)
{
    if (!change.guide_id)
        me.pay(renamePrice(me));
    me.mine<Lord>().name = change.name;
}

}
