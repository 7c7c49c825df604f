#include "game/purchases.h"

#include "core/digest.h"
#include "core/outside.h"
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
    return kept_.asked.contains(product) || std::ranges::count(paid_, product, &Paid::product) > 0;
}

void Purchases::buy(const std::string& product, const std::string& amount)
{
    kept_.asked[product] = device_.clock.now();
    keep();
    waitForStore(product);
    changed.raise();
    device_.platform->pay(product, amount);
}

void Purchases::waitForStore(const std::string& product)
{
    constexpr double patience = 300; // seconds
    const double since = kept_.asked.at(product);
    const auto giveUp = [this, product, since] {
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
    if (receipt && std::ranges::count(kept_.delivered, sha256(*receipt)) > 0)
        return device_.platform->consumePurchase(*receipt);
    if (receipt && std::ranges::count(paid_, *receipt, &Paid::receipt) > 0)
        return;
    if (receipt) {
        paid_.push_back({productIn(*receipt), *receipt});
        kept_.asked.erase(paid_.back().product);
    } else if (!kept_.asked.empty()) {
        // The store doesn't say what he hasn't bought: it was what he was asked about last.
        kept_.asked.erase(std::ranges::max_element(kept_.asked, {}, [](const auto& asked) { return asked.second; }));
    }
    keep();
    changed.raise();
    redeemNext();
}

void Purchases::serve(const Platform::Prices& products, Owner& game, Redeem redeem)
{
    game_ = game;
    redeem_ = std::move(redeem);
    isTold_ = false;
    device_.platform->initPayment(products, [this](const auto& receipt) { hear(receipt); });
    redeemNext();
}

void Purchases::redeemNext()
{
    if (!game_ || paid_.empty() || std::exchange(isTold_, true))
        return;
    const std::string receipt = paid_.front().receipt;
    redeem_(receipt);
}

void Purchases::delivered(const std::string& receipt)
{
    constexpr std::size_t most = 20;
    kept_.delivered.push_back(sha256(receipt));
    if (kept_.delivered.size() > most)
        kept_.delivered.erase(kept_.delivered.begin());
    keep();
    device_.platform->consumePurchase(receipt);
    settle(receipt);
}

// The store will tell of it again at the next start.
void Purchases::refused(const std::string& receipt)
{
    settle(receipt);
}

void Purchases::settle(const std::string& receipt)
{
    std::erase_if(paid_, [&](const Paid& paid) { return paid.receipt == receipt; });
    isTold_ = false;
    changed.raise();
    redeemNext();
}

}
