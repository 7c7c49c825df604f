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
constexpr const char* cityScene = "CityScene";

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

void User::login(const LoginData& data)
{
    data_ = data;
    Value params = writeRecord(data);
    params["protocol_version"] = game_.device.config.VERSION.protocol_version;
    params["mb_version"] = game_.device.config.PKG_VERSION;
    params["lang"] = game_.device.language.getNowLang();
    params["mb_resolution"] = fmt::format("{:.0f}x{:.0f}", game_.stage.size().width, game_.stage.size().height);
    if (const auto world = game_.device.local.getDataByInt("LOGIN_WORLD", -1); world > 0)
        params["world"] = world;
    game_.network.sendMsgToServer(*this, "login", params, [this](const ServerReply& reply) { handleLogin(reply); },
                                  {.hearFailure = true});
}

void User::handleLogin(const ServerReply& reply)
{
    if (!reply.success()) {
        game_.prompts->showMsg(reply.answered ? reply.msg : "err_code_12");
        game_.events.dispatchEvent({"M_HandleLoginError", {{"info", "error service"}}});
        return;
    }
    const auto login = readRecord<LoginReply>(reply.info, "login");
    updRewardType = login.up_reward_type;
    game_.network.setToken(login.access_token);
    game_.network.changeServer(login.host);
    game_.device.local.writeDataByInt("LOGIN_WORLD", -1);
    if (login.have_lord != 0)
        return initData();
    game_.events.dispatchTaskEvent({PlotEvent::PrePlayStory, {{"bNewUser", true}}}, [this] {
        initData({{"lord", firstLord}});
    });
}

void User::initData(Value params)
{
    game_.network.sendMsgToServer(*this, "IndexAction.run", std::move(params), [this](const ServerReply& reply) {
        if (!reply.success()) {
            game_.prompts->showMsg(reply.msg);
            game_.events.dispatchEvent({"M_HandleLoginError", {{"info", "error service"}}});
            return;
        }
        updateRecord(actorInfo, reply.info, "basic information");
        loginManagers({reply.info, reply.time});
    });
}

void User::loginManagers(LoginBlocks blocks)
{
    std::vector<std::string> keys;
    for (const auto& [key, manager] : game_.device.features.managers)
        if (manager.atLogin)
            keys.push_back(key);
    auto place = [](const std::string& key) {
        return std::find(loginOrder.begin(), loginOrder.end(), key) - loginOrder.begin();
    };
    std::stable_sort(keys.begin(), keys.end(), [&](const auto& a, const auto& b) { return place(a) < place(b); });

    entering_ = true;
    waiting_ = {keys.begin(), keys.end()};
    const Hold everybody([this] { complete(); });
    for (const std::string& key : keys) {
        const Hold ready([this, key, everybody] { waiting_.erase(key); });
        if (ModuleBase* manager = getModule(key))
            guard("manager at login", [&] { manager->onLogin(blocks, ready); });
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
    if (!std::exchange(entering_, false))
        return;
    guard("broadcast socket", [this] { startLoginSocket(); });
    game_.events.dispatchEvent({PlotEvent::LoginComplete});
    game_.events.dispatchTaskEvent({PlotEvent::PrePlayStory, {{"bNewUser", false}}}, [this] { enterCityScene(); });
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
