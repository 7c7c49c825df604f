#include "charge/model/charge_mgr.h"

#include "bag/model/gained.h"
#include "game/lang_manager.h"
#include "game/plot_event.h"
#include "game/purchases.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

constexpr double micro = 1e6; // to a whole unit of money

std::string amountText(double amount)
{
    return fmt::format("{:.2f}", amount);
}

}

std::string productName(const std::string& id, const Product& product)
{
    return product.type == "payment" ? tr("recharge_tips4", product.diamond) : tr(product.type + "_" + id);
}

// clang-format off
ChargeMgr::ChargeMgr(Game& its)
    : MgrBase(its, "app.charge.ChargeMgr"),
      getViewData_(*this, {.done = [this](auto&, auto& told) { takeOffers(told); }}),
      redeem_(*this, {.done = [this](auto& purchase, auto& bought) { credited(purchase.purchaseJson, bought); },
                      .refused = [this](auto& purchase, const ServerReply& reply) {
                          if (game.device.purchases->refused(purchase.purchaseJson))
                              showRefusal(game, reply.msg);
                      }})
// clang-format on
{
    prices.bindWrites(*this, [this](const auto&) { buttonsChanged.raise(); });
    game.device.purchases->changed.bind(*this, [this] { buttonsChanged.raise(); });
}

// What was paid in an earlier run is shown in the city, and not to a scene that is about to go.
void ChargeMgr::onLogin(const LoginBlocks&, Hold)
{
    game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent& entry) {
        entry.removeMe();
        openStore();
    });
}

void ChargeMgr::openStore()
{
    Platform::Prices products;
    for (const auto& [id, product] : game.books.table<Product>())
        if (!product.Android_id.empty())
            products[product.Android_id] = {.text = "$" + amountText(product.price),
                                            .currency = "USD",
                                            .micros = static_cast<std::int64_t>(std::round(product.price * micro))};
    game.device.purchases->serve(game.user.accountId(), products, *this,
                                 [this](const std::string& receipt) { redeem_({receipt}); });
}

void ChargeMgr::buyItem(const std::string& storeId, std::int64_t diamonds)
{
    if (const std::string why = whyNot(storeId); !why.empty())
        return game.prompts->showMsg(why);
    game.timers.ignoreForeground(); // the store's own screen may send the game to the background for long
    game.device.purchases->buy(storeId, std::to_string(diamonds));
}

std::string ChargeMgr::whyNot(const std::string& storeId) const
{
    if (game.device.purchases->isUnderWay(storeId))
        return "charge_under_way";
    const ActivityMgr& cards = game.get<ActivityMgr>();
    const auto card = cards.cardKindOf(storeId);
    return card && !cards.canBuyMonthCard(*card) ? "msg_code_324" : "";
}

void ChargeMgr::credited(const std::string& receipt, const Credited& bought)
{
    const bool isHis = game.device.purchases->delivered(receipt);
    if (!isHis && bought.item_list.empty())
        return; // nobody knows who has paid: another player may have had the goods
    game.books.change([](Ledger& me) {
        auto& gift = me.mine<ActorInfo>().first_pay_gift;
        gift = gift->value_or(0); // the gift for the first top-up waits for him now
    });
    const auto* sold = productOf(game.device.tables, bought.product_id);
    if (sold)
        track(sold->row);
    // An answer without goods means that he has had them already, and that the answer which listed them got lost. It
    // doesn't say how many diamonds they were, so the notice gives no number.
    if (sold && bought.item_list.empty())
        game.prompts->tell(
            tr("charge_delivered", sold->row.type == "payment" ? tr("item_name_D") : productName(sold->id, sold->row)),
            [] {});
    else if (sold)
        count(std::stoi(sold->id));
    showRewards(game, {bought.item_list});
    if (getView(chargeMainView))
        refreshView();
    game.events.dispatchEvent({paymentSuccess, {{"itemId", bought.product_id}}});
}

void ChargeMgr::track(const Product& sold) const
{
    const auto listed = prices->find(sold.Android_id);
    const bool known = listed != prices->end();
    const std::string price = priceOf(sold);
    const std::string currency = known ? listed->second.currency : sold.currency_type;
    game.tracking.onPurchaseResult(sold.Android_id, price, currency, known ? listed->second : Platform::Price());
    game.tracking.onPurchaseSuccessCount(sold.Android_id, price, currency);
}

// Counts a purchase before the server's own count comes, so that meanwhile no button promises a gift that only the
// first purchases have.
void ChargeMgr::count(int id)
{
    for (auto* offers : {&normal, &special})
        if (const Offer* offer = offers->find(id))
            offers->set(id, {offer->count + 1, offer->ends, offer->isMonthCard});
}

void ChargeMgr::onBought(Owner& owner, const std::string& storeId, std::function<void()> then)
{
    game.events.addTaskListener(owner, paymentSuccess, [storeId, then = std::move(then)](const TaskEvent& purchase) {
        if (purchase.event.get<std::string>("itemId") == storeId)
            then();
    });
}

std::string ChargeMgr::priceOf(const Product& product) const
{
    const auto listed = prices->find(product.Android_id);
    return listed == prices->end() ? amountText(product.price) : listed->second.text;
}

std::string ChargeMgr::originalPriceOf(const Product& product) const
{
    if (product.original_price <= 0 || product.price <= 0)
        return {};
    const auto listed = prices->find(product.Android_id);
    if (listed == prices->end())
        return amountText(product.original_price);
    const double now = static_cast<double>(listed->second.micros) / micro;
    const std::string amount = fmt::format("{:.0f}", std::ceil(now * product.original_price / product.price));
    // Written as the store writes the price: "$0.99" gives "$5".
    constexpr const char* digits = "0123456789";
    const std::string& text = listed->second.text;
    const std::size_t first = text.find_first_of(digits);
    return first == std::string::npos ? amount
                                      : text.substr(0, first) + amount + text.substr(text.find_last_of(digits) + 1);
}

void ChargeMgr::refreshView()
{
    askForPrices();
    getViewData_();
}

void ChargeMgr::askForPrices()
{
    game.device.platform->queryInventoryAsync(*this, [this](const Platform::Prices& told) {
        if (!told.empty())
            prices = told;
    });
}

void ChargeMgr::takeOffers(const ProductOffers& told)
{
    const auto known = [&](const std::map<std::string, ProductOffer>& offers) {
        std::map<int, Offer> taken;
        for (const auto& [id, offer] : offers)
            if (const Product* product = game.books.table<Product>().find(id))
                taken[std::stoi(id)] = {
                    offer.count,
                    offer.last_time ? std::optional(game.serverTime.now() + double(*offer.last_time)) : std::nullopt,
                    product->type == "month"};
        return taken;
    };
    normal.updateTo(known(told.normal));
    special.updateTo(known(told.special));
}

}
