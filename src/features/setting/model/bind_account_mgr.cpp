/*
 * Keeps what is known of a guest's links to networks, and changes one after a sign-in with that
 * network. getBindInfo() asks for the links until `known` is set, which happens when its request
 * is done. toggle() first gets an account from the platform, and only then sends the link or its
 * removal. changeAccount() sends nothing: it stores the network and restarts.
 */
#include "setting/model/bind_account_mgr.h"

#include "login/model/login_mgr.h"

namespace vq
{

namespace
{
using LoginType = Platform::LoginType;
constexpr Network facebook{AccountBindType::FB, LoginType::LOGIN_WITH_FACEBOOK, "Mobile_Accsetting_5", "icon_facebook"};
constexpr Network google{AccountBindType::GP, LoginType::LOGIN_WITH_GOOGLE, "Mobile_Accsetting_6", "icon_google"};
constexpr Network vk{AccountBindType::VK, LoginType::LOGIN_WITH_VK, "VK", "icon_VK"};
}

BindAccountMgr::BindAccountMgr(Game& its)
    : MgrBase(its, "app.Mgr.BindAcountMgr"), requestBindInfo(*this, {.done = [this](auto&, auto&) { known = true; }})
{
    keepLater(bindInfo);
}

std::vector<Network> BindAccountMgr::networks() const
{
    const auto offered = game.get<LoginMgr>().offered();
    std::vector<Network> found;
    // The order here decides, not that of `offered`: with Google and Facebook offered, Facebook
    // still comes first.
    for (const Network& network : {facebook, vk, google})
        if (std::ranges::count(offered, network.login) > 0)
            found.push_back(network);
    return found;
}

void BindAccountMgr::getBindInfo()
{
    if (!known)
        requestBindInfo();
}

bool BindAccountMgr::haveBindAccount() const
{
    // Unlinking stores false under the code, so the values count and not the presence of an entry.
    return std::ranges::any_of(bindInfo.binding_data, [](const auto& entry) { return entry.second; });
}

void BindAccountMgr::toggle(const Network& network)
{
    // The mask is held by the callback, so it lasts until the platform lets go of that.
    const auto signedIn = [this, network, mask = game.loading.take()](const auto& account, const std::string& fault) {
        if (!account)
            return game.prompts->showMsg(fault);
        // Looked up after the sign-in, so the state at that moment decides between linking and
        // unlinking.
        const bool bound = haveBindThisPlatform(network.code);
        Binding binding{account->id, network.code};
        // The other networks send the user token, or the id where that is empty. Google sends an
        // empty token to link, and leaves the field unset to unlink.
        if (network.login != LoginType::LOGIN_WITH_GOOGLE)
            binding.pf_access_token = account->userToken.empty() ? account->id : account->userToken;
        else if (!bound)
            binding.pf_access_token = "";
        bound ? unBindAccount(binding) : bindAccount(binding);
    };
    game.device.platform->login(network.login, *this, signedIn);
}

void BindAccountMgr::changeAccount(const Network& network)
{
    // Has to be stored before the restart, as the next sign-in goes by it.
    game.device.settings.lastLoginType = static_cast<int>(network.login);
    game.device.settings.saveSetting();
    game.restart();
}

}
