/*
 * Shows the packs on offer in a window, one at a time, and opens such a window by itself on the
 * day's greeting. PackView does the work, and its two subclasses only choose the title and the
 * offer to watch. A write to the offer restarts the countdown and picks the pack to begin with,
 * and turnTo then draws everything that depends on the pack. The arrows and a change of the charge
 * buttons come back through turnTo as well, so that place_ is set nowhere else.
 */
#include "offer/view/offer.h"

#include "charge/model/charge_mgr.h"
#include "charge/view/buy_button.h"
#include "core/chance.h"
#include "game/game_scene.h"
#include "offer/model/offer_mgr.h"
#include "ui/lists/claimable_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "vip/model/vip_mgr.h"

#include <random>

namespace vq
{

namespace
{

// One pack at a time: what is in it, what it is worth, and how long it is to be had. With several, arrows lead from one
// to the next, beginning at any of them.
class PackView : public View
{
public:
    PackView(Game& its, const char* title, const Observable<OfferMgr::Offer>& offer)
        : View(its, "pack"), title_(title), offer_(offer)
    {
    }

    void build() override
    {
        label("title").setString(title_);
        picture("rays").run(forever(rotateBy(24, 360)));
        button("close").onClicked([this] { closeView(); });
        button("before").onClicked([this] { turnTo(place_ - 1); });
        button("after").onClicked([this] { turnTo(place_ + 1); });
        ChargeMgr& charge = game.get<ChargeMgr>();
        charge.buttonsChanged.bind(*this, [this] { turnTo(place_); });
        charge.refreshView();
        offer_.bind(*this, [this](const OfferMgr::Offer& offer) {
            // An offer without packs has nothing to draw. The closing is left to a delayed call,
            // so that the view doesn't go away inside its own callback.
            if (offer.packs.empty())
                return performWithDelay([this] { closeView(); }, 0);
            std::minstd_rand chance(anySeed());
            part<QECountdown>("left").until(game.serverTime, offer.ends);
            // The remainder is a valid place, since the packs aren't empty here: with 3 packs it
            // is 0, 1 or 2.
            turnTo(int(chance() % offer.packs.size()));
        });
    }

private:
    void turnTo(int place)
    {
        // The size becomes an int before 1 is taken off, so an empty offer gives -1 and not a huge
        // unsigned number. That matters when the charge buttons change while nothing is on offer.
        const int last = int(offer_->packs.size()) - 1;
        if (last < 0)
            return;
        // The offer may have got shorter since place_ was set, and the arrows ask for a neighbour
        // without looking whether there is one.
        place_ = std::clamp(place, 0, last);
        const OfferedPack& pack = *offer_->packs[std::size_t(place_)].second;
        // With 500 diamonds and 100 as a gift the two labels say 500 and +100, while the
        // comparison of worth and the sale get 600.
        const int diamonds = pack.diamond + pack.usual_giving_diamond;
        part<QERichText>("worth").tr("D_payment_tips5", diamonds, pack.item_diamond_value);
        // A pack of type "flash" with sort 2 is praised by the text "flash_desc2".
        label("praise").setString(fmt::format("{}_desc{}", pack.type, pack.sort));
        label("diamonds").plain(std::to_string(pack.diamond));
        label("bonus").plain(fmt::format("+{}", pack.usual_giving_diamond));
        part<Node>("goods").size(showRewardIcons(part<Node>("goods"), pack.item), part<Node>("goods").size().height);

        const std::string usual = game.get<ChargeMgr>().originalPriceOf(pack);
        part<Node>("usual").visible(!usual.empty());
        // The line through the price is measured from the text just set, with 10 to spare, so the
        // label has to be filled first.
        picture("strike").size(label("usual_price").plain(usual).textSize().width + 10, 2);
        sellWith(button("buy"), game, pack, diamonds);

        part<Node>("pages").visible(last > 0);
        label("place").plain(fmt::format("{}/{}", place_ + 1, last + 1));
        button("before").setIsEnabled(place_ > 0);
        button("after").setIsEnabled(place_ < last);
    }

    const char* title_;
    // Belongs to OfferMgr and is only referred to, so the manager has to outlive the view.
    const Observable<OfferMgr::Offer>& offer_;
    int place_ = 0;
};

// The packs that are cheap for a few hours.
class LimitSaleView final : public PackView
{
public:
    explicit LimitSaleView(Game& its) : PackView(its, "limit_sale_title", its.get<OfferMgr>().flash) {}
};

// The chests that hold one of several things.
class RandomBoxView final : public PackView
{
public:
    explicit RandomBoxView(Game& its) : PackView(its, "random_box_title", its.get<OfferMgr>().boxes) {}
};

// The day's first visit shows what is on offer.
void showOffers(GameScene& scene)
{
    scene.game.events.addTaskListener(scene, VipMgr::dayGreeted, [&game = scene.game](const TaskEvent&) {
        const OfferMgr& offers = game.get<OfferMgr>();
        // The flash sale comes first, and the return leaves it at one window. The boxes get their
        // turn only if the flash sale has no packs or its icon is locked.
        for (const auto& [offer, icon, view] : {std::tuple{&offers.flash, "FLASH_SALE", OfferMgr::flashView},
                                                {&offers.boxes, "RANDOM_CHEST", OfferMgr::boxView}})
            if (!(*offer)->packs.empty() && game.unlocks.whyLocked(icon).empty())
                return game.scenes.openSeq(view);
    });
}

}

void registerOffers(Features& features)
{
    features.manager<OfferMgr>(true);
    features.view<LimitSaleView>(OfferMgr::flashView);
    features.view<RandomBoxView>(OfferMgr::boxView);
    features.inEveryScene.push_back(showOffers);
}

}
