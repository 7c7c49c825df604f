#pragma once

#include "game/server_action.h"
#include "login/model/key_ring.h"
#include "login/rules/actions.h"

namespace vq
{

// One of the castles that a guest has on this device. Name and level of its lord are noted there while he plays.
struct GuestCastle {
    std::string account;
    std::string lord; // empty when he was never noted
    int lv = 0;
    bool opens = false; // its key can be read

    static void fields(auto& f)
    {
        f("lord", &GuestCastle::lord);
        f("lv", &GuestCastle::lv);
    }
};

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

    static constexpr const char* castlesView = "app.login.CastlesView";
    // Signs in a guest who has been asked which of his castles he wants.
    void enterCastle(const std::string& account);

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
    // Signs in with an account that only this device knows, a guest's or the one that QQ has let in; `data.uid` is the
    // id of the first. `again` follows when the player begins another.
    void loginHere(const std::string& kind, LoginData data, std::function<void()> again);
    // For a player who can't come in with his last account, or has several: asks which one he wants, or whether to
    // begin another. `stranger` is an account that the server doesn't know.
    void offerOthers(const std::string& kind, const LoginData& data, std::function<void()> again,
                     const std::string& stranger = {});
    GuestCastle castleOf(const KeyRing::Key& key) const;
    void noteLord();
    void backToButtons();

    std::string guest_; // the account of the guest who signs in

    const Request<action::thankForUpdate> claimUpdateReward_;
    const Request<action::viewWorlds> viewWorlds_;
};

}
