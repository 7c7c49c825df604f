#pragma once

#include "charge/rules/products.h"
#include "session/rules/agreed.h"

// What is asked about things that cost real money.

namespace vq::action
{

inline constexpr AgreedView<NoParams, ProductOffers> viewProducts{"ShopAction.buyDiamondView"};
inline constexpr Agreed<Purchase, Credited> redeemPurchase{
    "MobileAction.androidExcPurchase", [](Ledger& me, const Purchase&, const Credited& bought) { credit(me, bought); }};

}
