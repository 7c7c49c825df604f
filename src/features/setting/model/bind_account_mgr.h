#pragma once

#include "game/server_action.h"
#include "setting/rules/actions.h"

namespace vq
{

// A network that a guest can link his game to.
struct Network {
    const char* code;
    Platform::LoginType login;
    const char* name; // a key, or the name itself
    const char* icon;
};

// Links a guest's game to accounts of social networks, so that it isn't lost with the device.
class BindAccountMgr final : public MgrBase
{
public:
    static constexpr const char* key = "BindAcountMgr";
    explicit BindAccountMgr(Game& its);

    // Those with which the player can also sign in, in their order on the screen.
    std::vector<Network> networks() const;

    BindInfo bindInfo;
    // Asks for it, unless it is known already.
    void getBindInfo();
    Observable<bool> known{false};
    bool haveBindAccount() const;
    bool haveBindThisPlatform(const std::string& code) const { return bindInfo.binding_data.get(code); }

    // Signs in with the network, then links its account, or lets go of the one that is linked.
    void toggle(const Network& network);
    // Starts the game anew, which then signs in with the network.
    void changeAccount(const Network& network);

private:
    const Request<action::viewBinding> requestBindInfo;
    const Request<action::bindAccount> bindAccount{*this};
    const Request<action::unbindAccount> unBindAccount{*this};
};

}
