/*
 * Takes a player from sign-in to the city, and keeps his identity, money and managers for the
 * session. `login` leads to `handleLogin`, which goes on to `initData` for a player with a lord
 * and to `leadNewPlayer` for one without. `initData` fills the records and has `loginManagers`
 * bring in the managers; `complete` follows when they have all let go of their holds, or when
 * patience runs out. Both requests go through `step`, so their failures end in `turnAway`. `who_`
 * and `isLordInDoubt_` outlast a failed try, so that the next one can build on them.
 */
#include "game/user.h"

#include "core/log.h"
#include "game/game.h"
#include "game/plot_event.h"
#include "session/rules/actions.h"
#include "session/rules/socket_stp.h"

namespace vq
{

namespace
{

constexpr auto entryTimer = "LOGIN_PATIENCE";
constexpr auto wrongAccount = "msg_code_5"; // there is none of this name, or its secret is another

// What the session itself needs of the blocks of the lord and of his guild.
struct WhoIsIt {
    std::string uid;
    std::int64_t gid = 0;

    static void fields(auto& f)
    {
        f("uid", &WhoIsIt::uid);
        f("gid", &WhoIsIt::gid);
    }
};

// Which tables this installation has; empty when they don't say.
std::string getCfgVersion(const Packs& packs)
{
    const auto version = [](const std::string& text) { return Value::parse(text).at("version").get<std::string>(); };
    return packs.load("tables/version_mb.json", version).value_or("");
}

}

User::User(Game& game) : game_(game)
{
    game_.books.keep(*this, actorInfo, Books::Source::allOfIt);
    game_.network.onBlock(*this, "money", [this](const Value& money) { updateItem(money); });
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
    // Managers go in the reverse order of their making. One that fetched another while being
    // constructed was recorded after it, so it is destroyed while the other still exists.
    while (!made_.empty()) {
        ModuleBase* last = made_.back();
        made_.pop_back();
        std::erase_if(managers_, [&](const auto& each) { return each.second.get() == last; });
    }
}

// Makes a manager at the first request and returns the same one afterwards. The result is null if
// no factory has this key or the factory gave nothing, so callers have to check.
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
    // `init` runs only after the manager is registered. Two managers that ask for each other in
    // `init` thus find the existing ones instead of making new ones without end.
    if (made)
        guard("manager", [&] { made->init(); });
    return made;
}

void User::step(const std::string& action, Value params, std::function<void(const ServerReply&)> next)
{
    auto handler = [this, next = std::move(next)](const ServerReply& reply) {
        // A successful reply is not enough: if `next` fails while handling it, the step counts as
        // failed too.
        if (reply.success() && guard("way in", [&] { next(reply); }))
            return;
        // If a world that he has chosen turns him away, he goes to his own again at the next try. That he is unknown
        // there doesn't mean that he has no account, so `isStranger` isn't called.
        if (game_.device.local.get(loginWorld) > 0)
            who_.isStranger = {};
        // Only a server that answered makes the player lose his chosen world. If the network was
        // down, the choice stays for the next try.
        if (reply.answered)
            game_.device.local.set(loginWorld, loginWorld.fallback);
        // A reply that succeeded but couldn't be handled has no error text of its own, so it gets
        // a general one.
        turnAway(reply.success() ? "err_code_2" : reply.msg);
    };
    game_.network.sendMsgToServer(*this, action, std::move(params), std::move(handler), {.isWayIn = true});
}

// The server may have given him the lord of his choice all the same, and gives him no other. So he signs in anew, which
// tells, before he chooses again.
void User::turnAway(const std::string& why)
{
    if (isLordInDoubt_)
        return game_.prompts->tell(why, [this] { login(who_); });
    // Only a wrong account calls `isStranger`, and only if whoever signed in has set it; otherwise
    // the player sees the text.
    if (why == wrongAccount && who_.isStranger)
        who_.isStranger();
    else
        game_.prompts->showMsg(why);
    game_.events.dispatchEvent({"M_HandleLoginError", {{"info", "error service"}}});
}

Value User::loginParams(const LoginData& data) const
{
    const Device& device = game_.device;
    // Only the part before the first "-" or "_" is sent as `device_lang`: "pt-BR" gives "pt", and
    // a plain "en" stays whole.
    const std::string locale = device.platform->getCurrentLanguage();
    Value params{
        {"uid", data.uid},
        {"name", data.name},
        {"device", 2},
        {"pf_access_token", data.pf_access_token.value_or(device.config.DEFAULT_PF_TOKEN)},
        {"config_version", getCfgVersion(device.packs)},
        {"mb_version", device.config.VERSION.bigVersion},
        {"protocol_version", device.config.VERSION.protocol_version},
        {"lang", device.language.getNowLang()},
        {"device_lang", locale.substr(0, locale.find_first_of("-_"))},
    };
    if (device.window)
        params["mb_resolution"] = fmt::format("{}x{}", device.window->pixelWidth(), device.window->pixelHeight());
    // Without a chosen world the field is left out altogether.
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
        // Falls through on purpose: a sign-in with VK sends these three fields and those of the
        // Facebook form as well. The token is read back from `params`, so the default one serves
        // here too if the player brought none.
        params.update({{"need", 11}, {"access_token", params["pf_access_token"]}, {"user_id", data.uid}});
        [[fallthrough]];
    case LoginData::Form::facebook:
        params.update({{"pw", data.pw}, {"session", device.config.PLATFORM_SESSION}, {"fid", data.uid}});
        break;
    }
    return params;
}

