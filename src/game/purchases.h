#pragma once

#include "core/signal.h"
#include "game/platform.h"

namespace vq
{

class Device;

// What the player pays for with real money, from his way to the store until the server has given him the goods. A store
// takes its time, and by then another game may be there: so all this belongs to the device.
class Purchases final : public Owner
{
public:
    // Seconds after which a store that doesn't answer is given up, and a server that says no is asked again.
    static constexpr double patience = 300;

    explicit Purchases(Device& device);

    // Leads the player to the store. He alone gets what he pays for, whoever has signed in when the store answers.
    void buy(const std::string& product, const std::string& amount);
    // Whether a product is being paid for, or was and hasn't been delivered. Until then it can't be bought again. A
    // store that never answers is given up after some minutes.
    bool isUnderWay(const std::string& product) const;
    // Whether the server is being told of a receipt.
    bool isRedeeming() const { return isTold_; }
    Signal<> changed; // something is under way, or no longer

    // Tells the server of a receipt, then calls `delivered` or `refused`. Only then the next receipt follows.
    using Redeem = std::function<void(const std::string& receipt)>;
    // From now on this player's game hears of his receipts, and of those that nobody knows the payer of. The store
    // learns what is for sale, and tells again of whatever was paid and never delivered.
    void serve(const std::string& player, const Platform::Prices& products, Owner& game, Redeem redeem);
    // False when nobody knows who has paid.
    bool delivered(const std::string& receipt);
    // It stays under way, and the server is told again after some minutes. False when it has been refused before.
    bool refused(const std::string& receipt);

private:
    struct Paid {
        std::string product, receipt;
        int refusals = 0;
        bool rests = false;
    };
    // What the device remembers from run to run.
    struct Kept {
        static constexpr auto place = "PURCHASES";

        std::map<std::string, double> asked; // since when the store owes an answer, by product
        // The players who were led to the store and have had no answer yet, by product; the last one last.
        std::map<std::string, std::vector<std::string>> buyers;
        std::map<std::string, std::string> payer; // of receipts that aren't delivered
        std::vector<std::string> delivered;       // the last receipts, of which the store may tell once more

        static void fields(auto& f)
        {
            f("asked", &Kept::asked);
            f("buyers", &Kept::buyers);
            f("payer", &Kept::payer);
            f("delivered", &Kept::delivered);
        }
    };

    void hear(const std::optional<std::string>& receipt);
    // The player who was led to the store for this product last; he is no longer remembered.
    std::string takeBuyer(const std::string& product);
    void waitForStore(const std::string& product);
    void redeemNext();
    std::vector<Paid>::iterator find(const std::string& receipt);
    void keep();

    Device& device_;
    Kept kept_;
    std::vector<Paid> paid_; // to be delivered; the server is told of one at a time
    bool isTold_ = false;
    Weak<Owner> game_;
    std::string player_; // whose game it is
    Redeem redeem_;
};

}
