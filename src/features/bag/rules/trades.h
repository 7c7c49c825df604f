#pragma once

#include "bag/rules/requests.h"

// What using, selling, buying and taking apart changes. Both sides call these.

namespace vq
{

// Takes so many of an item from the bag; who has none buys them on the spot, if they are for sale.
void useOrBuy(Ledger& me, const std::string& id, std::int64_t count);
void usePack(Ledger& me, const UseItem& use);

// What the box has brought where it holds always the same, else what the server has drawn.
Items foundIn(const ItemKind& box, std::int64_t count, const Gained& drawn);
void openBox(Ledger& me, const ItemAmount& box, const Gained& drawn);

Items proceedsOf(Tables& tables, const Items& goods);
void sell(Ledger& me, const SellItem& sale);
void sell(Ledger& me, const SellItems& sale);

// Of some items a player buys only so many a day, and each costs more than the one before.
std::int64_t mostToBuy(Ledger& me, const std::string& id);
std::int64_t diamondsFor(Ledger& me, const std::string& id, std::int64_t count);
void buy(Ledger& me, const BuyItems& order);

void resolve(Ledger& me, const ResolveEquip& order);

bool canPay(Ledger& me, const Items& price);

}
