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
    // An empty storeId must find nothing, or it would match the first product that has no store
    // name.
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
    takeOverStanding(me, {bought.vip_lv, bought.vip_score, bought.vip_time});
}

}