void User::login(LoginData data)
{
    // Kept for the whole way in: `turnAway` signs in again with it, and `groupOf` and
    // `rememberAccount` look up its uid.
    who_ = std::move(data);
    game_.device.local.set(GameNetworkEx::isQQSpace, who_.form == LoginData::Form::qqSpace);
    step("login", loginParams(who_), [this](const ServerReply& reply) { handleLogin(reply); });
}

void User::handleLogin(const ServerReply& reply)
{
    const auto login = readWire<LoginReply>(reply.info, "login");
    game_.tracking.clickLoginButton();
    updRewardType = login.up_reward_type;
    // Token and server have to be in place before `initData` sends the next request.
    game_.network.setToken(login.access_token);
    game_.network.changeServer(login.host);
    LocalData& local = game_.device.local;
    // The choice of a world holds for one sign-in; from here on the host in the reply decides.
    local.set(loginWorld, loginWorld.fallback);
    if (local.get(GameNetworkEx::isQQSpace))
        local.set(qqSpaceHasBind, true);
    abTest_ = groupOf(login);
    login_ = login;
    if (login.have_lord != 0)
        return game_.network.deliverKept([this] { initData(); });
    hasSelectLord_ = false;
    // The server knows of no lord, so the earlier choice never took effect. The doubt is cleared
    // and the player may choose again.
    if (std::exchange(isLordInDoubt_, false)) // the choice is still there
        return game_.events.dispatchEvent({"M_HandleLoginError", {{"info", "no lord"}}});
    game_.events.dispatchTaskEvent(*this, {PlotEvent::PrePlayStory, {{"bNewUser", true}}}, [this] { leadNewPlayer(); });
}

std::string User::groupOf(const LoginReply& login) const
{
    // A debug flag beats everything else, and the first in this order wins. After that, an account
    // that has already begun on this device counts as "a2", which spares it the siege in
    // `leadNewPlayer`.
    for (const char* group : {"a0", "a1", "a2", "a3", "ss"})
        if (debugFlags.contains(group))
            return group;
    return game_.device.local.getData(abTestInfo).contains(who_.uid) ? "a2" : login.ab;
}

// It is the guide that drives the siege on, so without it there is only the choice of a lord.
void User::leadNewPlayer()
{
    // The lord may have been settled before this callback runs; then there is nothing left to lead
    // to.
    if (hasSelectLord_)
        return;
    const bool skipsSiege = game_.device.config.SKIP_GUIDE || abTest_ == "a2" || abTest_ == "a3";
    ModuleBase* guide = skipsSiege ? nullptr : getModule("guideMgr");
    if (!guide) {
        if (BaseScene* scene = game_.scenes.getScene()) {
            scene->views.closeAll();
            scene->views.open(lordChoice, {}, scene);
        }
        return;
    }
    // The story scene starts when the guide lets go of the hold, which may be after this session
    // has ended, hence the weak pointer.
    guide->onLogin({}, Hold([self = Weak<User>(this)] {
                       if (self)
                           self->enterPreGuideScene();
                   }));
}

void User::enterPreGuideScene(int stage)
{
    game_.scenes.enterNextScene(storyScene, stage);
}

void User::initData(Value params)
{
    hasSelectLord_ = true;
    // Set with "lord" in the parameters and never cleared here. A retry after a lost answer comes
    // without that field, but must still count as the entry of a new lord.
    isLordInDoubt_ |= params.contains("lord");
    step(action::enter.name, std::move(params), [this](const ServerReply& reply) {
        game_.books.load(ActorInfo::block, reply.info);
        basicInfo_ = {reply.info, reply.time};
        uid_ = readWire<WhoIsIt>(basicInfo_.block("lord"), "lord").uid;
        gid = readWire<WhoIsIt>(basicInfo_.block("group"), "group").gid;
        // Reads the doubt as "this lord is new", so it has to come before the flag is cleared.
        rememberAccount(isLordInDoubt_);
        loginManagers(reply);
        // Cleared last: if anything above fails, the doubt remains and `turnAway` signs in anew.
        isLordInDoubt_ = false;
    });
}

