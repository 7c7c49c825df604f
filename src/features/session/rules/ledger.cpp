/*
 * Checks and moves a player's balances, leaving to the Holding of each id where they are kept.
 */
#include "session/rules/ledger.h"

#include "bag/rules/items.h"

namespace vq
{

namespace
{

std::int64_t multiply(std::int64_t each, std::int64_t times)
{
    require(each >= 0, "prices and rewards are never negative");
    // Dividing first avoids overflow. Too large a product becomes one more than the cap: 300
    // billion times 4 gives the cap plus 1.
    return each == 0 || times <= mostOfAnything / each ? each * times : mostOfAnything + 1;
}

}

void* Ledger::openAs(const std::type_info& type, std::string_view block, AnyRecord (*blank)())
{
    const Opened found = open(block, blank);
    // mine() casts the pointer blindly, so the type must match.
    if (*found.type != type)
        throw Error(fmt::format("two types of records are called {}", block));
    return found.record;
}

void Ledger::require(bool holds, std::string_view msg) const
{
    if (!holds && decides())
        refuse(msg);
}

void Ledger::refuse(std::string_view msg) const
{
    throw Refusal(std::string(msg));
}

std::int64_t Ledger::count(const std::string& id)
{
    return holdingOf(*this, id).count(*this, id);
}

void Ledger::pay(const Items& price, std::int64_t times)
{
    require(times > 0);
    // Every price is checked before any is taken.
    for (const auto& [id, each] : price)
        require(count(id) >= multiply(each, times), shortageText(id));
    for (const auto& [id, each] : price)
        holdingOf(*this, id).add(*this, id, -multiply(each, times));
}

void Ledger::setHeld(const std::string& id, const std::optional<std::int64_t>& told)
{
    if (!told || *told < 0)
        return;
    // Holdings only add, so a told 50 against a held 80 is booked as -30.
    if (const std::int64_t change = std::min(*told, mostOfAnything) - count(id); change != 0)
        holdingOf(*this, id).add(*this, id, change);
}

void Ledger::grant(const Items& reward, std::int64_t times)
{
    require(times > 0);
    // Gives only what fits under the cap: with room for 10, a reward of 50 adds 10.
    for (const auto& [id, each] : reward)
        holdingOf(*this, id).add(*this, id, std::min(multiply(each, times), mostOfAnything - count(id)));
}

}
