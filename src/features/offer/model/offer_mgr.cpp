#include "offer/model/offer_mgr.h"

#include "charge/model/charge_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

OfferMgr::OfferMgr(Game& its)
    : MgrBase(its, "app.Mgr.LimitSaleMgr"),
      refresh(*this, "IndexAction.run", {.done = [this](auto&, auto& told) { take(told); }, .silent = true})
{
    game.events.addTaskListener(*this, paymentSuccess, [this](const TaskEvent& purchase) {
        const auto* sold = productOf(game.device.tables, purchase.event.get<std::string>("itemId"));
        if (sold && (sold->row.type == flashPacks || sold->row.type == randomBoxes))
            refresh();
    });
}

void OfferMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    take(readWire<OffersTold>(blocks.info, key));
}

void OfferMgr::take(const OffersTold& told)
{
    const int svip = game.get<VipMgr>().vip.svip_lv;
    Offer sale, some;
    if (told.panic_buying)
        sale = {packsFor(game.device.tables, flashPacks, svip),
                game.serverTime.now() + double(told.panic_buying->last_time)};
    if (told.rand_gift_data) {
        some = {packsFor(game.device.tables, randomBoxes, svip),
                game.serverTime.now() + double(told.rand_gift_data->last_time)};
        std::erase_if(some.packs, [&](const auto& pack) { return told.rand_gift_data->box_list.contains(pack.first); });
    }
    place(flash, "FLASH_SALE", std::move(sale));
    place(boxes, "RANDOM_CHEST", std::move(some));
}

void OfferMgr::place(Observable<Offer>& offer, const char* icon, Offer fresh)
{
    auto& offers = game.get<CommunicateUIMgr>().offers;
    if (fresh.packs.empty())
        offers.remove(icon);
    else
        offers.set(icon, {.until = fresh.ends});
    const double left = fresh.ends - game.serverTime.now();
    if (!fresh.packs.empty())
        game.timers.performWithDelay(
            *this,
            [this, &offer, icon, ends = fresh.ends] {
                if (offer->ends == ends)
                    place(offer, icon, {});
            },
            std::max(0.0, left));
    offer = std::move(fresh);
}

}