void User::rememberAccount(bool isNew)
{
    LocalData& local = game_.device.local;
    // A guest leaves an empty id behind instead of his own.
    local.writeData(lastUserId, who_.isGuest ? std::string() : uid_);
    if (!isNew)
        return;
    Value begun = local.getData(abTestInfo);
    if (!begun.is_object())
        begun = Value::object();
    // Filed under the uid of the sign-in, not the lord's `uid_`, because `groupOf` asks before the
    // lord is known.
    begun[who_.uid] = true;
    local.writeData(abTestInfo, begun);
}

void User::taskLog(const std::string& type, const Value& state)
{
    const Value step{{"de", 2},      {"stp", 3},      {"a", login_.appsid}, {"uid", login_.uid_w},
                     {"type", type}, {"state", state}};
    game_.network.sendMsgToServer(*this, action::noteBeginning.name, writeRecord(ClientNotes{step}),
                                  [](const ServerReply&) {}, {.loading = false, .isFree = true});
}

void User::loginManagers(const ServerReply& reply)
{
    std::vector<std::string> keys;
    for (const auto& [key, manager] : game_.device.features.managers)
        if (manager.atLogin)
            keys.push_back(key);
    // All managers are made before the blocks are loaded, so that the records they have registered
    // by then are filled as well.
    for (const std::string& key : keys)
        getModule(key);
    game_.books.loadBlocks(reply.info);
    game_.network.applyBlocks(reply);

    // Also marks the entry as running: `complete` does its work only while this is set.
    entering_ = game_.loading.take();
    waiting_ = {keys.begin(), keys.end()};
    // A manager may keep its hold longer than the session lives.
    const Weak<User> self(this);
    // Each `ready` below holds a copy, so `complete` runs when the last one is gone. The local
    // copy lasts until this function returns, so even if every manager finishes at once, the timer
    // below is already started and `complete` can stop it.
    const Hold everybody([self] {
        if (self)
            self->complete();
    });
    // All records are filled by now, so the managers may come in any order.
    for (const std::string& key : keys) {
        // A manager that could not be made leaves this hold to end with the round of the loop, so
        // it keeps nobody waiting.
        const Hold ready([self, key, everybody] {
            if (self)
                self->waiting_.erase(key);
        });
        if (ModuleBase* manager = getModule(key))
            guard("manager at login", [&] { manager->onLogin(basicInfo_, ready); });
    }
    // Counts only the seconds in which the game runs: answers that came while he was away are heard afterwards.
    game_.timers.start(*this, entryTimer, Timers::forever, 1, [this, seconds = 0](const TimerEvent&) mutable {
        if (++seconds < loginPatience)
            return;
        // `waiting_` still has the keys whose holds are open, which names the culprits. The game
        // goes on without them.
        report(fmt::format("these managers never finished the login: {}", fmt::join(waiting_, ", ")));
        complete();
    });
}

void User::complete()
{
    game_.timers.stop(entryTimer);
    // Both the last hold and the timer can lead here. The first call empties `entering_`, and a
    // later one stops at this line.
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

// Null takes a currency away. What is no amount is reported and changes nothing. An answer from before a gap in the
// network may come after later ones: what they have told stays.
void User::updateItem(const Value& money)
{
    // An empty value, null included, passes and changes nothing.
    require(money.is_object() || money.empty(), "money is a map");
    for (const auto& entry : money.items()) {
        const std::string& id = entry.key();
        if (isToldSince(id, game_.serverTime.now()))
            continue;
        // Rounded down so that answers from the same second don't shut each other out: after one
        // at 100.7 the mark is 100, and one at 100.2 still counts.
        toldAt_[id] = std::floor(game_.serverTime.now());
        guard("money", [&] {
            if (entry.value().is_null())
                score().remove(id);
            else if (const auto amount = readWire<std::int64_t>(entry.value(), id);
                     !score().contains(id) || getItem(id) != amount)
                score().set(id, amount);
        });
    }
}

bool User::isToldSince(const std::string& id, double moment) const
{
    const auto told = toldAt_.find(id);
    // An amount is protected only as far as the network has been told everything. If it was told
    // at 100 and the moment is 95, it stays when `toldUpTo` is 120, but gives way when that is 90.
    // A moment of 0 protects nothing.
    return moment > 0 && told != toldAt_.end() && std::min(told->second, game_.network.toldUpTo()) > moment;
}

void User::startLoginSocket()
{
    // Without an address there is no broadcast, and the game goes on without it.
    if (actorInfo.broadcast_url.empty())
        return;
    game_.broadcast.init(actorInfo.broadcast_url, actorInfo.broadcast_port);
    game_.broadcast.connect();
}

// Runs from the `onConnected` callback set in the constructor, as the line must be up before it
// can carry the sign-in.
void User::loginSocket()
{
    Value frame{{"stp", static_cast<int>(SOCKET_STP::LOGIN)},
                {"a", actorInfo.app_id},
                {"z", actorInfo.zone},
                {"u", uid()},
                {"w", actorInfo.w},
                {"access_token", game_.network.token()}};
    if (gid != 0)
        frame["gid"] = gid;
    game_.broadcast.sendMsg(frame);
}

}
