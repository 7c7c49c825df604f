#include "game/platform.h"

#include "core/log.h"
#include "session/rules/session.h"

#include <SDL.h>

namespace vq
{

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

void DesktopPlatform::initPayment(const std::vector<std::string>& products, Owner&, Bought unhandled)
{
    note("initPayment", products);
    if (const auto receipt = unconsumed_)
        unhandled(receipt);
}

void DesktopPlatform::queryInventoryAsync(Owner&, std::function<void(const Prices&)> done)
{
    note("queryInventoryAsync");
    done(store);
}

void DesktopPlatform::pay(const std::string& product, const std::string& amount, Owner&, Bought done)
{
    note("pay", Value::array({product, amount}));
    if (!store.contains(product))
        return done(std::nullopt);
    const std::string receipt = Value{{"data", {{"productId", product}}}}.dump();
    unconsumed_ = receipt;
    done(receipt);
}

void DesktopPlatform::consumePurchase()
{
    note("consumePurchase");
    unconsumed_.reset();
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
