/*
 * Turns what happens in the game into calls of named plugins on the platform. Calls to the
 * TalkingData objects go out on every channel, while the rest first pass `trackerOf`, which reads
 * the channel afresh each time. `sendEvent` and `tellFacebook` both end in `callPhone`, the one
 * way out, and its guard wraps each call by itself, so that one that throws doesn't hold up the
 * next. The only state changed here is the login count in the device's settings.
 */
#include "game/motion_tracking.h"

#include "game/device.h"

namespace vq
{

namespace
{

// Each reports to TalkingData, and the last two to more.
enum class Tracker { talkingData, FaceBook, TrackingRussia };

// A service that takes events of a type, a name and parameters.
struct Service {
    const char* plugin;
    const char* call;
};
using Services = std::initializer_list<Service>;

constexpr Service google{"pluginGoogleAnalytics", "googleAnalyticsEvent"};
constexpr Service facebook{"pluginFaceBook", "facebookEvent"};
constexpr Service adjust{"pluginAdjust", "adjustEvent"};

constexpr const char* facebookTask = "3"; // its kind of event
constexpr int countedLogins = 2;

// A channel that isn't named here falls back to `talkingData`, which shuts out both `tellFacebook`
// and `sendRussianEvent`.
Tracker trackerOf(const Device& device)
{
    const std::string channel = device.platform->channelType();
    if (channel == "GooglePlay" || channel == "Orvandel")
        return Tracker::FaceBook;
    return channel == "Russia" ? Tracker::TrackingRussia : Tracker::talkingData;
}

// The arguments go as one array in the order given, so order and type matter to the plugin: item
// "7" used three times arrives as ["7", 3].
template <class... Args>
void callPhone(Device& device, const char* object, const char* name, const Args&... args)
{
    guard("statistics", [&] { device.platform->trackEvent(object, name, Value::array({Value(args)...})); });
}

template <class... Args>
void tellFacebook(Device& device, const char* name, const Args&... args)
{
    // This lets the Russian channel through as well. A caller that means `Tracker::FaceBook` alone
    // has to check for it first, as `setLevel` does.
    if (trackerOf(device) != Tracker::talkingData)
        callPhone(device, facebook.plugin, name, args...);
}

void sendEvent(Device& device, Services services, const char* type, const std::string& name, const Value& params)
{
    // The parameters travel as compact JSON text, a single string beside type and name. With
    // `replace`, broken UTF-8 in a name becomes a substitute character, where the default would
    // throw, and outside the guard at that.
    const std::string text = params.dump(-1, ' ', false, Value::error_handler_t::replace);
    for (const Service& service : services)
        callPhone(device, service.plugin, service.call, type, name, text);
}

void sendRussianEvent(Device& device, Services services, const char* type, const std::string& name,
                      const Value& params = Value::array())
{
    if (trackerOf(device) == Tracker::TrackingRussia)
        sendEvent(device, services, type, name, params);
}

}

void MotionTracking::StartUpApp()
{
    sendRussianEvent(device_, {google, facebook}, "ET_Other", "Start_Up");
}

void MotionTracking::clickLoginButton()
{
    // Leaving here keeps `loginIndex` untouched on other channels, so it counts Russian logins
    // only.
    if (trackerOf(device_) != Tracker::TrackingRussia)
        return;
    sendRussianEvent(device_, {google, facebook}, "ET_Other", "Login_Success");
    sendRussianEvent(device_, {adjust}, "ET_Other", "Login_uniq");
    sendRussianEvent(device_, {adjust}, "ET_Other", "Login_all");
    const int index = device_.settings.loginIndex + 1;
    device_.settings.loginIndex = index;
    // From a stored 0, the first two logins send LoginIndex1 and LoginIndex2 and are saved. The
    // third raises the count in memory and stops here, without a save.
    if (index > countedLogins)
        return;
    sendRussianEvent(device_, {google, facebook}, "ET_Other", fmt::format("LoginIndex{}", index));
    device_.settings.saveSetting();
}

void MotionTracking::setAccount(const std::string& uid, const std::string& name, int level, int world)
{
    callPhone(device_, "TDGAAccount", "setAccount", uid);
    callPhone(device_, "TDGAAccount", "setAccountName", name);
    callPhone(device_, "TDGAAccount", "setLevel", level);
    callPhone(device_, "TDGAAccount", "setGameServer", world);
    tellFacebook(device_, "logFacebookEvent", textOf(level));
    clickLoginButton();
}

void MotionTracking::setLevel(int level)
{
    callPhone(device_, "TDGAAccount", "setLevel", level);
    // The Russian channel is left out because the event below already brings it the level, through
    // the same plugin.
    if (trackerOf(device_) == Tracker::FaceBook)
        tellFacebook(device_, "logFacebookEvent", textOf(level));
    sendRussianEvent(device_, {google, facebook, adjust}, "ET_Level", "LVL" + textOf(level),
                     {{"level", textOf(level)}});
}

void MotionTracking::beginTask(const std::string& id)
{
    callPhone(device_, "TDGAMission", "onBegin", id);
}

void MotionTracking::finishTask(const std::string& id)
{
    callPhone(device_, "TDGAMission", "onCompleted", id);
    tellFacebook(device_, "logFacebookEvent", id, facebookTask);
}

void MotionTracking::finishAllGuideStep()
{
    sendRussianEvent(device_, {google, facebook}, "ET_Other", "Finsh_All_Guide");
}

void MotionTracking::useItem(const std::string& id, std::int64_t count)
{
    callPhone(device_, "TDGAItem", "onUse", id, count);
    tellFacebook(device_, "onEvent", fmt::format("UseItem:{},Num:{}", id, count));
}

void MotionTracking::onEvent(const std::string& id, const Value& data)
{
    callPhone(device_, "TalkingDataGA", "onEvent", id, data);
    tellFacebook(device_, "onEvent", id);
}

void MotionTracking::onPurchase(const std::string& item, std::int64_t count, double price)
{
    callPhone(device_, "TDGAItem", "onPurchase", item, count, price);
}

void MotionTracking::onPurchaseResult(const std::string& product, const std::string& price, const std::string& currency,
                                      const Platform::Price& listed)
{
    const Value params{
        {"price", price},
        {"itemName", product},
        {"currency", currency},
        {"PriceAmountMicros", static_cast<double>(listed.micros) / 1e6}, // in whole units, though it is called "micros"
        {"currency_type", listed.currency}};
    // Calls `sendEvent` directly, since `sendRussianEvent` would drop it on this channel. The two
    // conditions exclude each other, so a purchase is never reported twice.
    if (trackerOf(device_) == Tracker::FaceBook)
        sendEvent(device_, {facebook}, "ET_Recharge", "IAP_" + product, params);
    sendRussianEvent(device_, {google, facebook, adjust}, "ET_Recharge", "IAP_" + product, params);
}

void MotionTracking::onPurchaseSuccessCount(const std::string& product, const std::string& price,
                                            const std::string& currency)
{
    sendRussianEvent(device_, {google, facebook}, "ET_RechargeCount", "IAP_" + product + "_Count",
                     {{"itemName", ""}, {"price", price}, {"currency", currency}});
}

void MotionTracking::DownloadResEvent(int stage, std::string_view phase)
{
    // Stage 1 with phase "Begin" gives EN_LoadResBegin1.
    sendRussianEvent(device_, {google, facebook}, "ET_LoadRes", fmt::format("EN_LoadRes{}{}", phase, stage));
}

}
