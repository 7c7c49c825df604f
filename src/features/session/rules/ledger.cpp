#include "session/rules/ledger.h"

#include "bag/rules/items.h"
#include "core/digest.h"
#include "session/rules/session.h"

namespace vq
{

namespace
{

// The most of anything that a player can hold, far from where numbers end.
constexpr std::int64_t mostOfAnything = 1'000'000'000'000;
constexpr std::int64_t mostPieces = 1000; // of equipment, in one reward

std::int64_t multiply(std::int64_t each, std::int64_t times)
{
    require(each >= 0, "prices and rewards are never negative");
    return each == 0 || times <= mostOfAnything / each ? each * times : mostOfAnything + 1;
}

bool inPurse(Ledger& me, const std::string& id)
{
    const ItemKind* kind = me.table<ItemKind>().find(id);
    return kind && kind->pack == ItemKind::purse;
}

}

void Ledger::require(bool holds, std::string_view msg) const
{
    if (!holds && decides())
        refuse(msg);
}

void Ledger::refuse(std::string_view msg) const
{
    throw Refusal{std::string(msg)};
}

std::int64_t Ledger::count(const std::string& id)
{
    return inPurse(*this, id) ? mine<ActorInfo>().user_info.score.get(id) : mine<Bag>().item_list.get(id);
}

void Ledger::change(const std::string& id, std::int64_t difference)
{
    const std::int64_t left = count(id) + difference;
    if (inPurse(*this, id))
        setMoney(id, left);
    else if (left > 0)
        mine<Bag>().item_list.set(id, left);
    else
        mine<Bag>().item_list.remove(id);
}

void Ledger::pay(const Items& price, std::int64_t times)
{
    require(times > 0);
    for (const auto& [id, each] : price)
        require(count(id) >= multiply(each, times), shortageText(id));
    for (const auto& [id, each] : price)
        change(id, -each * times);
}

void Ledger::grant(const Items& reward, std::int64_t times)
{
    require(times > 0);
    for (const auto& [id, each] : reward) {
        const std::int64_t all = multiply(each, times);
        if (table<ItemKind>().at(id).type != ItemType::EQ)
            change(id, std::min(all, mostOfAnything - count(id)));
        else
            for (std::int64_t i = 0; i < std::min(all, mostPieces); ++i)
                mine<Bag>().equip.set(randomHex(8), {.id = id});
    }
}

}
