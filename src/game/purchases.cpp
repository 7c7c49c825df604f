/*
 * Carries a payment from the store's receipt to the server's delivery. hear() puts each new
 * receipt into paid_, and redeemNext() hands one at a time to the game that serve() has set. That
 * game must answer with delivered() or refused(), as isTold_ holds back the next receipt until
 * then. Changes to kept_ are saved at once, so requests, buyers and delivered receipts outlast a
 * run, while paid_ lives in memory only.
 */
#include "game/purchases.h"

#include "core/digest.h"
#include "core/parsing.h"
#include "core/record.h"
#include "game/device.h"

namespace vq
{

namespace
{

// All that the client reads of a receipt.
struct Sold {
    struct Data {
        std::string productId;
        static void fields(auto& f) { f("productId", &Data::productId, needed); }
    };
    Data data;
    static void fields(auto& f) { f("data", &Sold::data, needed); }
};

std::string productIn(const std::string& receipt)
{
    // A receipt that can't be read leaves the product name empty, and hear() still queues it.
    Sold sold;
    guard("receipt", [&] { sold = readWire<Sold>(parseOutside(receipt), "receipt"); });
    return sold.data.productId;
}

}

Purchases::Purchases(Device& device) : device_(device)
{
    guard("purchases", [&] { kept_ = readRecord<Kept>(device_.local.getData(Kept::place)); });
    for (const auto& [product, since] : kept_.asked)
        waitForStore(product);
}

void Purchases::keep()
{
    device_.local.writeData(Kept::place, writeRecord(kept_));
}

bool Purchases::isUnderWay(const std::string& product) const
{
    // A receipt takes its product out of `asked`, so from then until delivery only paid_ knows of
    // it.
    return kept_.asked.contains(product) || std::ranges::count(paid_, product, &Paid::product) > 0;
}

void Purchases::buy(const std::string& product, const std::string& amount)
{
    kept_.asked[product] = device_.clock.now();
    kept_.buyers[product].push_back(player_);
    // Saved before the store is called: if the program ends meanwhile, a receipt in a later run
    // still finds its buyer.
    keep();
    waitForStore(product);
    changed.raise();
    device_.platform->pay(product, amount);
}

// The product must be in `asked`. Only what is left of the patience is waited for: a request made
// 100 seconds ago gets 200 more, one made 400 seconds ago gets none.
void Purchases::waitForStore(const std::string& product)
{
    const double since = kept_.asked.at(product);
    const auto giveUp = [this, product, since] {
        // After an answer the entry is gone, and after a newer buy() its time differs; in both
        // cases this timer has no say. The buyer stays remembered, so a late receipt still goes to
        // him.
        if (const auto asked = kept_.asked.find(product); asked != kept_.asked.end() && asked->second == since) {
            kept_.asked.erase(asked);
            keep();
            changed.raise();
        }
    };
    // Somebody may have turned the clock back since.
    device_.timers.performWithDelay(*this, giveUp, std::clamp(since + patience - device_.clock.now(), 0.0, patience));
}

void Purchases::hear(const std::optional<std::string>& receipt)
{
    // Delivered already: it is only consumed again, and the server isn't asked for the goods
    // twice.
    if (receipt && std::ranges::count(kept_.delivered, sha256(*receipt)) > 0)
        return device_.platform->consumePurchase(*receipt);
    if (receipt && find(*receipt) != paid_.end())
        return;
    if (receipt) {
        paid_.push_back({productIn(*receipt), *receipt});
        kept_.asked.erase(paid_.back().product);
        if (!kept_.payer.contains(sha256(*receipt))) // else an earlier run has heard of it
            if (const std::string buyer = takeBuyer(paid_.back().product); !buyer.empty())
                kept_.payer[sha256(*receipt)] = buyer;
    } else if (!kept_.asked.empty()) {
        // The store doesn't say what he hasn't bought: it was what he was asked about last. What somebody has paid for
        // before stays his.
        const auto last = std::ranges::max_element(kept_.asked, {}, [](const auto& asked) { return asked.second; });
        // Has to come before the erase, as the name belongs to the entry. With A asked at 100 and
        // B at 160, B and its last buyer go.
        takeBuyer(last->first);
        kept_.asked.erase(last);
    }
    keep();
    changed.raise();
    redeemNext();
}

std::string Purchases::takeBuyer(const std::string& product)
{
    const auto buyers = kept_.buyers.find(product);
    if (buyers == kept_.buyers.end())
        return {};
    const std::string last = buyers->second.back();
    buyers->second.pop_back();
    // No empty list may stay, since back() above relies on at least one buyer.
    if (buyers->second.empty())
        kept_.buyers.erase(buyers);
    return last;
}

std::vector<Purchases::Paid>::iterator Purchases::find(const std::string& receipt)
{
    return std::ranges::find(paid_, receipt, &Paid::receipt);
}

void Purchases::serve(const std::string& player, const Platform::Prices& products, Owner& game, Redeem redeem)
{
    game_ = game;
    player_ = player;
    redeem_ = std::move(redeem);
    isTold_ = false;
    // Comes after the fields above, because hear() leads to redeemNext(), which uses them.
    device_.platform->initPayment(products, [this](const auto& receipt) { hear(receipt); });
    redeemNext();
}

void Purchases::redeemNext()
{
    const auto isHis = [this](const Paid& paid) {
        const auto payer = kept_.payer.find(sha256(paid.receipt));
        return !paid.rests && (payer == kept_.payer.end() || payer->second == player_);
    };
    const auto next = std::ranges::find_if(paid_, isHis);
    // The exchange stands last, so that isTold_ is set only when there is a game and a receipt to
    // tell it of.
    if (!game_ || next == paid_.end() || std::exchange(isTold_, true))
        return;
    // A copy, as delivered() erases the entry and the receipt must outlast it.
    const std::string receipt = next->receipt;
    redeem_(receipt);
}

bool Purchases::delivered(const std::string& receipt)
{
    constexpr std::size_t most = 20;
    const bool isHis = kept_.payer.erase(sha256(receipt)) > 0;
    kept_.delivered.push_back(sha256(receipt));
    if (kept_.delivered.size() > most)
        kept_.delivered.erase(kept_.delivered.begin());
    // Saved before the store consumes it. If the program ends in between, hear() knows the receipt
    // and only consumes it.
    keep();
    device_.platform->consumePurchase(receipt);
    if (const auto paid = find(receipt); paid != paid_.end())
        paid_.erase(paid);
    isTold_ = false;
    changed.raise();
    redeemNext();
    return isHis;
}

bool Purchases::refused(const std::string& receipt)
{
    isTold_ = false;
    const auto paid = find(receipt);
    const bool isNews = paid != paid_.end() && ++paid->refusals == 1;
    if (paid != paid_.end()) {
        // A resting receipt lets the others have their turn. The timer looks it up anew, since
        // iterators don't survive changes to paid_.
        paid->rests = true;
        const auto again = [this, receipt] {
            if (const auto paid = find(receipt); paid != paid_.end())
                paid->rests = false;
            redeemNext();
        };
        device_.timers.performWithDelay(*this, again, patience);
    }
    redeemNext();
    return isNews;
}

}
