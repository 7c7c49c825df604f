/*
 * The rules by which parts become diamonds and gifts become parts, worked on the player's ledger.
 * combine() takes the parts and sets kind and end time, and takeDiamonds() later reads both, pays
 * and clears them for the next order. Sending and collecting gifts change the friends and the
 * parts beside that.
 */
#include "factory/rules/factory.h"

namespace vq
{

int giftsADay(Tables& tables)
{
    return tables.get<FactoryLimit>().at("limit").gift;
}

bool canCombine(Ledger& me, int type)
{
    const auto& parts = me.mine<Factory>().my_gift;
    const Combination* row = me.table<Combination>().find(std::to_string(type));
    // An unknown kind can't be combined. Holding exactly the number needed is enough.
    return row && std::ranges::all_of(row->item, [&](const auto& it) { return parts.get(it.first) >= it.second; });
}

void combine(Ledger& me, const OfCombination& order)
{
    const int type = order.type;
    Factory& factory = me.mine<Factory>();
    const Combination& row = me.need(me.table<Combination>().find(std::to_string(type)));
    // All conditions stand before the first change, so a refused order costs no parts.
    me.require(factory.end_time == 0, "factory_busy");
    me.require(canCombine(me, type), "factory_short");
    for (const auto& [part, count] : row.item) {
        const std::int64_t left = factory.my_gift.get(part) - count;
        // A part that is used up leaves the list: 5 held and 5 needed removes the entry, so an
        // empty list means no parts.
        left > 0 ? factory.my_gift.set(part, left) : factory.my_gift.remove(part);
    }
    factory.type = type;
    factory.end_time = me.now() + row.time;
}

OfCombination takeDiamonds(Ledger& me, const NoParams&)
{
    Factory& factory = me.mine<Factory>();
    // Kept before the fields are cleared, since it is the answer.
    const int type = factory.type;
    me.require(factory.end_time > 0 && factory.end_time <= me.now(), "claim_locked");
    // A kind missing from the table pays nothing, but the factory still becomes free.
    if (const Combination* known = me.table<Combination>().find(std::to_string(type)))
        me.grant({{"D", known->d}});
    factory.end_time = 0;
    factory.type = 0;
    return {type};
}

std::vector<std::string> SendGifts::friends() const
{
    std::vector<std::string> ids;
    std::istringstream all(fid_arr);
    // Empty pieces are dropped: "7,,9," gives 7 and 9.
    for (std::string id; std::getline(all, id, ',');)
        if (!id.empty())
            ids.push_back(id);
    return ids;
}

void sendGifts(Ledger& me, const SendGifts& order)
{
    auto& friends = me.mine<Factory>().friends_list;
    const std::vector<std::string> ids = order.friends();
    me.require(!ids.empty());
    for (const std::string& id : ids) {
        // This is a copy, so it must be set back. An id that comes twice is refused the second
        // time, as send is 0 by then.
        Factory::Friend one = friends.get(id);
        me.require(one.send == 1, "factory_sent");
        one.send = 0;
        friends.set(id, one);
    }
    me.note("diamond_factory", "", std::int64_t(ids.size()));
}

void collectGift(Ledger& me, const GiftFound& found)
{
    Factory& factory = me.mine<Factory>();
    for (const auto& [part, count] : found.item_list)
        factory.my_gift.set(part, factory.my_gift.get(part) + count);
    // The answer doesn't say which gift it was, so the first one goes. Its key is copied before
    // the entry is removed.
    if (!factory.gift_list.empty())
        factory.gift_list.remove(std::string(factory.gift_list.begin()->first));
    factory.today_get = factory.today_get + 1;
}

}
