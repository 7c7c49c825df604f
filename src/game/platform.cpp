#include "game/platform.h"

#include "charge/rules/products.h"
#include "core/local_data.h"
#include "core/log.h"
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
    Account vouched = account->second;
    if (vouched.userToken.empty() && type != LoginType::LOGIN_WITH_GOOGLE)
        vouched.userToken = standInToken(vouched.id);
    done(vouched, "");
}

void DesktopPlatform::initPayment(const Prices& products, Owner& owner, Bought unhandled)
{
    note("initPayment", static_cast<int>(products.size()));
    store = products;
    const Weak<Owner> buyer(owner);
    for (const std::string& receipt : local_.get(unconsumed))
        if (buyer)
            unhandled(receipt);
}

void DesktopPlatform::queryInventoryAsync(Owner&, std::function<void(const Prices&)> done)
{
    note("queryInventoryAsync");
    done(store);
}

void DesktopPlatform::pay(const std::string& product, const std::string& amount, Owner& owner, Bought done)
{
    note("pay", Value::array({product, amount}));
    const auto price = store.find(product);
    if (price == store.end())
        return done(std::nullopt);
    const Sale sale{product, price->second, [this, product, buyer = Weak<Owner>(owner), done](bool buys) {
                        std::optional<std::string> receipt;
                        if (buys && sells != Sells::never) {
                            receipt = writeRecord(standInReceipt(product)).dump();
                            auto waiting = local_.get(unconsumed);
                            waiting.push_back(*receipt);
                            local_.set(unconsumed, waiting);
                        }
                        if (buyer && !(receipt && sells == Sells::untold))
                            done(receipt);
                    }};
    counter ? counter(sale) : sale.answer(true);
}

void DesktopPlatform::consumePurchase(const std::string& receipt)
{
    note("consumePurchase", receipt);
    auto waiting = local_.get(unconsumed);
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
        if (locales->language)
            language = locales->language + (locales->country ? "-" + std::string(locales->country) : "");
        SDL_free(locales);
    }
    return language;
}

void DesktopPlatform::copy2Clipboard(const std::string& text)
{
    note("copy2Clipboard", text);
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
