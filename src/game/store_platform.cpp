/*
 * Stands between the game and the plugins on the phone. Requests go out through `call`, with the
 * name of a plugin, a method and its arguments; answers come back through the callback given along
 * or, as named messages, through `hear`. The row of `stores` for the channel decides what is
 * offered at all. Those who wait are remembered in `signingIn_`, `pricing_` and `bought_`, which
 * are therefore set before the phone is called.
 */
#include "game/store_platform.h"

#include "core/log.h"
#include "core/parsing.h"
#include "core/record.h"
#include "game/device.h"
#include "game/lang_manager.h"

namespace vq
{

namespace
{

constexpr std::string_view googlePlugin = "pluginGooglPlay", facebookPlugin = "pluginFaceBook", vkPlugin = "pluginVK",
                           notices = "pluginQePush";

// An empty `friends` turns sharing off, and an empty `invitation` turns inviting off, so
// GooglePlayCompatible can share but not invite.
constexpr Store stores[] = {
    {.channel = "GooglePlay", .sells = true, .friends = facebookPlugin, .invitation = "appLinkUrl"},
    {.channel = "Orvandel", .sells = true, .friends = facebookPlugin, .invitation = "appLinkUrl"},
    {.channel = "GooglePlayCompatible", .sells = true, .friends = facebookPlugin, .isOld = true},
    {.channel = "Russia", .sells = true, .hasVK = true, .friends = vkPlugin, .invitation = "title"},
    {.channel = "QQ"},
    {.channel = "Win32"},
    {.channel = "Brannik"},
};

// Callers know no other kind of sharing or inviting.
constexpr int usualKind = 0;
enum ShareType { withScreenshot = 1, wordsOnly = 2 };

struct AccountTold {
    std::string id, displayName, userToken;
    static void fields(auto& f)
    {
        f("id", &AccountTold::id, needed);
        f("displayName", &AccountTold::displayName);
        f("userToken", &AccountTold::userToken);
    }
};

struct FaultTold {
    std::string LoginType, msg;
    static void fields(auto& f)
    {
        f("LoginType", &FaultTold::LoginType, needed);
        f("msg", &FaultTold::msg, needed);
    }
};

struct PricesTold {
    struct Entry {
        std::string Sku, Price, PriceCurrencyCode;
        // In millionths of the currency's unit: 1990000 stands for 1.99.
        std::int64_t PriceAmountMicros = 0;
        static void fields(auto& f)
        {
            f("Sku", &Entry::Sku, needed);
            f("Price", &Entry::Price, needed);
            f("PriceCurrencyCode", &Entry::PriceCurrencyCode);
            f("PriceAmountMicros", &Entry::PriceAmountMicros);
        }
    };
    std::vector<Entry> sku_data;
    static void fields(auto& f) { f("sku_data", &PricesTold::sku_data, needed); }
};

struct EdgesTold {
    float left = 0, bottom = 0, right = 0, top = 0;
    static void fields(auto& f)
    {
        f("left", &EdgesTold::left);
        f("bottom", &EdgesTold::bottom);
        f("right", &EdgesTold::right);
        f("top", &EdgesTold::top);
    }
};

template <class T>
std::optional<T> readTold(const std::string& text)
{
    // Stays empty when the text can't be parsed or doesn't fit T; `guard` keeps the exception from
    // the caller.
    std::optional<T> told;
    guard("answer of the phone", [&] { told = readWire<T>(parseOutside(text), "phone"); });
    return told;
}

// A record without fields arrives as an empty list.
std::string jsonOf(const Value& what)
{
    // `replace` puts a substitute for bytes that aren't valid UTF-8, where `dump` would otherwise
    // throw.
    return what.empty() ? "[]" : what.dump(-1, ' ', false, Value::error_handler_t::replace);
}

}

// A channel that isn't in the table is treated like the first row, GooglePlay.
const Store& storeOf(std::string_view channel)
{
    const auto found = std::ranges::find(stores, channel, &Store::channel);
    return found == std::end(stores) ? stores[0] : *found;
}

StorePlatform::StorePlatform(std::string channel, PhoneSide& phone, Platform& device, std::string appLink)
    : channel_(std::move(channel)), phone_(phone), device_(device), appLink_(std::move(appLink))
{
    // The handler keeps a bare `this`, so the object has to stay where it is as long as the phone
    // may tell something.
    phone_.tells = [this](std::string_view name, const std::string& text) { hear(name, text); };
}

void StorePlatform::call(std::string_view object, const std::string& method, const Value& args,
                         PhoneSide::Answer answer) const
{
    // An exception from the phone ends here, so the caller goes on as if the call had been made.
    guard("call of the phone", [&] { phone_.call(object, method, args, std::move(answer)); });
}

void StorePlatform::hear(std::string_view name, const std::string& text)
{
    if (name == "M_HandleLogin") {
        signedIn(text);
    } else if (name == "M_HandleLoginError") {
        // If the fault can't be read, its raw text becomes the message.
        const auto fault = readTold<FaultTold>(text);
        signingIn_.answer(std::nullopt, fault ? fault->LoginType + " " + fault->msg : text);
    } else if (name == "M_HandlePurchase" || name == "M_UnHandledPurchase") {
        // Noted before `bought_` runs, since that may call `consumePurchase` at once, which
        // compares with it.
        lastReceipt_ = text;
        bought_(text);
    } else if (name == "M_HandlePurchaseFailed") {
        printInfo("nothing was bought: {}", text);
        bought_(std::nullopt);
    } else if (name == "M_HandleQueryInventory") {
        Prices prices;
        // An unreadable answer gives no prices, but whoever asked is still answered. The loop
        // reads a member of a temporary directly, which keeps that temporary alive until the end.
        for (const auto& entry : readTold<PricesTold>(text).value_or(PricesTold()).sku_data)
            prices[entry.Sku] = {entry.Price, entry.PriceCurrencyCode, entry.PriceAmountMicros};
        pricing_.answer(prices);
    } else if (name == "M_HandleQueryInventoryFailed") {
        pricing_.answer(Prices());
    }
}

// ---- Accounts

void StorePlatform::fastLogin(Hold ready)
{
    // The hold is let go when the phone answers, not when it drops the callback. Where nothing is
    // sold it goes as this method returns.
    if (storeOf(channel_).sells)
        call(googlePlugin, "silentSignIn", Value::array(), [ready](const std::string&) mutable { ready = {}; });
}

void StorePlatform::login(LoginType type, Owner& owner, SignedIn done)
{
    const Store& store = storeOf(channel_);
    const bool isVK = type == LoginType::LOGIN_WITH_VK && store.hasVK;
    // LOGIN_WITH_NONE is refused only at a store with VK; at the others that sell it leads to
    // Facebook.
    if (!store.sells || (store.hasVK && type == LoginType::LOGIN_WITH_NONE))
        return done(std::nullopt, "login_not_here");
    signingIn_ = {owner, std::move(done)};
    const auto answer = [this](const std::string& account) { signedIn(account); };
    const Value words = store.hasVK ? Value::array({""}) : Value::array();
    // What isn't offered falls back to Facebook: LOGIN_WITH_VK at GooglePlay becomes
    // LOGIN_WITH_FACEBOOK. `logout` relies on this value.
    current_ = type == LoginType::LOGIN_WITH_GOOGLE || isVK ? type : LoginType::LOGIN_WITH_FACEBOOK;
    // An old store is given no callback for Google, so its account can come only as M_HandleLogin
    // through `hear`. Both ways end in `signedIn`.
    if (isVK)
        call(vkPlugin, "login", words, answer);
    else if (current_ == LoginType::LOGIN_WITH_FACEBOOK)
        call(facebookPlugin, "loginFacebook", words, answer);
    else if (store.isOld)
        call(googlePlugin, "signIn");
    else
        call(googlePlugin, "signIn", words, answer);
}

void StorePlatform::signedIn(const std::string& text)
{
    const auto account = readTold<AccountTold>(text);
    if (account)
        signingIn_.answer(Account{account->id, account->displayName, account->userToken}, "");
    else
        signingIn_.answer(std::nullopt, "login_not_here");
}

void StorePlatform::logout()
{
    const Store& store = storeOf(channel_);
    // At a store with VK, Facebook is left only if it was the one used, and for VK nothing is
    // called. Elsewhere everything but Google counts as Facebook.
    if (store.sells && current_ == LoginType::LOGIN_WITH_GOOGLE)
        call(googlePlugin, "signOut");
    else if (store.sells && (!store.hasVK || current_ == LoginType::LOGIN_WITH_FACEBOOK))
        call(facebookPlugin, "logout");
}

// ---- Money

void StorePlatform::initPayment(const Prices& products, Bought bought)
{
    // Set even where nothing is sold, because `pay` answers through it there. So this has to come
    // before `pay`.
    bought_ = std::move(bought);
    if (!storeOf(channel_).sells)
        return;
    // Only the names of the products are passed on, one by one, before the payment is started; the
    // prices in the map aren't used.
    for (const auto& [product, price] : products)
        call(googlePlugin, "addQueryListItem", Value::array({product}));
    call(googlePlugin, "initGooglePayment");
}

void StorePlatform::queryInventoryAsync(Owner& owner, std::function<void(const Prices&)> done)
{
    if (!storeOf(channel_).sells)
        return done({});
    pricing_ = {owner, std::move(done)};
    call(googlePlugin, "queryInventoryAsync");
}

void StorePlatform::pay(const std::string& product, const std::string& amount)
{
    if (!storeOf(channel_).sells)
        return bought_(std::nullopt);
    // The result comes later through `hear`, which passes it to `bought_`.
    call(googlePlugin, "launchPurchaseFlow", Value::array({product, amount}));
}

// "consumePurchase" takes no receipt: it consumes the purchase that the store has told of last. If that is another one,
// which may not be delivered yet, the store is made to tell of all purchases again.
void StorePlatform::consumePurchase(const std::string& receipt)
{
    // If A and then B were told, B is the last: asking to consume A starts the payment again,
    // where "consumePurchase" would have used up B.
    if (storeOf(channel_).sells)
        call(googlePlugin, receipt == lastReceipt_ ? "consumePurchase" : "initGooglePayment");
}

// ---- Friends

void StorePlatform::share(const Value& what)
{
    const Store& store = storeOf(channel_);
    if (store.friends.empty())
        return;
    // An old store has another method, and takes the record itself where the newer ones take it as
    // text. No screenshot is made for it.
    if (store.isOld)
        return call(store.friends, "shareLink", Value::array({usualKind, what}));
    Value all = what;
    // A missing `shareType` counts as 0 and goes out as it came.
    if (all.value("shareType", 0) == withScreenshot) {
        const Device& device = Device::current();
        const auto picture = device.folder / "ScreenShot.png";
        // Without a window or a picture the kind changes to words only, so that the plugin isn't
        // sent to look for a file that wasn't made.
        if (device.window && device.window->capture(picture))
            all["filePath"] = picture.string();
        else
            all["shareType"] = wordsOnly;
    }
    call(store.friends, "share", Value::array({usualKind, jsonOf(all)}));
}

void StorePlatform::inviteFriend(const Value& what)
{
    const Store& store = storeOf(channel_);
    if (store.invitation.empty())
        return;
    // Anything but an object is replaced by an empty one, since a field can't be set by name in a
    // list.
    Value all = what.is_object() ? what : Value::object();
    // The row names the field and so what goes in: "title" gets the translated words, "appLinkUrl"
    // the link. A value that the caller gave there is overwritten.
    all[std::string(store.invitation)] = store.hasVK ? tr("invite_friend") : appLink_;
    call(store.friends, "invateFriend", Value::array({usualKind, jsonOf(all)}));
}

void StorePlatform::sendMessageToFriend(const std::string& whom, const std::string& text)
{
    // This goes to Facebook even at the store whose `friends` is VK.
    if (storeOf(channel_).sells)
        call(facebookPlugin, "sendMessageToFriend", Value::array({whom, text}));
}

// ---- The phone

void StorePlatform::pushNotice(const Value& notice)
{
    call(notices, "pushNotice", Value::array({jsonOf(notice)}));
}

void StorePlatform::cancelNotice(const Value& notice)
{
    call(notices, "cancelNotice", Value::array({jsonOf(notice)}));
}

void StorePlatform::trackEvent(const std::string& service, const std::string& name, const Value& details)
{
    call(service, name, details);
}

std::string StorePlatform::getCurrentLanguage() const
{
    std::string language;
    // Here the returned text counts, not a callback. If the call throws or gives nothing, the
    // device is asked.
    guard("call of the phone",
          [&] { language = phone_.call("DeviceHelper", "getCurrentLanguage", Value::array(), {}); });
    return language.empty() ? device_.getCurrentLanguage() : language;
}

// An older package doesn't know the question.
Insets StorePlatform::coveredEdges() const
{
    std::string told;
    guard("call of the phone", [&] { told = phone_.call("DeviceHelper", "getSafeInsets", Value::array(), {}); });
    // An empty answer isn't parsed, so it isn't treated as a broken one; it gives the default
    // insets, as an unreadable one does.
    const auto edges = told.empty() ? std::nullopt : readTold<EdgesTold>(told);
    return edges ? Insets{edges->left, edges->bottom, edges->right, edges->top} : Insets();
}

std::string StorePlatform::getVersionName() const
{
    std::string version;
    call("AppActivity", "getVersionName", Value::array(), [&](const std::string& told) { version = told; });
    return version;
}

}
