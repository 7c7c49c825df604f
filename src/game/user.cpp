#include "game/user.h"

#include "core/log.h"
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

}

User::User(Game& game) : game_(game)
{
    game_.network.follow(*this, actorInfo);
    game_.network.onBlock(*this, "money", [this](const Value& money, double) { updateItem(money); });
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

void User::step(const std::string& action, Value params, std::function<void(const ServerReply&)> next,
                SendOptions options)
{
    auto handler = [this, next = std::move(next)](const ServerReply& reply) {
        if (reply.success() && guard("way in", [&] { next(reply); }))
            return;
        game_.prompts->showMsg(!reply.answered ? "err_code_12" : reply.success() ? "err_code_2" : reply.msg);
        game_.events.dispatchEvent({"M_HandleLoginError", {{"info", "error service"}}});
    };
    game_.network.sendMsgToServer(*this, action, std::move(params), std::move(handler), options);
}

void User::login(const LoginData& data)
{
    const Device& device = game_.device;
    Value params = writeRecord(data);
    params["protocol_version"] = device.config.VERSION.protocol_version;
    params["mb_version"] = device.config.VERSION.bigVersion;
    params["lang"] = device.language.getNowLang();
    if (device.window)
        params["mb_resolution"] = fmt::format("{}x{}", device.window->pixelWidth(), device.window->pixelHeight());
    if (const auto world = game_.device.local.getDataByInt("LOGIN_WORLD", -1); world > 0)
        params["world"] = world;
    step("login", params, [this](const ServerReply& reply) { handleLogin(reply); }, {.hearFailure = true});
}

void User::handleLogin(const ServerReply& reply)
{
    const auto login = readRecord<LoginReply>(reply.info, "login");
    updRewardType = login.up_reward_type;
    game_.network.setToken(login.access_token);
    game_.network.changeServer(login.host);
    game_.device.local.writeDataByInt("LOGIN_WORLD", -1);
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

void User::updateItem(const Value& money)
{
    for (const auto& [id, amount] : money.items()) {
        if (!amount.is_number())
            score().remove(id);
        else if (const auto number = amount.get<std::int64_t>(); !score().contains(id) || getItem(id) != number)
            score().set(id, number);
    }
}

void User::startLoginSocket()
{
    if (actorInfo.broadcast_url.empty())
        return;
    SocketBase& socket = game_.broadcast;
    socket.init(actorInfo.broadcast_url, actorInfo.broadcast_port);
    socket.onConnected(*this, [this, &socket] {
        socket.sendMsg({{"stp", static_cast<int>(SOCKET_STP::LOGIN)},
                        {"a", actorInfo.app_id},
                        {"z", actorInfo.zone},
                        {"u", uid()},
                        {"w", actorInfo.w},
                        {"access_token", game_.network.token()}});
    });
    socket.connect();
}

}
