#pragma once

#include "game/server_action.h"
#include "offer/rules/offers.h"
#include "session/rules/actions.h"

namespace vq
{

// The flash sale and the random boxes, as long as the server offers them to the player.
class OfferMgr final : public MgrBase
{
public:
    static constexpr const char* key = "LimitSaleMgr";
    static constexpr const char *flashView = "app.View.Sale.LimitSaleView", *boxView = "app.View.Sale.RandomBoxView";
    explicit OfferMgr(Game& its);

    // What he can still buy, and until when on the server's clock. Without packs it is over.
    struct Offer {
        std::vector<std::pair<int, const OfferedPack*>> packs;
        double ends = 0;
    };
    Observable<Offer> flash, boxes;
    // Asks what is on offer now.
    const Request<action::enter> refresh;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void take(const OffersTold& told);
    void strike(const std::string& id, const std::string& type);
    void placeAll();
    void place(Observable<Offer>& offer, const char* icon, Offer fresh);

    OffersTold told_;
    double toldAt_ = 0;
    double hasFlashUntil_ = 0; // the end of the sale that he has bought: a server may tell of it for as long as it runs
    int svip_ = 0;             // for whom the packs were chosen
};

}
