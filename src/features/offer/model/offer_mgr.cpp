/*
 * Keeps the flash sale and the random boxes as two observables for others to watch. What the
 * server tells goes through take, which notes it with the time, and placeAll works out both offers
 * from that. A new svip level or a purchase leads to placeAll too. For each offer place sets or
 * removes the icon, starts a timer for its end and publishes it.
 */
#include "offer/model/offer_mgr.h"

#include "charge/model/charge_mgr.h"
#include "overlay/model/ui_mgr.h"
#include "vip/model/vip_mgr.h"

namespace vq
{

OfferMgr::OfferMgr(Game& its)
    : MgrBase(its, "app.Mgr.LimitSaleMgr"),
      refresh(*this, {.done = [this](auto&, auto& told) { take(readWire<OffersTold>(told, key)); }, .silent = true})
{
    game.events.addTaskListener(*this, paymentSuccess, [this](const TaskEvent& purchase) {
        const auto* sold = productOf(game.device.tables, purchase.event.get<std::string>("itemId"));
        if (sold && (sold->row.type == flashPacks || sold->row.type == randomBoxes)) {
            strike(sold->id, sold->row.type);
            refresh();
        }
    });
}

void OfferMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    take(readWire<OffersTold>(blocks.info, key));
    // His level is told later than the offers, and each top-up may raise it.
    game.get<VipMgr>().vip.svip_lv.bindWrites(*this, [this](int level) {
        if (level != svip_)
            placeAll();
    });
}

void OfferMgr::take(const OffersTold& told)
{
    told_ = told;
    // The server tells the time left, not the end, so the moment of telling is kept: told at 1000
    // with 60 left, it ends at 1060 however late placeAll runs.
    toldAt_ = game.serverTime.now();
    placeAll();
}

// Removes a pack that he has bought, so that he can't buy it again before the server has told of that.
void OfferMgr::strike(const std::string& id, const std::string& type)
{
    if (type == flashPacks)
        hasFlashUntil_ = std::max(hasFlashUntil_, flash->ends);
    else if (told_.rand_gift_data)
        told_.rand_gift_data->box_list[std::stoi(id)] = 1;
    placeAll();
}

void OfferMgr::placeAll()
{
    svip_ = game.get<VipMgr>().vip.svip_lv;
    const auto offer = [this](const char* type, const FlashTold& told) -> Offer {
        const double ends = toldAt_ + double(told.last_time);
        return ends > game.serverTime.now() ? Offer{packsFor(game.device.tables, type, svip_), ends} : Offer();
    };
    Offer sale, some;
    // With a bought sale that ends at 1060, one told at 1030 is left out, and one told from 1060
    // on counts.
    if (told_.panic_buying && toldAt_ >= hasFlashUntil_)
        sale = offer(flashPacks, *told_.panic_buying);
    if (told_.rand_gift_data && game.device.config.OPEN_RANDOM_BOX) {
        some = offer(randomBoxes, *told_.rand_gift_data);
        std::erase_if(some.packs,
                      [this](const auto& pack) { return told_.rand_gift_data->box_list.contains(pack.first); });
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
                // An offer replaced meanwhile has another end, so the timer of the old one does
                // nothing.
                if (offer->ends == ends)
                    place(offer, icon, {});
            },
            std::max(0.0, left));
    // The move comes last, as fresh is read until here.
    offer = std::move(fresh);
}

}
