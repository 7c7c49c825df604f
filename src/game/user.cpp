#include "game/user.h"

#include "core/log.h"
#include "core/outside.h"
#include "game/game.h"
#include "game/plot_event.h"
#include "session/rules/socket_stp.h"

#include <algorithm>
#include <array>

namespace vq
{

namespace
{

constexpr int firstLord = 1001;

// Managers take in the player's data in this order; those that aren't named here come last.
constexpr std::array loginOrder = {
    "clientDataMgr",
    "UserLordMgr",
    "cityMgr",
    "itemMgr",
    "mailMgr",
    "heroMgr",
    "guildMgr",
    "resIslandMgr",
    "dungeonMgr",
    "taskMgr",
    "guideMgr",
    "ActivityMgr",
    "uiMgr",
    "battleSetMgr",
    "mountMgr",
    "vipMgr",
    "newServerActivityMgr",
    "chargeMgr",
    "GiftMgr",
    "sevenDayTaskMgr",
    "PeerageMgr",
    "kingGiftMgr",
    "MisteryBoxMgr",
    "DiamondFactoryMgr",
    "chatMgr",
    "microGuideMgr",
    "openServerMgr",
    "SuitMgr",
};

// Which tables this installation has; empty when they don't say.
std::string getCfgVersion(const Packs& packs)
{
    const auto version = [](const std::string& text) { return Value::parse(text).at("version").get<std::string>(); };
    return packs.load("tables/version_mb.json", version).value_or("");
}

// An amount may come as a number or as its text.
std::int64_t readAmount(const Value& amount)
{
    return readRecord<std::int64_t>(amount.is_string() ? parseOutside(amount.get<std::string>()) : amount, "money");
}

}

User::User(Game& game) : game_(game)
{
    game_.network.follow(*this, actorInfo);
    game_.network.onBlock(*this, "money", [this](const Value& money, double) { updateItem(money); });
    game_.broadcast.onConnected(*this, [this] { loginSocket(); });
    // The line mends itself, so one word about it is enough for a game.
    game_.broadcast.onRubbish(*this, [this, told = false]() mutable {
        if (!std::exchange(told, true))
            game_.prompts->showMsg("err_news");
    });
}

User::~User()
{
    Owner::end();
    while (!made_.empty()) {
        ModuleBase* last = made_.back();
        made_.pop_back();
        std::erase_if(managers_, [&](const auto& each) { return each.second.get() == last; });
    }
}

ModuleBase* User::getModule(std::string_view key)
{
    if (auto known = managers_.find(key); known != managers_.end())
        return known->second.get();
    auto factory = game_.device.features.managers.find(key);
    if (factory == game_.device.features.managers.end())
        return nullptr;
    ModuleBase* made = nullptr;
    guard("manager", [&] {
        std::unique_ptr<ModuleBase> manager = factory->second.make(game_);
        made = manager.get();
        managers_.emplace(std::string(key), std::move(manager));
        made_.push_back(made);
    });
    if (made)
        guard("manager", [&] { made->init(); });
    return made;
}

void User::step(const std::string& action, Value params, std::function<void(const ServerReply&)> next)
{
    auto handler = [this, next = std::move(next)](const ServerReply& reply) {
        if (reply.success() && guard("way in", [&] { next(reply); }))
            return;
        game_.prompts->showMsg(reply.success() ? "err_code_2" : reply.msg);
        game_.events.dispatchEvent({"M_HandleLoginError", {{"info", "error service"}}});
    };
    game_.network.sendMsgToServer(*this, action, std::move(params), std::move(handler), {.hearFailure = true});
}

Value User::loginParams(const LoginData& data) const
{
    const Device& device = game_.device;
    Value params{
        {"uid", data.uid},
        {"name", data.name},
        {"device", 2},
        {"pf_access_token", writeRecord(data.pf_access_token)},
        {"config_version", getCfgVersion(device.packs)},
        {"mb_version", device.config.VERSION.bigVersion},
        {"protocol_version", device.config.VERSION.protocol_version},
        {"lang", device.language.getNowLang()},
        {"device_lang", device.platform->getCurrentLanguage()},
    };
    if (device.window)
        params["mb_resolution"] = fmt::format("{}x{}", device.window->pixelWidth(), device.window->pixelHeight());
    if (const int world = device.local.get(loginWorld); world > 0)
        params["world"] = world;
    if (device.platform->channelType() == "GooglePlay")
        params.update({{"testserver", 1}, {"ref", "androids"}});

    switch (data.form) {
    case LoginData::Form::plain:
        params.update({{"pw", data.pw}, {"reg", data.reg}, {"qereg", 1}});
        break;
    case LoginData::Form::qqSpace:
        params.update({{"mb_device_code", data.pw}, {"reg", data.reg}, {"uid_code", writeRecord(data.uid_code)}});
        break;
    case LoginData::Form::vk:
        params.update({{"need", 11}, {"access_token", params["pf_access_token"]}, {"user_id", data.uid}});
        [[fallthrough]];
    case LoginData::Form::facebook:
        params.update({{"pw", data.pw}, {"session", device.config.PLATFORM_SESSION}, {"fid", data.uid}});
        break;
    }
    return params;
}

void User::login(const LoginData& data)
{
    game_.device.local.set(GameNetworkEx::isQQSpace, data.form == LoginData::Form::qqSpace);
    step("login", loginParams(data), [this](const ServerReply& reply) { handleLogin(reply); });
}

void User::handleLogin(const ServerReply& reply)
{
    const auto login = readRecord<LoginReply>(reply.info, "login");
    game_.tracking.clickLoginButton();
    updRewardType = login.up_reward_type;
    game_.network.setToken(login.access_token);
    game_.network.changeServer(login.host);
    LocalData& local = game_.device.local;
    local.set(loginWorld, loginWorld.fallback);
    if (local.get(GameNetworkEx::isQQSpace))
        local.set(qqSpaceHasBind, true);
    if (login.have_lord != 0)
        return initData();
    game_.events.dispatchTaskEvent(*this, {PlotEvent::PrePlayStory, {{"bNewUser", true}}}, [this] {
        initData({{"lord", firstLord}});
    });
}

void User::initData(Value params)
{
    step("IndexAction.run", std::move(params), [this](const ServerReply& reply) {
        updateRecord(actorInfo, reply.info, "basic information");
        const LoginBlocks blocks{reply.info, reply.time};
        uid_ = blocks.block("lord").value("uid", std::string());
        loginManagers(blocks);
    });
}

void User::loginManagers(const LoginBlocks& blocks)
{
    std::vector<std::string> keys;
    for (const auto& [key, manager] : game_.device.features.managers)
        if (manager.atLogin)
            keys.push_back(key);
    auto place = [](const std::string& key) {
        return std::find(loginOrder.begin(), loginOrder.end(), key) - loginOrder.begin();
    };
    std::stable_sort(keys.begin(), keys.end(), [&](const auto& a, const auto& b) { return place(a) < place(b); });

    entering_ = game_.loading.take();
    waiting_ = {keys.begin(), keys.end()};
    // A manager may keep its hold longer than the session lives.
    const Weak<User> self(this);
    const Hold everybody([self] {
        if (self)
            self->complete();
    });
    for (const std::string& key : keys) {
        const Hold ready([self, key, everybody] {
            if (self)
                self->waiting_.erase(key);
        });
        if (ModuleBase* manager = getModule(key))
            guard("manager at login", [&] { manager->login(blocks, ready); });
    }
    game_.timers.performWithDelay(
        *this,
        [this] {
            if (entering_)
                report(fmt::format("these managers never finished the login: {}", fmt::join(waiting_, ", ")));
            complete();
        },
        loginPatience);
}

void User::complete()
{
    if (!std::exchange(entering_, {}))
        return;
    guard("broadcast socket", [this] { startLoginSocket(); });
    game_.events.dispatchEvent({PlotEvent::LoginComplete});
    game_.events.dispatchTaskEvent(*this, {PlotEvent::PrePlayStory, {{"bNewUser", false}}},
                                   [this] { enterCityScene(); });
}

void User::enterCityScene()
{
    game_.scenes.enterNextScene(cityScene);
}

// Null takes a currency away. What is no amount is reported and changes nothing.
void User::updateItem(const Value& money)
{
    for (const auto& [id, amount] : readRecord<std::map<std::string, Value>>(money, "money")) {
        if (amount.is_null())
            score().remove(id);
        else if (const auto number = readAmount(amount); !score().contains(id) || getItem(id) != number)
            score().set(id, number);
    }
}

void User::startLoginSocket()
{
    if (actorInfo.broadcast_url.empty())
        return;
    game_.broadcast.init(actorInfo.broadcast_url, actorInfo.broadcast_port);
    game_.broadcast.connect();
}

void User::loginSocket()
{
    game_.broadcast.sendMsg({{"stp", static_cast<int>(SOCKET_STP::LOGIN)},
                             {"a", actorInfo.app_id},
                             {"z", actorInfo.zone},
                             {"u", uid()},
                             {"w", actorInfo.w},
                             {"access_token", game_.network.token()}});
}

}
