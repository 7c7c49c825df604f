#pragma once

#include "charge/rules/actions.h"
#include "game/server_action.h"

namespace vq
{

// An event: the server has credited a purchase. Its `itemId` is the store's name of the product.
inline constexpr const char* paymentSuccess = "PAYMENT_SUCCESS";

inline constexpr const char* chargeMainView = "app.charge.view.ChargeMainView"; // the top-up window

// "64 diamonds", or the name of a pack.
std::string productName(const std::string& id, const Product& product);

// Buys diamonds and all else that costs real money, and knows what the top-up window offers.
//
//     charge.onBought(*this, row.Android_id, [this] { thank(); }); // whoever has something to offer
//     charge.buyItem(row.Android_id, row.diamond + row.usual_giving_diamond);
class ChargeMgr final : public MgrBase
{
public:
    static constexpr const char* key = "chargeMgr";
    explicit ChargeMgr(Game& its);

    // Leads the player to the store. What he pays there is credited and shown to him as soon as the store has told of
    // it, in whichever game that is.
    void buyItem(const std::string& storeId, std::int64_t diamonds);
    // Why that can't be done now, as the key of a text: it is being paid for, or a month card still runs. Else empty.
    std::string whyNot(const std::string& storeId) const;
    // What a buy button says is out of date: the store has named its prices, or a purchase has begun or ended.
    Signal<> buttonsChanged;
    // Follows each purchase of this one product, also one that was paid in an earlier run.
    void onBought(Owner& owner, const std::string& storeId, std::function<void()> then);

    // What a product costs, as the store writes it; until that has answered, the number in the table. What it cost
    // before, in the same money; empty when it was never dearer.
    std::string priceOf(const Product& product) const;
    std::string originalPriceOf(const Product& product) const;
    Observable<Platform::Prices> prices; // of the store

    // ---- The top-up window's offers, by the numbers of their products

    struct Offer {
        int count = 0;              // bought so often
        std::optional<double> ends; // on the server's clock
        bool isMonthCard = false;
        static void fields(auto& f)
        {
            f("count", &Offer::count);
            f("ends", &Offer::ends);
            f("isMonthCard", &Offer::isMonthCard);
        }
    };
    BindableArray<Offer, int> normal, special;
    // Asks for both anew, and for the prices.
    void refreshView();
    void askForPrices();
    // Removes an offer whose time is over.
    void dropSpecial(int id) { special.remove(id); }

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void openStore();
    void credited(const std::string& receipt, const Credited& bought);
    void track(const Product& sold) const;
    void count(int id);
    void takeOffers(const ProductOffers& told);

    const Request<action::viewProducts> getViewData_;
    const Request<action::redeemPurchase> redeem_;
};

}
