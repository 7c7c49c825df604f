#pragma once

#include "core/owner.h"
#include "core/value.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace vq
{

// The phone around the game: stores, social sign-in, sharing, notices, the clipboard. Each channel the game is sold in
// has its own; a desktop has the stand-in below.
class Platform
{
public:
    // How a player signed in last; the numbers are stored.
    enum class LoginType { LOGIN_WITH_NONE = 0, LOGIN_WITH_GOOGLE = 1, LOGIN_WITH_FACEBOOK = 2, LOGIN_WITH_VK = 3 };

    struct Account {
        std::string id;
        std::string displayName;
        std::string userToken; // for the server; the id when the service gives none
    };
    // Hears the account, or why there is none.
    using SignedIn = std::function<void(const std::optional<Account>& account, const std::string& fault)>;

    virtual ~Platform() = default;

    // Which sign-ins and payments this build offers: "GooglePlay", "Orvandel", "QQ", "Russia", "Windows".
    virtual std::string channelType() const = 0;

    virtual void login(LoginType type, Owner& owner, SignedIn done) = 0;
    virtual void logout() = 0;
    // Asks the store to sell; the purchase comes as an event of the game, also after a restart.
    virtual void pay(const std::string& product, const std::string& amount) = 0;
    virtual void queryInventoryAsync() = 0;
    virtual void consumePurchase() = 0;
    virtual void share(const Value& what) = 0;
    virtual void invateFriend(const Value& what) = 0;
    virtual void pushNotice(const Value& notice) = 0;
    virtual void cancelNotice(const Value& notice) = 0;

    virtual std::string deviceId() const = 0;
    virtual std::string getCurrentLanguage() const = 0;
    virtual void copy2Clipboard(const std::string& text) = 0;
    virtual void openUrl(const std::string& url) = 0;
};

// Stands in for a phone on a desktop: it writes down what it was asked, and answers as a test has told it.
class DesktopPlatform final : public Platform
{
public:
    DesktopPlatform(std::string channel, std::string deviceId)
        : channel_(std::move(channel)), deviceId_(std::move(deviceId))
    {
    }

    struct Asked {
        std::string what;
        Value with;
    };
    std::vector<Asked> asked;
    std::map<LoginType, Account> accounts; // who signs in with what; a kind without an account fails

    std::string channelType() const override { return channel_; }
    void login(LoginType type, Owner& owner, SignedIn done) override;
    void logout() override { note("logout"); }
    void pay(const std::string& product, const std::string& amount) override { note("pay", {product, amount}); }
    void queryInventoryAsync() override { note("queryInventoryAsync"); }
    void consumePurchase() override { note("consumePurchase"); }
    void share(const Value& what) override { note("share", what); }
    void invateFriend(const Value& what) override { note("invateFriend", what); }
    void pushNotice(const Value& notice) override { note("pushNotice", notice); }
    void cancelNotice(const Value& notice) override { note("cancelNotice", notice); }
    std::string deviceId() const override { return deviceId_; }
    std::string getCurrentLanguage() const override;
    void copy2Clipboard(const std::string& text) override;
    void openUrl(const std::string& url) override;

private:
    void note(const std::string& what, Value with = {}) { asked.push_back({what, std::move(with)}); }

    std::string channel_;
    std::string deviceId_;
};

}
