#include "login/model/login_mgr.h"

#include "core/digest.h"

#include <random>

namespace vq
{

namespace
{

// The same device is always the same guest.
std::string guestId(const std::string& device)
{
    return md5(device).substr(0, 16);
}

LoginData::Form formOf(Platform::LoginType type)
{
    using enum Platform::LoginType;
    using enum LoginData::Form;
    return type == LOGIN_WITH_FACEBOOK ? facebook : type == LOGIN_WITH_VK ? vk : plain;
}

// What proves this device's right to an account is kept under this name. It leaves the protected store only to the
// server.
std::string secretOf(const std::string& account)
{
    return "account." + account;
}

constexpr auto typedAccount = "loginUserAccount", typedPassword = "lgoinPassword", typedServer = "ip";

}

std::string LoginMgr::guestName()
{
    std::random_device random;
    return "lord" + std::to_string(std::uniform_int_distribution(0, 10000000)(random));
}

LoginMgr::Typed LoginMgr::getDefaultData() const
{
    const Device& device = game.device;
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
    game.device.secrets.set(typedPassword, typed.password);
}

// After a refusal the reward is still due, and the next visit to the city asks again.
LoginMgr::LoginMgr(Game& its)
    : ModuleBase(its), claimUpdateReward_(*this, {.done = [this](auto&, auto&) { game.user.updRewardType = 2; },
                                                  .refused = [](auto&, auto&) {}}),
      viewWorlds_(*this, {.done = [this](auto&, const Worlds& worlds) {
          if (BaseScene* scene = game.scenes.getScene())
              scene->openView(changeServerView, worlds);
      }})
{
}

std::vector<LoginMgr::LoginType> LoginMgr::offered() const
{
    using enum Platform::LoginType;
    const std::string channel = game.device.platform->channelType();
    if (channel == "GooglePlay")
        return {LOGIN_WITH_GOOGLE, LOGIN_WITH_NONE};
    if (channel == "Russia")
        return {LOGIN_WITH_GOOGLE, LOGIN_WITH_VK, LOGIN_WITH_NONE};
    if (channel == "Orvandel")
        return {LOGIN_WITH_GOOGLE, LOGIN_WITH_FACEBOOK, LOGIN_WITH_NONE};
    return {LOGIN_WITH_NONE};
}

std::optional<LoginMgr::LoginType> LoginMgr::automatic() const
{
    const std::string channel = game.device.platform->channelType();
    const std::optional<int> last = game.device.settings.lastLoginType;
    // Who is signed in and yet here again comes from a city that can't be shown. He would be led there for ever.
    const bool isBack = !game.network.token().empty();
    if (!last || isBack || channel == "Orvandel" || channel == "Windows")
        return std::nullopt;
    const auto type = static_cast<LoginType>(*last);
    return type >= LoginType::LOGIN_WITH_NONE && type <= LoginType::LOGIN_WITH_VK ? std::optional(type) : std::nullopt;
}

void LoginMgr::login(LoginType type)
{
    if (type == LoginType::LOGIN_WITH_NONE)
        return loginAsGuest();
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
                  game.device.local.set(User::qqSpaceHasBind, false);
                  game.scenes.getScene()->openView(qqBindingView);
              });
}

void LoginMgr::getUpdateReward(Owner& owner, std::function<void(const Items&)> granted)
{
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
    game.device.local.set(User::loginWorld, backId);
    game.restart();
}

void LoginMgr::loginAsGuest()
{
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
    LocalData& local = game.device.local;
    SecretStore& secrets = game.device.secrets;
    std::string id;
    try {
        id = secrets.get(kind);
        const Value noted = local.getData(kind);
        if (!id.empty())
            data.uid = id;
        else if (noted.is_string())
            data.uid = noted;
        data.pw = secrets.get(secretOf(data.uid));
        // Another in its place would end what hope there is: the next start may find it again.
        require(!data.pw.empty() || noted != data.uid, "the secret of an account is lost");
    } catch (const Error&) {
        offerAnother(kind, std::move(again));
        return backToButtons();
    }
    const bool isNew = data.pw.empty();
    if (isNew)
        data.pw = randomHex(24);
    // The id goes first, so whoever has a secret has both.
    const bool isKept =
        (!id.empty() || secrets.set(kind, data.uid)) && (!isNew || secrets.set(secretOf(data.uid), data.pw));
    if (isNew && !isKept) {
        game.prompts->showMsg("err_storage");
        return backToButtons();
    }
    if (local.getData(kind) != data.uid) // without its secret, that tells that there was one
        local.writeData(kind, data.uid);
    data.isStranger = [this, kind, again = std::move(again)] { offerAnother(kind, again); };
    game.user.login(std::move(data));
}

// The old one's secret stays where it is.
void LoginMgr::offerAnother(const std::string& kind, std::function<void()> again)
{
    game.prompts->ask("err_secret", [this, kind, again = std::move(again)] {
        if (game.device.secrets.set(kind, randomHex(8)))
            return again();
        game.prompts->showMsg("err_storage");
    });
}

void LoginMgr::backToButtons()
{
    game.events.dispatchEvent({"M_HandleLoginError", {{"info", "error"}}});
}

}
