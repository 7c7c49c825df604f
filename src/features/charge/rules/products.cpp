#include "charge/rules/products.h"

#include "core/digest.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

std::string signatureOf(const Receipt::Data& sale)
{
    return standInToken(fmt::format("{}\n{}", sale.productId, sale.purchaseToken));
}

}

const Table<Product>::Entry* productOf(Tables& tables, std::string_view storeId)
{
    for (const auto& entry : tables.get<Product>())
        if (!storeId.empty() && entry.row.Android_id == storeId)
            return &entry;
    return nullptr;
}

Receipt standInReceipt(const std::string& storeId)
{
    const Receipt::Data sale{storeId, randomHex(16)};
    return {sale, signatureOf(sale)};
}

bool isStandInReceipt(const Receipt& receipt)
{
    return receipt.signature == signatureOf(receipt.data);
}

void credit(Ledger& me, const Credited& bought)
{
    me.grant(bought.item_list);
    auto& gift = me.mine<ActorInfo>().first_pay_gift;
    if (!bought.item_list.empty()) // else it was credited before, and maybe to another
        gift = gift->value_or(0);
    takeOverStanding(me, {bought.vip_lv, bought.vip_score, bought.vip_time});
}

}
