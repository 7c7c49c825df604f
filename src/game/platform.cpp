#include "game/platform.h"

#include "core/log.h"

#include <SDL.h>

namespace vq
{

void DesktopPlatform::login(LoginType type, Owner&, SignedIn done)
{
    note("login", static_cast<int>(type));
    auto account = accounts.find(type);
    if (account != accounts.end())
        done(account->second, "");
    else
        done(std::nullopt, "login_not_here");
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
