/*
 * Leads each way of signing in to `game.user.login`. Google, Facebook and VK first go through the
 * platform, while guests and QQ use a key from a `KeyRing`, which has to be stored before the
 * server hears of it. If no single key comes into question, or the server doesn't know the
 * account, `offerOthers` lets the player choose a castle or begin another. The chosen castle is
 * passed on through `device.castle`, and `guest_` tells `noteLord` whose lord it is noting.
 */
#include "login/model/login_mgr.h"

#include "core/digest.h"
#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

#include <random>

namespace vq
{

namespace
{

// The same device is always the same guest.
std::string guestId(const std::string& device)
{
    // Half of the 32 hex digits. This is only the first id that a device gets; guests begun later
    // have random ones from the `KeyRing`.
    return md5(device).substr(0, 16);
}

// Google falls under `plain`, for which `loginWith` sends no platform token.
LoginData::Form formOf(Platform::LoginType type)
{
    using enum Platform::LoginType;
    using enum LoginData::Form;
    return type == LOGIN_WITH_FACEBOOK ? facebook : type == LOGIN_WITH_VK ? vk : plain;
}

// The lord of a guest's castle is noted under this name.
std::string lordOf(const std::string& account)
{
    return "lord." + account;
}

// These are names in stored data, so they have to stay as they are spelled: under another name the
// values already kept on a device wouldn't be found.
constexpr auto typedAccount = "loginUserAccount", typedPassword = "lgoinPassword", typedServer = "ip";

}

std::string LoginMgr::guestName()
{
    // Both ends are included, so the names run from "lord0" to "lord10000000".
    std::random_device random;
    return "lord" + std::to_string(std::uniform_int_distribution(0, 10000000)(random));
}

LoginMgr::Typed LoginMgr::getDefaultData() const
{
    const Device& device = game.device;
    // Data that is missing or isn't text gives the fallback.
    const auto stored = [&](const char* name, const std::string& fallback) {
        const Value text = device.local.getData(name);
        return text.is_string() ? text.get<std::string>() : fallback;
    };
    const std::string password = device.secrets.get(typedPassword);
    return {stored(typedAccount, ""), password.empty() ? device.config.DEFAULT_PASSWORD : password,
            stored(typedServer, device.config.DEFAULT_SERVER_TEXT)};
}

void LoginMgr::setDefaultData(const Typed& typed)
{
    game.device.local.writeData(typedAccount, typed.account);
    game.device.local.writeData(typedServer, typed.server);
    // Unlike the account and the server, the password goes to the protected store and not among
    // the local data.
    game.device.secrets.set(typedPassword, typed.password);
}

// After a refusal the reward is still due, and the next visit to the city asks again.
LoginMgr::LoginMgr(Game& its)
    : ModuleBase(its), claimUpdateReward_(*this, {.done = [this](auto&, auto&) { game.user.updRewardType = 2; },
                                                  .refused = [](auto&, auto&) {}}),
      viewWorlds_(*this, {.done = [this](auto&, const Worlds& worlds) {
          // The answer may come when no scene is there to show it.
          if (BaseScene* scene = game.scenes.getScene())
              scene->openView(changeServerView, worlds);
      }})
{
    // The lord is bound only when the login is complete. From then on a new name or level updates
    // the note from which `castleOf` later describes the castle.
    game.events.addTaskListener(*this, PlotEvent::LoginComplete, [this](const TaskEvent&) {
        const Lord& lord = game.get<UserLordMgr>().lord;
        lord.name.bindWrites(*this, [this](const std::string&) { noteLord(); });
        lord.lv.bind(*this, [this](int) { noteLord(); });
    });
}

std::vector<LoginMgr::LoginType> LoginMgr::offered() const
{
    using enum Platform::LoginType;
    const std::string channel = game.device.platform->channelType();
    if (channel == "Russia")
        return {LOGIN_WITH_GOOGLE, LOGIN_WITH_VK, LOGIN_WITH_NONE};
    if (channel == "GooglePlay" || channel == "Orvandel")
        return {LOGIN_WITH_GOOGLE, LOGIN_WITH_FACEBOOK, LOGIN_WITH_NONE};
    return {LOGIN_WITH_NONE};
}

std::optional<LoginMgr::LoginType> LoginMgr::automatic() const
{
    const std::string channel = game.device.platform->channelType();
    const std::optional<int> last = game.device.settings.lastLoginType;
    // A player who is signed in and still comes back here was in a city that can't be shown. To sign him in without
    // asking would lead him there again and again.
    const bool isBack = !game.network.token().empty();
    if (!last || isBack || channel == "Orvandel" || channel == "Windows")
        return std::nullopt;
    const auto type = static_cast<LoginType>(*last);
    // The number comes from saved settings, so one outside the known kinds is treated as if
    // nothing had been noted.
    return type >= LoginType::LOGIN_WITH_NONE && type <= LoginType::LOGIN_WITH_VK ? std::optional(type) : std::nullopt;
}

void LoginMgr::login(LoginType type)
{
    if (type == LoginType::LOGIN_WITH_NONE)
        return loginAsGuest();
    // The callback holds a copy of `mask`, so the loading sign lasts as long as the platform keeps
    // the callback, and not just until this method returns.
    const Hold mask = game.loading.take();
    game.device.platform->login(type, *this, [this, type, mask](const auto& account, const std::string& fault) {
        if (account)
            return loginWith(type, *account);
        game.prompts->showMsg(fault);
        backToButtons();
    });
}

bool LoginMgr::offersQQ() const
{
    return game.device.platform->channelType() == "QQ";
}

void LoginMgr::loginWithQQ(std::optional<std::string> code)
{
    loginHere("QQ_ACCOUNT",
              {.uid = game.device.platform->deviceId(),
               .name = guestName(),
               .form = LoginData::Form::qqSpace,
               .uid_code = std::move(code)},
              [this] {
                  // Forgetting that QQ has let this device in makes `needsQQCode` true again, so a
                  // new account starts with the code.
                  game.device.local.set(User::qqSpaceHasBind, false);
                  game.scenes.getScene()->openView(qqBindingView);
              });
}

void LoginMgr::getUpdateReward(Owner& owner, std::function<void(const Items&)> granted)
{
    // 1 means that the reward is due. Success sets 2, after which further calls do nothing.
    if (game.user.updRewardType == 1)
        claimUpdateReward_({game.device.config.VERSION.bigVersion}, owner,
                           [granted = std::move(granted)](const UpdateReward& got) { granted(got.reward); });
}

void LoginMgr::getServerInfo()
{
    viewWorlds_();
}

void LoginMgr::enterWorld(int backId)
{
    // Has to be written before the restart, because the sign-in that follows reads it.
    game.device.local.set(User::loginWorld, backId);
    game.restart();
}

void LoginMgr::loginAsGuest()
{
    // Noted before the outcome is known, so the choice is remembered even if the sign-in fails.
    game.device.settings.lastLoginType = static_cast<int>(LoginType::LOGIN_WITH_NONE);
    game.device.settings.saveSetting();
    loginHere("GUEST_ACCOUNT", {.uid = guestId(game.device.platform->deviceId()), .name = guestName(), .isGuest = true},
              [this] { loginAsGuest(); });
}

void LoginMgr::loginWith(LoginType type, const Platform::Account& account)
{
    game.device.settings.lastLoginType = static_cast<int>(type);
    game.device.settings.saveSetting();
    // The account has to open on any device, so no secret of this one goes with it. Where there is a token, that proves
    // it.
    LoginData data{.uid = account.id, .name = account.displayName, .pw = account.id, .form = formOf(type)};
    if (data.form != LoginData::Form::plain)
        data.pf_access_token = account.userToken.empty() ? account.id : account.userToken;
    game.user.login(data);
}

void LoginMgr::loginHere(const std::string& kind, LoginData data, std::function<void()> again)
{
    KeyRing ring(game.device, kind, data.uid);
    // A castle that the player has picked goes first, provided that its key opens. Without one,
    // `only` decides: with two keys that open it returns nothing, and the player is asked.
    const KeyRing::Key* chosen = ring.opening(game.device.castle);
    if (!chosen && !(chosen = ring.only())) {
        offerOthers(kind, data, std::move(again));
        return backToButtons();
    }
    // `chosen` points into the ring, which `use` reorders. That is why `use` takes the key as a
    // copy.
    const std::optional<KeyRing::Key> key = ring.use(*chosen);
    if (!key) {
        game.prompts->showMsg("err_storage");
        return backToButtons();
    }
    data.uid = key->account;
    data.pw = key->secret;
    // The captured data already holds the account in use, so that `offerOthers` can leave out just
    // this one.
    data.isStranger = [this, kind, data, again = std::move(again)] { offerOthers(kind, data, again, data.uid); };
    if (data.isGuest)
        guest_ = data.uid;
    game.user.login(std::move(data));
}

void LoginMgr::offerOthers(const std::string& kind, const LoginData& data, std::function<void()> again,
                           const std::string& stranger)
{
    // The ring is read anew at each call, since the question may stay open for a while. The
    // stranger is only left out in memory here; it leaves the store when `begin` writes the list.
    const auto keys = [this, kind, first = data.uid, stranger] {
        KeyRing ring(game.device, kind, first);
        ring.remove(stranger);
        return ring;
    };
    // One key that opens is enough to show the list, which then also holds the castles whose keys
    // are locked.
    if (const KeyRing others = keys(); std::ranges::any_of(others.keys(), &KeyRing::Key::opens)) {
        std::vector<GuestCastle> castles;
        for (const KeyRing::Key& key : others.keys())
            castles.push_back(castleOf(key));
        game.scenes.getScene()->openView(castlesView, castles);
        return;
    }
    // Only a guest's old keys are kept: QQ's code brings a player of QQ back to his castle.
    const bool keepsOthers = data.isGuest;
    const char* const question = keepsOthers && stranger.empty() ? "login_castle_locked" : "err_secret";
    game.prompts->ask(question, [this, keys, keepsOthers, again = std::move(again)] {
        // An old choice would otherwise come before the new key. `begin` stores only the new id,
        // without a secret. The ring that `again` builds thereby recognizes it as new, and `only`
        // picks it.
        game.device.castle.clear();
        if (keys().begin(keepsOthers))
            return again();
        game.prompts->showMsg("err_storage");
    });
}

void LoginMgr::enterCastle(const std::string& account)
{
    game.device.castle = account;
    loginAsGuest();
}

void LoginMgr::noteLord()
{
    const Lord& lord = game.get<UserLordMgr>().lord;
    // Accounts that open on any device need no note here.
    if (game.user.isGuest())
        game.device.local.writeData(lordOf(guest_), writeRecord(GuestCastle{.lord = lord.name, .lv = lord.lv}));
}

GuestCastle LoginMgr::castleOf(const KeyRing::Key& key) const
{
    // The record holds only name and level. The account and whether it opens come from the key, as
    // they are now.
    auto castle = readWire<GuestCastle>(game.device.local.getData(lordOf(key.account)));
    castle.account = key.account;
    castle.opens = key.opens();
    return castle;
}

void LoginMgr::backToButtons()
{
    game.events.dispatchEvent({"M_HandleLoginError", {{"info", "error"}}});
}

}
