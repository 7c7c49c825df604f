/*
 * Plays the store, the sign-in and the system services on a desktop, and notes each call made here
 * in `asked`. A purchase runs from pay through the counter's answer to sell, which stores a
 * receipt and reports it to `bought_`. The receipt stays in local data until consumePurchase
 * removes it, and initPayment reports whatever is left there. So initPayment comes first: it fills
 * `store`, without which pay finds no product, and sets the handler that hears the outcome.
 */
#include "game/platform.h"

#include "charge/rules/products.h"
#include "core/local_data.h"
#include "core/log.h"
#include "core/timers.h"
#include "session/rules/session.h"

#include <SDL.h>

namespace vq
{

namespace
{

// Receipts of what was paid and not consumed.
const LocalKey<std::vector<std::string>> unconsumed{"STORE_UNCONSUMED", {}};

}

void DesktopPlatform::login(LoginType type, Owner&, SignedIn done)
{
    note("login", static_cast<int>(type));
    auto account = accounts.find(type);
    if (account == accounts.end())
        return done(std::nullopt, "login_not_here");
    // A copy, so that the token filled in below doesn't end up in `accounts`. With Google an empty
    // token stays empty and reaches the caller as it is.
    Account vouched = account->second;
    if (vouched.userToken.empty() && type != LoginType::LOGIN_WITH_GOOGLE)
        vouched.userToken = standInToken(vouched.id);
    done(vouched, "");
}

void DesktopPlatform::initPayment(const Prices& products, Bought bought)
{
    note("initPayment", static_cast<int>(products.size()));
    store = products;
    bought_ = std::move(bought);
    // The handler is set before this loop, as it hears the leftover receipts before initPayment
    // returns.
    for (const std::string& receipt : local_.get(unconsumed))
        bought_(receipt);
}

void DesktopPlatform::queryInventoryAsync(Owner&, std::function<void(const Prices&)> done)
{
    note("queryInventoryAsync");
    done(store);
}

void DesktopPlatform::pay(const std::string& product, const std::string& amount)
{
    note("pay", Value::array({product, amount}));
    const auto price = store.find(product);
    if (price == store.end())
        return bought_(std::nullopt);
    const Sale sale{product, price->second, [this, product](bool buys) {
                        if (!buys)
                            bought_(std::nullopt);
                        else if (sellsAfter > 0)
                            timers_.performWithDelay(
                                selling_, [this, product] { sell(product); }, sellsAfter);
                        else
                            sell(product);
                    }};
    // Without a counter the sale is agreed to at once; with `sellsAfter` at 0, `bought_` may then
    // be called before pay returns.
    counter ? counter(sale) : sale.answer(true);
}

void DesktopPlatform::sell(const std::string& product)
{
    if (sells == Sells::never)
        return bought_(std::nullopt);
    const std::string receipt = writeRecord(standInReceipt(product)).dump();
    // Stored before `bought_` hears of it, because the handler may consume the receipt at once,
    // and that must find it in the list.
    auto waiting = local_.get(unconsumed);
    waiting.push_back(receipt);
    local_.set(unconsumed, waiting);
    if (sells != Sells::untold)
        bought_(receipt);
}

void DesktopPlatform::consumePurchase(const std::string& receipt)
{
    note("consumePurchase", receipt);
    auto waiting = local_.get(unconsumed);
    // Removes every equal entry; a receipt that isn't listed changes nothing.
    std::erase(waiting, receipt);
    local_.set(unconsumed, waiting);
}

void DesktopPlatform::sendMessageToFriend(const std::string& whom, const std::string& text)
{
    note("sendMessageToFriend", Value::array({whom, text}));
}

void DesktopPlatform::trackEvent(const std::string& service, const std::string& name, const Value& details)
{
    note("trackEvent", Value::array({service, name, details}));
}

std::string DesktopPlatform::getCurrentLanguage() const
{
    std::string language = "en";
    if (SDL_Locale* locales = SDL_GetPreferredLocales()) {
        // Only the first locale counts: "pt" with country "BR" gives "pt-BR", without a country
        // "pt".
        if (locales->language)
            language = locales->language + (locales->country ? "-" + std::string(locales->country) : "");
        SDL_free(locales);
    }
    return language;
}

void DesktopPlatform::copy2Clipboard(const std::string& text)
{
    note("copy2Clipboard", text);
    // SDL's clipboard needs the video subsystem; without it the text is only noted.
    if (SDL_WasInit(SDL_INIT_VIDEO))
        SDL_SetClipboardText(text.c_str());
}

void DesktopPlatform::openUrl(const std::string& url)
{
    note("openUrl", url);
    // Only a web page: an address may come from the server.
    if (url.starts_with("https://") || url.starts_with("http://"))
        SDL_OpenURL(url.c_str());
}

}
