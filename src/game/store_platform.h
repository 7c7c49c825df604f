#pragma once

#include "game/platform.h"

namespace vq
{

// The phone's own side of the game: the classes that a package brings along for its store and for social networks. All
// of it happens on the game's thread.
class PhoneSide
{
public:
    using Answer = std::function<void(const std::string& text)>;

    virtual ~PhoneSide() = default;
    // Calls a method. Some return a text, and some call `answer` once.
    virtual std::string call(std::string_view object, const std::string& method, const Value& args, Answer answer) = 0;

    // What it tells by itself, such as "M_HandlePurchase" with a receipt.
    std::function<void(std::string_view name, const std::string& text)> tells;
};

// What the bridge to a store can do.
struct Store {
    std::string_view channel;
    bool sells = false;          // through Google, which also signs players in
    bool hasVK = false;          // to sign in with
    std::string_view friends;    // who shares and invites
    std::string_view invitation; // the field that the bridge adds to one; without it there are none
    bool isOld = false;          // plug-ins that answer a sign-in with Google by name, and share only a link
};
// A channel without a row of its own is like "GooglePlay".
const Store& storeOf(std::string_view channel);

// The platform on a phone: whatever concerns money, accounts and friends goes through the store's bridge, and all else
// is the device's own affair.
class StorePlatform final : public Platform
{
public:
    // `appLink` is the game's page at a social network. Both others outlive this.
    StorePlatform(std::string channel, PhoneSide& phone, Platform& device, std::string appLink);

    std::string channelType() const override { return channel_; }
    void setChannelType(std::string channel) override { channel_ = std::move(channel); }

    void fastLogin(Hold ready) override;
    void login(LoginType type, Owner& owner, SignedIn done) override;
    void logout() override;

    void initPayment(const Prices& products, Bought bought) override;
    void queryInventoryAsync(Owner& owner, std::function<void(const Prices&)> done) override;
    void pay(const std::string& product, const std::string& amount) override;
    void consumePurchase(const std::string& receipt) override;

    void share(const Value& what) override;
    void inviteFriend(const Value& what) override;
    void sendMessageToFriend(const std::string& whom, const std::string& text) override;
    void pushNotice(const Value& notice) override;
    void cancelNotice(const Value& notice) override;
    void trackEvent(const std::string& service, const std::string& name, const Value& details) override;

    Insets coveredEdges() const override;
    std::string deviceId() const override { return device_.deviceId(); }
    std::string getCurrentLanguage() const override;
    std::string getVersionName() const override;
    std::string getCurNetConnectStatus() const override { return device_.getCurNetConnectStatus(); }
    std::string checkCrashReport() override { return device_.checkCrashReport(); }
    std::array<int, 3> getAppProgressInfo() const override { return device_.getAppProgressInfo(); }
    void copy2Clipboard(const std::string& text) override { device_.copy2Clipboard(text); }
    void openUrl(const std::string& url) override { device_.openUrl(url); }
    bool hasStorePage() const override { return device_.hasStorePage(); }
    void goToGoogleMarket() override { device_.goToGoogleMarket(); }
    VoiceSdk* voiceSdk() override { return device_.voiceSdk(); }
    VoxEngine* voxEngine() override { return device_.voxEngine(); }

private:
    // Who waits for an answer that comes by name. It comes once, unless he has gone.
    template <class... Args>
    struct Waiting {
        Weak<Owner> owner;
        std::function<void(Args...)> done;

        void answer(Args... args)
        {
            if (const auto then = std::exchange(done, {}); then && owner)
                then(args...);
        }
    };

    void call(std::string_view object, const std::string& method, const Value& args = Value::array(),
              PhoneSide::Answer answer = {}) const;
    void hear(std::string_view name, const std::string& text);
    void signedIn(const std::string& account);

    std::string channel_;
    PhoneSide& phone_;
    Platform& device_;
    const std::string appLink_;
    LoginType current_ = LoginType::LOGIN_WITH_NONE;
    Waiting<const std::optional<Account>&, const std::string&> signingIn_;
    Waiting<const Prices&> pricing_;
    Bought bought_ = [](const std::optional<std::string>&) {};
    std::string lastReceipt_;
};

}
