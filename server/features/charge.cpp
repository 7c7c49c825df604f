#include "bag/rules/items.h"
#include "charge/rules/actions.h"
#include "core/days.h"
#include "server/engine/actions.h"
#include "server/features/guild/gifts.h"
#include "server/features/vip.h"
#include "server/features/welfare.h"
#include "session/rules/session.h"
#include "vip/rules/vip.h"

namespace vq::server
{

namespace
{

constexpr auto purchase = "purchase"; // a deed, by the number of the product

// Stands under the token of a receipt once that has brought its goods.
struct SpentReceipt {
    static constexpr auto block = "spentReceipt";
    std::string by;
    static void fields(auto& f) { f("by", &SpentReceipt::by); }
};

// What the client sends as it has got it.
struct ReadPurchase {
    Receipt purchaseJson;
    static void fields(auto& f) { f("purchaseJson", &ReadPurchase::purchaseJson, needed); }
};

// How often he has bought what comes anew each day, or at all.
int timesBought(Call& call, const std::string& id, const Product& product)
{
    const std::int64_t since = product.type == "daily" ? dayStart(static_cast<double>(call.now())) : 0;
    return static_cast<int>(call.deeds(purchase, id, since));
}

ProductOffers offersTo(Call& call)
{
    ProductOffers offers;
    for (const auto& [id, product] : call.table<Product>()) {
        const ProductOffer offer{.count = timesBought(call, id, product)};
        if (product.type == "payment")
            offers.normal[id] = offer;
        else if (product.type == "month")
            offers.special[id] = offer;
        else if (product.type == "daily")
            offers.special[id] = {offer.count, nextDayStart(static_cast<double>(call.now())) - call.now()};
    }
    return offers;
}

// Takes out of a purchase what is for everybody in his guild, and gives it to them.
void shareWithGuild(Call& call, Items& goods)
{
    const Guild* guild = guildOf(call, call.uid());
    std::erase_if(goods, [&](const auto& thing) {
        const ItemKind& kind = kindOf(call, thing.first);
        if (kind.type == ItemType::UB && guild)
            giveToGuild(call, *guild, thing.first, contentsOf(kind, thing.second));
        return kind.type == ItemType::UB;
    });
}

// What was paid is delivered, also when the offer has ended meanwhile.
Items deliver(Call& call, const std::string& id, const Product& product)
{
    Items goods = product.duration_time > 0 ? Items() : product.item;
    shareWithGuild(call, goods);
    goods["D"] += product.diamond + product.bonus(timesBought(call, id, product));
    call.grant(goods);
    if (product.duration_time > 0)
        renewMonthCard(call, id, product.duration_time);
    call.note(purchase, id);
    countTopUp(call, id, product.diamond);
    auto& gift = call.mine<ActorInfo>().first_pay_gift;
    gift = gift->value_or(0);
    return goods;
}

// A receipt that comes again is a success that grants nothing: refused, it could never be consumed.
Credited redeem(Call& call)
{
    const Receipt receipt = call.read<ReadPurchase>().purchaseJson;
    const auto* sold = productOf(call.tables(), receipt.data.productId);
    call.require(sold && isStandInReceipt(receipt), "charge_no_receipt");

    Credited credited{.product_id = receipt.data.productId};
    SpentReceipt& spent = call.of<SpentReceipt>("receipt " + receipt.data.purchaseToken);
    if (spent.by.empty()) {
        spent.by = call.uid();
        credited.item_list = deliver(call, sold->id, sold->row);
    }
    const VipStanding now = vipStanding(call);
    credited.vip_lv = now.vip_lv, credited.vip_score = now.vip_score, credited.vip_time = now.vip_time;
    return credited;
}

}

void addCharge(Actions& actions)
{
    actions.on(action::viewProducts, offersTo);
    actions.on(action::redeemPurchase, redeem);
}

}
