/*
 * Changes the player's books for using, opening, selling, buying and taking apart. The functions
 * follow one pattern: they look up the table rows, require what must hold, take the price or the
 * goods, and grant what comes of it. mostToBuy and diamondsFor can also be asked beforehand by a
 * view, and buy uses the same two, so the shown price and the charged one follow the same rule.
 */
#include "bag/rules/trades.h"

#include "gem/rules/gems.h"
#include "lord/rules/growth.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

void bringProceeds(Ledger& me, const Items& goods)
{
    // All goods are tested for being sellable before any proceeds are granted.
    for (const auto& [id, count] : goods)
        me.require(kindOf(me, id).sell);
    me.grant(proceedsOf(me.tables(), goods));
}

std::optional<std::int64_t> limitOf(Ledger& me, const std::string& id)
{
    // Depends on the VIP level. An empty result means that the item has no daily limit and goes by
    // its row in the price table.
    return dailyLimit(me.table<DailyOffer>(), id, validVipLevel(me));
}

}

void useOrBuy(Ledger& me, const std::string& id, std::int64_t count)
{
    me.require(count >= 1 && count <= mostAtOnce);
    const ItemPrice* offer = me.table<ItemPrice>().find(id);
    // Diamonds are paid only by someone who has none at all. With 1 held and 3 asked for, the
    // payment is 3 pieces of the item, never a mix of both.
    if (me.count(id) == 0 && offer && offer->D_purchase > 0)
        me.pay({{"D", offer->diamonds(count)}});
    else
        me.pay({{id, 1}}, count);
}

void usePack(Ledger& me, const UseItem& use)
{
    using enum ItemType;
    const ItemKind& pack = kindOf(me, use.item_id);
    // The range relies on the order of the enum: whatever stands between P_G and P_R counts as a
    // pack.
    me.require(pack.type == RESP || (pack.type >= P_G && pack.type <= P_R));
    useOrBuy(me, use.item_id, use.num_item);
    me.grant(resourcesIn(pack), use.num_item);
}

Items foundIn(const ItemKind& box, std::int64_t count, const Gained& drawn)
{
    return box.type == ItemType::MRB ? contentsOf(box, count) : drawn.reward_list;
}

void openBox(Ledger& me, const ItemAmount& box, const Gained& drawn)
{
    using enum ItemType;
    const ItemKind& kind = useUp(me, box.item_id, box.item_num, {MRB, MRRB, GEM_BOX, BOX});
    // A new hero joins himself, and for that only one card may be opened. For a hero who is
    // already there, the drawn reward_list is granted instead.
    if (kind.type == BOX && me.count(drawn.hero_idu) == 0) {
        me.require(box.item_num == 1);
        me.grant({{drawn.hero_idu, 1}});
    } else {
        me.grant(foundIn(kind, box.item_num, drawn));
    }
}

Items proceedsOf(Tables& tables, const Items& goods)
{
    Items proceeds;
    for (const auto& [id, count] : goods)
        if (const ItemPrice* price = tables.get<ItemPrice>().find(id))
            for (const auto& [coin, each] : price->sale())
                proceeds[coin] += each * count;
    return proceeds;
}

void sell(Ledger& me, const SellItem& sale)
{
    if (!sale.equip_idu)
        return sell(me, SellItems{{{sale.item_id, sale.item_num}}});
    auto& pieces = me.mine<Lord>().equip_bag;
    // The proceeds are worked out from item_id, so it must be the id of the very piece that the
    // key names.
    me.require(pieces.get(*sale.equip_idu).id == sale.item_id && sale.item_num == 1, shortageText(sale.item_id));
    me.require(pieces.get(*sale.equip_idu).gem.empty(), "gem_still_set");
    pieces.remove(*sale.equip_idu);
    bringProceeds(me, {{sale.item_id, 1}});
}

void sell(Ledger& me, const SellItems& sale)
{
    for (const auto& [id, count] : sale.item_json)
        me.pay({{id, 1}}, count);
    bringProceeds(me, sale.item_json);
}

std::int64_t mostToBuy(Ledger& me, const std::string& id)
{
    // With a limit of 5 and 3 bought today, 2 are left. Without a limit, an item that has no
    // diamond price gives 0.
    if (const auto limit = limitOf(me, id))
        return *limit - me.mine<ActorInfo>().special.get(id);
    const ItemPrice* offer = me.table<ItemPrice>().find(id);
    return offer && offer->D_purchase > 0 ? offer->D_num_limit : 0;
}

std::int64_t diamondsFor(Ledger& me, const std::string& id, std::int64_t count)
{
    // The price of a limited item depends on how many were bought before, so today's number goes
    // into the sum.
    if (limitOf(me, id))
        return getAllPrice(me.table<DailyOffer>(), id, me.mine<ActorInfo>().special.get(id), count);
    const ItemPrice* offer = me.table<ItemPrice>().find(id);
    return offer ? offer->diamonds(count) : 0;
}

void buy(Ledger& me, const BuyItems& order)
{
    const Items goods = order.goods();
    std::int64_t price = 0;
    for (const auto& [id, count] : goods) {
        const ItemPrice* offer = me.table<ItemPrice>().find(id);
        me.require(count >= (offer ? offer->D_buy_num : 1) && count <= mostToBuy(me, id));
        me.require(kindOf(me, id).type != ItemType::GEM || mayBuyGems(me), "lord_too_low");
        price += diamondsFor(me, id, count);
        // Raised only after mostToBuy and diamondsFor have read it; otherwise this order would
        // count against its own limit and start at too high a price.
        if (auto& today = me.mine<ActorInfo>().special; limitOf(me, id))
            today.set(id, today.get(id) + static_cast<int>(count));
    }
    me.pay({{"D", price}});
    me.grant(goods);
}

void resolve(Ledger& me, const ResolveEquip& order)
{
    for (const auto& [id, count] : order.item) {
        const Items& coins = kindOf(me, id).resolve;
        // An item whose row lists nothing to gain is refused rather than destroyed for nothing.
        me.require(!coins.empty());
        me.pay({{id, 1}}, count);
        me.grant(coins, count);
    }
}

bool canPay(Ledger& me, const Items& price)
{
    return std::ranges::all_of(price, [&](const auto& it) { return me.count(it.first) >= it.second; });
}

}
