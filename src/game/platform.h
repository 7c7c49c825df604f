#pragma once

#include "core/holds.h"
#include "core/owner.h"
#include "core/value.h"
#include "scene/geometry.h"

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace vq
{

class LocalData;
class Timers;
class VoiceSdk;
class VoxEngine;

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

    // What the store asks for a product, in the player's own money.
    struct Price {
        std::string text; // as the store writes it
        std::string currency;
        std::int64_t micros = 0; // millionths of it
    };
    using Prices = std::map<std::string, Price>; // by product
    // Hears the store's receipt, which goes to the server as it is; or nothing, when the player didn't buy what he was
    // led to last.
    using Bought = std::function<void(const std::optional<std::string>& receipt)>;

    virtual ~Platform() = default;

    // Which sign-ins and payments this build offers: "GooglePlay", "Orvandel", "QQ", "Russia", "Windows".
    virtual std::string channelType() const = 0;
    // For developers, until the program ends.
    virtual void setChannelType(std::string channel) = 0;

    // Asks without a word whether the player is signed in already. The game waits for whoever keeps the hold.
    virtual void fastLogin(Hold ready) = 0;
    virtual void login(LoginType type, Owner& owner, SignedIn done) = 0;
    virtual void logout() = 0;

    // Tells the store what is for sale, and for how much where it has no prices of its own. From now on `bought` hears
    // of each purchase, whenever the store tells of it, and again of each that was paid and never consumed.
    virtual void initPayment(const Prices& products, Bought bought) = 0;
    // There are none when the store can't be asked.
    virtual void queryInventoryAsync(Owner& owner, std::function<void(const Prices&)> done) = 0;
    virtual void pay(const std::string& product, const std::string& amount) = 0;
    // The server has delivered what this receipt is for.
    virtual void consumePurchase(const std::string& receipt) = 0;

    virtual void share(const Value& what) = 0;
    virtual void inviteFriend(const Value& what) = 0;
    virtual void sendMessageToFriend(const std::string& whom, const std::string& text) = 0;
    virtual void pushNotice(const Value& notice) = 0;
    virtual void cancelNotice(const Value& notice) = 0;
    // Counts something for one of the services that keep statistics.
    virtual void trackEvent(const std::string& service, const std::string& name, const Value& details) = 0;

    // How many pixels at each edge of the screen lie under a notch, a rounded corner or a sign of the system.
    virtual Insets coveredEdges() const = 0;
    virtual std::string deviceId() const = 0;
    virtual std::string getCurrentLanguage() const = 0;
    // Of the installed package; empty where nothing is installed.
    virtual std::string getVersionName() const = 0;
    // "wifi", "3g" or "no".
    virtual std::string getCurNetConnectStatus() const = 0;
    // What the system wrote down when the program last crashed, once; else empty.
    virtual std::string checkCrashReport() = 0;
    // Three figures of the memory that the program takes, in megabytes, as the system counts them.
    virtual std::array<int, 3> getAppProgressInfo() const = 0;

    virtual void copy2Clipboard(const std::string& text) = 0;
    virtual void openUrl(const std::string& url) = 0;
    // Whether the game has a page in a store, where players rate it.
    virtual bool hasStorePage() const = 0;
    virtual void goToGoogleMarket() = 0;

    // What only some hosts bring along; else null.
    virtual VoiceSdk* voiceSdk() = 0;
    virtual VoxEngine* voxEngine() = 0;
};

// Stands in for a phone on a desktop: it writes down what it was asked, and answers as a test has told it.
class DesktopPlatform final : public Platform
{
public:
    // Purchases that wait to be consumed are kept on the device, so that they outlast the program.
    DesktopPlatform(std::string its, std::string deviceId, LocalData& local, Timers& timers)
        : channel(std::move(its)), deviceId_(std::move(deviceId)), local_(local), timers_(timers)
    {
    }

    struct Asked {
        std::string what;
        Value with;
    };
    std::vector<Asked> asked;

    // The store's question to the player, who buys or not.
    struct Sale {
        std::string product;
        Price price;
        std::function<void(bool buys)> answer;
    };
    // Shows it; see charge/view/desktop_store.cpp. Without anybody to do so, everything is bought at once.
    std::function<void(const Sale&)> counter;
    // What becomes of a purchase that the player has agreed to. One that the store forgets to tell of is paid, and
    // heard at the next start.
    enum class Sells { well, never, untold } sells = Sells::well;
    double sellsAfter = 0; // seconds; until then nothing is paid

    std::string channel;
    std::map<LoginType, Account> accounts; // who signs in with what; a kind without an account fails
    Prices store;                          // what can be bought, as it was told; anything else fails
    std::string versionName;
    std::string network = "wifi";
    std::string crashReport;
    Insets covered;
    bool storePage = false;
    VoiceSdk* voice = nullptr;
    VoxEngine* vox = nullptr;

    std::string channelType() const override { return channel; }
    void setChannelType(std::string its) override { channel = std::move(its); }
    void fastLogin(Hold) override { note("fastLogin"); }
    void login(LoginType type, Owner& owner, SignedIn done) override;
    void logout() override { note("logout"); }
    void initPayment(const Prices& products, Bought bought) override;
    void queryInventoryAsync(Owner& owner, std::function<void(const Prices&)> done) override;
    void pay(const std::string& product, const std::string& amount) override;
    void consumePurchase(const std::string& receipt) override;
    void share(const Value& what) override { note("share", what); }
    void inviteFriend(const Value& what) override { note("invateFriend", what); }
    void sendMessageToFriend(const std::string& whom, const std::string& text) override;
    void pushNotice(const Value& notice) override { note("pushNotice", notice); }
    void cancelNotice(const Value& notice) override { note("cancelNotice", notice); }
    void trackEvent(const std::string& service, const std::string& name, const Value& details) override;
    Insets coveredEdges() const override { return covered; }
    std::string deviceId() const override { return deviceId_; }
    std::string getCurrentLanguage() const override;
    std::string getVersionName() const override { return versionName; }
    std::string getCurNetConnectStatus() const override { return network; }
    std::string checkCrashReport() override { return std::exchange(crashReport, {}); }
    std::array<int, 3> getAppProgressInfo() const override { return {}; }
    void copy2Clipboard(const std::string& text) override;
    void openUrl(const std::string& url) override;
    bool hasStorePage() const override { return storePage; }
    void goToGoogleMarket() override { note("goToGoogleMarket"); }
    VoiceSdk* voiceSdk() override { return voice; }
    VoxEngine* voxEngine() override { return vox; }

private:
    void note(const std::string& what, Value with = {}) { asked.push_back({what, std::move(with)}); }

    void sell(const std::string& product);

    std::string deviceId_;
    LocalData& local_;
    Timers& timers_;
    Owner selling_;
    Bought bought_ = [](const std::optional<std::string>&) {};
};

}
