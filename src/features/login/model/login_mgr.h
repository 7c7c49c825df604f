#pragma once

#include "game/server_action.h"
#include "login/rules/actions.h"

namespace vq
{

// Turns every way of signing in into the session's login, and remembers on this device how the player came in last.
class LoginMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "LoginMgr";
    explicit LoginMgr(Game& its);

    using LoginType = Platform::LoginType;

    // What the sign-in screen offers on this channel, from left to right.
    std::vector<LoginType> offered() const;
    // The kind that is to be repeated without asking, if there is one.
    std::optional<LoginType> automatic() const;

    void login(LoginType type);

    static std::string guestName();

    // What a developer has typed into his panel last.
    struct Typed {
        std::string account, password, server;
    };
    Typed getDefaultData() const;
    void setDefaultData(const Typed& typed);

    bool offersQQ() const;
    // Until QQ has let this device in once, it wants the code that the player finds there.
    bool needsQQCode() const { return !game.device.local.get(User::qqSpaceHasBind); }
    static constexpr const char* qqBindingView = "app.login.QQBindingView";
    void loginWithQQ(std::optional<std::string> code = {});

    // Whoever comes back with a new version gets a thank-you, once. `granted` hears what it was.
    void getUpdateReward(Owner& owner, std::function<void(const Items&)> granted);

    static constexpr const char* changeServerView = "app.View.GM.ChangeServerView";
    // Shows the player all worlds.
    void getServerInfo();
    // Leaves this world; the sign-in that follows leads into the other.
    void enterWorld(int backId);

private:
    void loginAsGuest();
    void loginWith(LoginType type, const Platform::Account& account);
    // Signs in with an account that only this device knows, a guest's or the one that QQ has let in. Its id is kept
    // under the name of its kind, beside its secret, before the server hears of either; `data.uid` is the id of the
    // first. Where the secret is lost, the player is told and may begin another; `again` follows then.
    void loginHere(const std::string& kind, LoginData data, std::function<void()> again);
    void offerAnother(const std::string& kind, std::function<void()> again);
    void backToButtons();

    const Request<action::thankForUpdate> claimUpdateReward_;
    const Request<action::viewWorlds> viewWorlds_;
};

}
